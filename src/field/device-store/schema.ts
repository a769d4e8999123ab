/**
 * The phone's own tables in a field database. Phones hold them: what stands here is never changed.
 * Each row belongs to one company user. A payload is a record's canonical text, sealed with its SHA-256.
 */
export const FIELD_DEVICE_SCHEMA = `
  CREATE TABLE field_downloads (
    company_id TEXT NOT NULL, user_id TEXT NOT NULL, receipt_id TEXT NOT NULL,
    payload TEXT NOT NULL, sha256 TEXT NOT NULL,
    PRIMARY KEY(company_id, user_id, receipt_id)
  );
  CREATE TABLE field_queue (
    company_id TEXT NOT NULL, user_id TEXT NOT NULL, source_id TEXT NOT NULL, request_id TEXT NOT NULL,
    version INTEGER NOT NULL, payload TEXT NOT NULL, sha256 TEXT NOT NULL,
    PRIMARY KEY(company_id, user_id, request_id), UNIQUE(company_id, user_id, source_id)
  );
  CREATE TABLE field_grants (
    company_id TEXT NOT NULL, user_id TEXT NOT NULL, id TEXT NOT NULL,
    expires_at INTEGER NOT NULL, enabled INTEGER NOT NULL CHECK(enabled IN (0,1)),
    PRIMARY KEY(company_id, user_id)
  );
  CREATE TABLE field_review_completed (
    company_id TEXT NOT NULL, user_id TEXT NOT NULL, request_id TEXT NOT NULL,
    bytes TEXT NOT NULL, receipt TEXT NOT NULL,
    PRIMARY KEY(company_id, user_id, request_id)
  );
  CREATE TABLE field_review_originals (
    company_id TEXT NOT NULL, user_id TEXT NOT NULL, bytes TEXT NOT NULL,
    PRIMARY KEY(company_id, user_id)
  );`;

export const FIELD_DRAFT_SCHEMA = `
  CREATE TABLE field_capture_drafts (
    company_id TEXT NOT NULL, user_id TEXT NOT NULL, revision INTEGER NOT NULL,
    payload TEXT NOT NULL, sha256 TEXT NOT NULL,
    PRIMARY KEY(company_id, user_id)
  );`;

export const FIELD_DISPATCH_SCHEMA = `
  CREATE TABLE field_dispatch_originals (
    company_id TEXT NOT NULL, user_id TEXT NOT NULL, bytes TEXT NOT NULL, sha256 TEXT NOT NULL,
    PRIMARY KEY(company_id, user_id)
  );`;

-- What is written down of the photos in hosted storage, and of who looked at them.
CREATE TABLE field_private.field_evidence_verified (
  company_id text NOT NULL,
  author_id text NOT NULL,
  source_id text NOT NULL,
  wire_sha256 text NOT NULL,
  photo_id text NOT NULL,
  sha256 text NOT NULL,
  bytes bigint NOT NULL,
  mime text NOT NULL,
  verified_at text NOT NULL,
  PRIMARY KEY (company_id, author_id, source_id, photo_id)
);

CREATE TABLE field_private.field_delivery_evidence (
  company_id text NOT NULL,
  source_id text NOT NULL,
  author_id text NOT NULL,
  PRIMARY KEY (company_id, source_id)
);

CREATE TABLE field_private.field_proof_reads (
  company_id text NOT NULL,
  reviewer_id text NOT NULL,
  session_id text NOT NULL,
  author_id text NOT NULL,
  source_id text NOT NULL,
  wire_sha256 text NOT NULL,
  photo_id text NOT NULL,
  photo_sha256 text NOT NULL,
  issued_at text NOT NULL,
  -- Compared with the time as a text.
  expires_at text COLLATE "C" NOT NULL
);
CREATE INDEX field_proof_reads_photo
  ON field_private.field_proof_reads (company_id, reviewer_id, photo_id);

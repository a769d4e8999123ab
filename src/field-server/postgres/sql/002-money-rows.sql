-- A company's money book row by row: its events, and all that follows from them.
CREATE TABLE field_private.field_financial_heads (
  company_id text PRIMARY KEY,
  revision bigint NOT NULL,
  limits text NOT NULL,
  projection_version integer NOT NULL,
  payload text NOT NULL,
  sha256 text NOT NULL
);

CREATE TABLE field_private.field_financial_events (
  company_id text NOT NULL,
  revision bigint NOT NULL,
  request_id text NOT NULL,
  kind text NOT NULL,
  at text NOT NULL,
  payload text NOT NULL,
  sha256 text NOT NULL,
  PRIMARY KEY (company_id, request_id),
  UNIQUE (company_id, revision)
);

CREATE TABLE field_private.field_financial_entities (
  company_id text NOT NULL,
  kind text NOT NULL,
  id text NOT NULL,
  revision bigint NOT NULL,
  payload text NOT NULL,
  sha256 text NOT NULL,
  PRIMARY KEY (company_id, kind, id)
);

CREATE TABLE field_private.field_financial_links (
  company_id text NOT NULL,
  kind text NOT NULL,
  parent_id text NOT NULL,
  child_id text NOT NULL,
  ordinal bigint NOT NULL,
  revision bigint NOT NULL,
  payload text NOT NULL,
  sha256 text NOT NULL,
  PRIMARY KEY (company_id, kind, parent_id, child_id)
);

CREATE TABLE field_private.field_financial_keys (
  company_id text NOT NULL,
  namespace text NOT NULL,
  key text NOT NULL,
  revision bigint NOT NULL,
  payload text NOT NULL,
  sha256 text NOT NULL,
  PRIMARY KEY (company_id, namespace, key)
);

CREATE TABLE field_private.field_financial_history (
  company_id text NOT NULL,
  view text NOT NULL,
  subject_id text NOT NULL,
  row_id text NOT NULL,
  ordinal bigint NOT NULL,
  revision bigint NOT NULL,
  payload text NOT NULL,
  sha256 text NOT NULL,
  PRIMARY KEY (company_id, view, subject_id, row_id)
);

CREATE TABLE field_private.field_financial_summaries (
  company_id text NOT NULL,
  view text NOT NULL,
  subject_id text NOT NULL,
  revision bigint NOT NULL,
  payload text NOT NULL,
  sha256 text NOT NULL,
  PRIMARY KEY (company_id, view, subject_id)
);

-- What the field server keeps of its companies: their field work, setup lists and dispatch receipts, and
-- the money books that are documents. The phone's database has the same tables.
CREATE SCHEMA field_private;

-- One row each says that the store and its money were set up.
CREATE TABLE field_private.field_initialization (id integer PRIMARY KEY CHECK (id = 1));
CREATE TABLE field_private.field_financial_initialization (id integer PRIMARY KEY CHECK (id = 1));

CREATE TABLE field_private.field_server (
  company_id text PRIMARY KEY,
  revision bigint NOT NULL,
  payload text NOT NULL,
  sha256 text NOT NULL
);

CREATE TABLE field_private.field_setup_initialization (company_id text PRIMARY KEY);

CREATE TABLE field_private.field_setup_records (
  company_id text NOT NULL,
  -- Sorted as the phone sorts it.
  id text COLLATE "C" NOT NULL,
  version bigint NOT NULL,
  payload text NOT NULL,
  sha256 text NOT NULL,
  PRIMARY KEY (company_id, id)
);

CREATE TABLE field_private.field_dispatch_completed (
  company_id text NOT NULL,
  user_id text NOT NULL,
  request_id text NOT NULL,
  bytes text NOT NULL,
  receipt text NOT NULL,
  actor text NOT NULL,
  sha256 text NOT NULL,
  PRIMARY KEY (company_id, user_id, request_id),
  UNIQUE (company_id, request_id)
);

CREATE TABLE field_private.field_financial_books (
  company_id text PRIMARY KEY,
  revision bigint NOT NULL,
  payload text NOT NULL,
  sha256 text NOT NULL
);

CREATE TABLE field_private.field_financial_admissions (
  company_id text NOT NULL,
  source_id text NOT NULL,
  book_id text NOT NULL,
  payload text NOT NULL,
  sha256 text NOT NULL,
  -- The order in which reports were admitted.
  seq bigint GENERATED ALWAYS AS IDENTITY,
  PRIMARY KEY (company_id, source_id),
  UNIQUE (company_id, book_id)
);

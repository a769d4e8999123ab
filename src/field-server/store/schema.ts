/**
 * The tables of the field server in the phone's field database. Each group came with a later version of the app,
 * which adds it to older databases: a released table never changes here.
 */
export const FIELD_SERVER_SCHEMA = Object.freeze({
  state: `CREATE TABLE field_initialization(id INTEGER PRIMARY KEY CHECK(id=1));
CREATE TABLE field_server(company_id TEXT PRIMARY KEY,revision INTEGER NOT NULL,payload TEXT NOT NULL,sha256 TEXT NOT NULL);
`,
  /** The book as one document, and the drivers' claims that it took in, in the order of their rows. */
  financial: `CREATE TABLE field_financial_initialization(id INTEGER PRIMARY KEY CHECK(id=1));
CREATE TABLE field_financial_books(company_id TEXT PRIMARY KEY,revision INTEGER NOT NULL,payload TEXT NOT NULL,sha256 TEXT NOT NULL);
CREATE TABLE field_financial_admissions(company_id TEXT NOT NULL,source_id TEXT NOT NULL,book_id TEXT NOT NULL,payload TEXT NOT NULL,sha256 TEXT NOT NULL,PRIMARY KEY(company_id,source_id),UNIQUE(company_id,book_id));
`,
  setup: `CREATE TABLE field_setup_initialization(company_id TEXT PRIMARY KEY);
CREATE TABLE field_setup_records(company_id TEXT NOT NULL,id TEXT NOT NULL,version INTEGER NOT NULL,payload TEXT NOT NULL,sha256 TEXT NOT NULL,PRIMARY KEY(company_id,id));
CREATE TABLE field_dispatch_completed(company_id TEXT NOT NULL,user_id TEXT NOT NULL,request_id TEXT NOT NULL,bytes TEXT NOT NULL,receipt TEXT NOT NULL,actor TEXT NOT NULL,sha256 TEXT NOT NULL,PRIMARY KEY(company_id,user_id,request_id),UNIQUE(company_id,request_id));
`,
});

/** What is written down of hosted photos. The phone's database has none of it: its photos are files. */
export const FIELD_EVIDENCE_SCHEMA = `CREATE TABLE field_evidence_verified(company_id TEXT NOT NULL,author_id TEXT NOT NULL,source_id TEXT NOT NULL,wire_sha256 TEXT NOT NULL,photo_id TEXT NOT NULL,sha256 TEXT NOT NULL,bytes INTEGER NOT NULL,mime TEXT NOT NULL,verified_at TEXT NOT NULL,PRIMARY KEY(company_id,author_id,source_id,photo_id));
CREATE TABLE field_delivery_evidence(company_id TEXT NOT NULL,source_id TEXT NOT NULL,author_id TEXT NOT NULL,PRIMARY KEY(company_id,source_id));
CREATE TABLE field_proof_reads(company_id TEXT NOT NULL,reviewer_id TEXT NOT NULL,session_id TEXT NOT NULL,author_id TEXT NOT NULL,source_id TEXT NOT NULL,wire_sha256 TEXT NOT NULL,photo_id TEXT NOT NULL,photo_sha256 TEXT NOT NULL,issued_at TEXT NOT NULL,expires_at TEXT NOT NULL);
`;

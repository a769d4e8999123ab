-- What the hosted service brings to the database of every project, as far as the companies' own files build on it.
DO $$
BEGIN
  -- Roles belong to all databases of a server: another may have brought it.
  IF NOT EXISTS (SELECT FROM pg_catalog.pg_roles WHERE rolname = 'authenticated') THEN
    CREATE ROLE authenticated NOLOGIN;
  END IF;
END
$$;

-- All that the backend's services work with.
CREATE SCHEMA backend;
CREATE TABLE backend.records (
  kind text NOT NULL,
  id text NOT NULL,
  record text NOT NULL,
  PRIMARY KEY (kind, id)
);

CREATE SCHEMA auth;
CREATE TYPE auth.aal_level AS ENUM ('aal1', 'aal2', 'aal3');
CREATE VIEW auth.users AS
  SELECT id::uuid AS id,
    -- Without the "+" that it is dialled with.
    substring(record::json ->> 'contact' FROM '^\+(.*)') AS phone
  FROM backend.records WHERE kind = 'account';
CREATE VIEW auth.sessions AS
  SELECT id::uuid AS id,
    (record::json ->> 'userId')::uuid AS user_id,
    (record::json ->> 'aal')::auth.aal_level AS aal,
    NULL::timestamptz AS not_after
  FROM backend.records WHERE kind = 'sign-in';

-- What the token of the current request says.
CREATE FUNCTION auth.jwt() RETURNS jsonb LANGUAGE sql STABLE AS $$
  SELECT nullif(current_setting('request.jwt.claims', true), '')::jsonb;
$$;
CREATE FUNCTION auth.uid() RETURNS uuid LANGUAGE sql STABLE AS $$
  SELECT (auth.jwt() ->> 'sub')::uuid;
$$;

CREATE SCHEMA storage;
CREATE TABLE storage.buckets (
  id text PRIMARY KEY,
  name text NOT NULL,
  public boolean NOT NULL,
  file_size_limit bigint,
  allowed_mime_types text[]
);
CREATE TABLE storage.objects (
  bucket_id text NOT NULL REFERENCES storage.buckets,
  name text NOT NULL,
  mime text NOT NULL,
  content bytea NOT NULL,
  PRIMARY KEY (bucket_id, name)
);
ALTER TABLE storage.objects ENABLE ROW LEVEL SECURITY;
GRANT USAGE ON SCHEMA storage TO authenticated;
GRANT SELECT, INSERT, UPDATE, DELETE ON storage.objects TO authenticated;

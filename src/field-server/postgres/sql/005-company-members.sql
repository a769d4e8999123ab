-- Who works for which company. The field server reads it through its functions alone.
CREATE SCHEMA company_private;

CREATE TABLE company_private.members (
  company_id uuid NOT NULL,
  user_id uuid NOT NULL,
  role text NOT NULL CHECK (role IN ('owner', 'office', 'driver')),
  status text NOT NULL CHECK (status IN ('active', 'suspended')),
  name text,
  PRIMARY KEY (company_id, user_id)
);

-- Who gives companies their place on the field server.
CREATE TABLE company_private.operators (user_id uuid PRIMARY KEY);

-- Uncaught errors of the app. Phones mask long numbers before they send one.
CREATE TABLE company_private.error_reports (
  reported_at timestamptz NOT NULL DEFAULT now(),
  company_id uuid NOT NULL,
  user_id uuid NOT NULL,
  role text NOT NULL,
  app_version text NOT NULL,
  screen text NOT NULL,
  message text NOT NULL,
  stack text NOT NULL
);

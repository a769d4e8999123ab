-- The role that the field server works under. It adds and changes rows; nothing of a company is deleted.
DO $$
BEGIN
  -- Roles belong to all databases of a server: another may have brought it.
  IF NOT EXISTS (SELECT FROM pg_catalog.pg_roles WHERE rolname = 'field_server') THEN
    CREATE ROLE field_server NOLOGIN;
  END IF;
END
$$;
-- Whoever runs this is whom the server signs in as.
GRANT field_server TO CURRENT_USER;

GRANT USAGE ON SCHEMA field_private TO field_server;
GRANT SELECT, INSERT ON ALL TABLES IN SCHEMA field_private TO field_server;
GRANT UPDATE ON
  field_private.field_server,
  field_private.field_setup_records,
  field_private.field_financial_books,
  field_private.field_financial_heads,
  field_private.field_financial_entities,
  field_private.field_financial_history,
  field_private.field_financial_summaries
TO field_server;

-- A company's field work is one text, stored anew with every report. lz4 packs it several times faster than what
-- PostgreSQL takes by itself. What is stored already stays readable, and is packed so when it is next stored.
DO $$
BEGIN
  ALTER TABLE field_private.field_server ALTER COLUMN payload SET COMPRESSION lz4;
EXCEPTION WHEN feature_not_supported THEN
  RAISE NOTICE 'This PostgreSQL was built without lz4: reports take longer to store.';
END
$$;

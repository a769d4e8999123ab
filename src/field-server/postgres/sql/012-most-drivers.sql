-- With a 51st active driver the field server refuses each request of the whole company. So that one is refused here,
-- in whichever way it comes.
CREATE FUNCTION company_private.refuse_51st_driver()
RETURNS trigger
LANGUAGE plpgsql SET search_path = '' AS $$
BEGIN
  -- Of two at once, the second waits here, and then counts the first.
  PERFORM pg_advisory_xact_lock(hashtextextended('drivers of ' || NEW.company_id, 0));
  IF 50 < (
    SELECT count(*) FROM company_private.members
    WHERE company_id = NEW.company_id AND role = 'driver' AND status = 'active'
  ) THEN
    RAISE EXCEPTION 'Company % can''t have more than 50 active drivers.', NEW.company_id
      USING ERRCODE = 'check_violation', HINT = 'Suspend or delete one who doesn''t drive any more, then try again.';
  END IF;
  RETURN NULL;
END
$$;

CREATE TRIGGER refuse_51st_driver AFTER INSERT ON company_private.members
FOR EACH ROW WHEN (NEW.role = 'driver' AND NEW.status = 'active')
EXECUTE FUNCTION company_private.refuse_51st_driver();

-- Whoever drove for the company before makes it no fuller: a name can be changed at any time.
CREATE TRIGGER refuse_51st_driver_again AFTER UPDATE ON company_private.members
FOR EACH ROW WHEN (
  NEW.role = 'driver' AND NEW.status = 'active'
  AND (OLD.role, OLD.status, OLD.company_id) IS DISTINCT FROM (NEW.role, NEW.status, NEW.company_id)
)
EXECUTE FUNCTION company_private.refuse_51st_driver();

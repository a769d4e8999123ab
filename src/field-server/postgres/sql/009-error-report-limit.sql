-- An app that fails in a loop, or somebody who asks for it, must not fill the disk of all companies: of one user,
-- 100 reports a day are kept.
CREATE INDEX error_reports_of_user ON company_private.error_reports (user_id, reported_at);

CREATE OR REPLACE FUNCTION field_private.field_report_error(
  of_company uuid, of_user uuid, as_role text, app_version text, screen text, message text, stack text
)
RETURNS boolean
LANGUAGE sql SECURITY DEFINER SET search_path = '' AS $$
  INSERT INTO company_private.error_reports (company_id, user_id, role, app_version, screen, message, stack)
  SELECT of_company, of_user, as_role, left(app_version, 40), left(screen, 100), left(message, 500), left(stack, 4000)
  WHERE 100 > (
    SELECT count(*) FROM company_private.error_reports AS earlier
    WHERE earlier.user_id = of_user AND earlier.reported_at > now() - interval '1 day'
  )
  RETURNING true;
$$;

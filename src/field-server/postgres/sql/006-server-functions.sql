-- All that the field server's role may learn of people and their sign-ins.

-- One row while the user is a member of the company, and this sign-in has not ended.
CREATE FUNCTION field_private.field_actor(of_company uuid, of_user uuid, of_sign_in uuid)
RETURNS TABLE (role text, aal text)
LANGUAGE sql STABLE SECURITY DEFINER SET search_path = '' AS $$
  SELECT member.role, sign_in.aal::text
  FROM company_private.members AS member
  JOIN auth.sessions AS sign_in ON sign_in.user_id = member.user_id
  WHERE member.company_id = of_company AND member.user_id = of_user AND member.status = 'active'
    AND sign_in.id = of_sign_in AND (sign_in.not_after IS NULL OR sign_in.not_after > now());
$$;

-- The active drivers, each by the name that the team's list shows.
CREATE FUNCTION field_private.field_drivers(of_company uuid)
RETURNS TABLE (id text, label text)
LANGUAGE sql STABLE SECURITY DEFINER SET search_path = '' AS $$
  SELECT member.user_id::text,
    coalesce(
      member.name,
      'Driver · +' || nullif(account.phone, ''),
      'Driver account ' || left(member.user_id::text, 8)
    )
  FROM company_private.members AS member
  LEFT JOIN auth.users AS account ON account.id = member.user_id
  WHERE member.company_id = of_company AND member.role = 'driver' AND member.status = 'active'
  ORDER BY member.user_id;
$$;

CREATE FUNCTION field_private.field_operator(of_user uuid, of_sign_in uuid)
RETURNS boolean
LANGUAGE sql STABLE SECURITY DEFINER SET search_path = '' AS $$
  SELECT EXISTS (
    SELECT FROM company_private.operators AS operator
    JOIN auth.sessions AS sign_in ON sign_in.user_id = operator.user_id
    WHERE operator.user_id = of_user AND sign_in.id = of_sign_in AND sign_in.aal = 'aal2'
      AND (sign_in.not_after IS NULL OR sign_in.not_after > now())
  );
$$;

CREATE FUNCTION field_private.field_report_error(
  of_company uuid, of_user uuid, as_role text, app_version text, screen text, message text, stack text
)
RETURNS boolean
LANGUAGE sql SECURITY DEFINER SET search_path = '' AS $$
  INSERT INTO company_private.error_reports (company_id, user_id, role, app_version, screen, message, stack)
  VALUES (of_company, of_user, as_role, left(app_version, 40), left(screen, 100), left(message, 500), left(stack, 4000))
  RETURNING true;
$$;

DO $$
DECLARE
  name regprocedure;
BEGIN
  FOREACH name IN ARRAY ARRAY[
    'field_private.field_actor(uuid, uuid, uuid)',
    'field_private.field_drivers(uuid)',
    'field_private.field_operator(uuid, uuid)',
    'field_private.field_report_error(uuid, uuid, text, text, text, text, text)'
  ]::regprocedure[] LOOP
    EXECUTE format('REVOKE ALL ON FUNCTION %s FROM PUBLIC', name);
    EXECUTE format('GRANT EXECUTE ON FUNCTION %s TO field_server', name);
  END LOOP;
END
$$;

-- The names of drivers who have left: their reports stay, and the office has to know whose they are.
CREATE FUNCTION field_private.field_former_drivers(of_company uuid)
RETURNS TABLE (id text, label text)
LANGUAGE plpgsql STABLE SECURITY DEFINER SET search_path = '' AS $$
BEGIN
  RETURN QUERY
  SELECT member.user_id::text,
    coalesce(
      CASE WHEN member.name ~ '\S' THEN member.name END,
      'Driver · +' || nullif(account.phone, ''),
      'Driver account ' || left(member.user_id::text, 8)
    )
  FROM company_private.members AS member
  LEFT JOIN auth.users AS account ON account.id = member.user_id
  WHERE member.company_id = of_company AND member.role = 'driver' AND member.status <> 'active'
  ORDER BY member.user_id;
END
$$;
REVOKE ALL ON FUNCTION field_private.field_former_drivers(uuid) FROM PUBLIC;
GRANT EXECUTE ON FUNCTION field_private.field_former_drivers(uuid) TO field_server;

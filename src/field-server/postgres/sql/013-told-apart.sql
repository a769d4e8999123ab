-- With the phone number of each driver: two of them can have one name. What a function returns can't be replaced.
DROP FUNCTION field_private.field_drivers(uuid);
CREATE FUNCTION field_private.field_drivers(of_company uuid)
RETURNS TABLE (id text, label text, phone text)
LANGUAGE plpgsql STABLE SECURITY DEFINER SET search_path = '' AS $$
BEGIN
  RETURN QUERY
  SELECT member.user_id::text,
    coalesce(
      CASE WHEN member.name ~ '\S' THEN member.name END,
      'Driver · +' || nullif(account.phone, ''),
      'Driver account ' || left(member.user_id::text, 8)
    ),
    '+' || nullif(account.phone, '')
  FROM company_private.members AS member
  LEFT JOIN auth.users AS account ON account.id = member.user_id
  WHERE member.company_id = of_company AND member.role = 'driver' AND member.status = 'active'
  ORDER BY member.user_id;
END
$$;
REVOKE ALL ON FUNCTION field_private.field_drivers(uuid) FROM PUBLIC;
GRANT EXECUTE ON FUNCTION field_private.field_drivers(uuid) TO field_server;

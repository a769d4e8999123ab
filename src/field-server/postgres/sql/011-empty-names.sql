-- A name that somebody left empty is none: the field server refuses a list in which a driver has no label.
CREATE OR REPLACE FUNCTION field_private.field_drivers(of_company uuid)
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
  WHERE member.company_id = of_company AND member.role = 'driver' AND member.status = 'active'
  ORDER BY member.user_id;
END
$$;

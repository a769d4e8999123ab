-- Every transaction asks these two at both ends. They are what they were, but for their language: PostgreSQL plans
-- the body of an SQL function in every call, and that of a PL/pgSQL function once in a connection.
CREATE OR REPLACE FUNCTION field_private.field_actor(of_company uuid, of_user uuid, of_sign_in uuid)
RETURNS TABLE (role text, aal text)
LANGUAGE plpgsql STABLE SECURITY DEFINER SET search_path = '' AS $$
BEGIN
  RETURN QUERY
  SELECT member.role, sign_in.aal::text
  FROM company_private.members AS member
  JOIN auth.sessions AS sign_in ON sign_in.user_id = member.user_id
  WHERE member.company_id = of_company AND member.user_id = of_user AND member.status = 'active'
    AND sign_in.id = of_sign_in AND (sign_in.not_after IS NULL OR sign_in.not_after > now());
END
$$;

CREATE OR REPLACE FUNCTION field_private.field_drivers(of_company uuid)
RETURNS TABLE (id text, label text)
LANGUAGE plpgsql STABLE SECURITY DEFINER SET search_path = '' AS $$
BEGIN
  RETURN QUERY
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
END
$$;

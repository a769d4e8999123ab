-- Photos of drivers' reports lie in the project's storage as company / author / report / photo. Phones and the
-- field server reach them there with their user's own token.
INSERT INTO storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
VALUES ('field-evidence', 'field-evidence', false, 8388608, ARRAY['image/jpeg', 'image/png']);

CREATE SCHEMA field_photos;

-- Whoever asks, as a member of the company that the path begins with.
CREATE FUNCTION field_photos.caller(path text)
RETURNS TABLE (role text, aal text)
LANGUAGE sql STABLE SECURITY DEFINER SET search_path = '' AS $$
  SELECT actor.role, CASE auth.jwt() ->> 'aal' WHEN 'aal2' THEN actor.aal ELSE 'aal1' END
  FROM field_private.field_actor(
    -- Only a path of the right form is read.
    CASE
      WHEN path ~ '^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}/[0-9a-f-]{36}/[A-Za-z0-9_-]{1,100}/[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$'
      THEN split_part(path, '/', 1)::uuid
    END,
    auth.uid(),
    (auth.jwt() ->> 'session_id')::uuid
  ) AS actor;
$$;

-- Members store under their own id.
CREATE FUNCTION field_photos.may_store(path text)
RETURNS boolean
LANGUAGE sql STABLE SECURITY DEFINER SET search_path = '' AS $$
  SELECT EXISTS (SELECT FROM field_photos.caller(path))
    AND split_part(path, '/', 2) = auth.uid()::text;
$$;

-- Drivers read their own photos. The office reads all with the authenticator, and its staff those of deliveries
-- without it.
CREATE FUNCTION field_photos.may_read(path text)
RETURNS boolean
LANGUAGE sql STABLE SECURITY DEFINER SET search_path = '' AS $$
  SELECT EXISTS (
    SELECT FROM field_photos.caller(path) AS caller
    WHERE CASE
      WHEN caller.role = 'driver' THEN split_part(path, '/', 2) = auth.uid()::text
      WHEN caller.aal = 'aal2' THEN true
      ELSE caller.role = 'office' AND EXISTS (
        SELECT FROM field_private.field_delivery_evidence AS delivery
        WHERE delivery.company_id = split_part(path, '/', 1)
          AND delivery.author_id = split_part(path, '/', 2)
          AND delivery.source_id = split_part(path, '/', 3)
      )
    END
  );
$$;

REVOKE ALL ON ALL FUNCTIONS IN SCHEMA field_photos FROM PUBLIC;
GRANT USAGE ON SCHEMA field_photos TO authenticated;
GRANT EXECUTE ON FUNCTION field_photos.may_store(text), field_photos.may_read(text) TO authenticated;

-- No photo is ever replaced or removed.
CREATE POLICY "members store photos of their own" ON storage.objects FOR INSERT TO authenticated
  WITH CHECK (bucket_id = 'field-evidence' AND field_photos.may_store(name));
CREATE POLICY "members read the photos that their role may" ON storage.objects FOR SELECT TO authenticated
  USING (bucket_id = 'field-evidence' AND field_photos.may_read(name));

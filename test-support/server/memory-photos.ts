/*
 * Keeps uploaded photos in a map and serves them over storage routes: upload, sign, then download
 * by path. The evidence reads the same map directly, without HTTP, to compare a stored photo with
 * its record.
 */
import { Hono } from "hono";
import session from "../../backend/session.json";
import { ensure } from "../../src/field-protocol/field-error";
import type { StorageEvidence } from "../../src/field-protocol/server-ports";
import { sha256 } from "../records/field";

/** The hosted service's storage in memory, and how the field server reaches the photos in it. */
export function createMemoryPhotos() {
  const photos = new Map<string, { content: Uint8Array<ArrayBuffer>; mime: string | undefined }>();
  // The pattern .+ lets the path contain slashes, so "a/b/c" is one key.
  const photoPath = "/field-evidence/:path{.+}";

  const storage = new Hono();
  storage.post(`/object${photoPath}`, async (context) => {
    const path = context.req.param("path");
    // The first upload stays. The HTTP status is 400, and the 409 is only in the body.
    if (photos.has(path)) return context.json({ statusCode: "409", error: "Duplicate" }, 400);
    const content = new Uint8Array(await context.req.arrayBuffer());
    photos.set(path, { content, mime: context.req.header("content-type") });
    return context.json({ Key: path });
  });
  storage.post("/object/sign/field-evidence", async (context) => {
    const { paths } = await context.req.json<{ paths: string[] }>();
    return context.json(paths.map((path) => ({ path, signedURL: photos.has(path) ? `/${path}` : null })));
  });
  storage.get(`/object/sign${photoPath}`, (context) =>
    context.body(photos.get(context.req.param("path"))!.content),
  );

  return {
    photos,
    storage,
    evidence: (sessionId: string): StorageEvidence => ({
      sessionId,
      // A photo that isn't there is "unavailable"; one with another hash or type fails without
      // that code. The type must match exactly.
      async check(path, photo) {
        const stored = photos.get(path);
        ensure(stored, "unavailable");
        ensure(sha256(stored.content) === photo.sha256 && stored.mime === photo.mime);
      },
      sign: async (path) => `${session.authUrl}/storage/v1/object/sign/field-evidence/${path}?token=signed`,
    }),
  };
}

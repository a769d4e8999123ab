import { Hono, type Context } from "hono";
import { jwtVerify, SignJWT } from "jose";
import { readCapped } from "../src/field-server/hosted/read-capped";
import type { PostgresQuery } from "../src/field-server/postgres/postgres-sql";
import type { Accounts } from "./accounts";
import type { PostgresDatabase } from "./postgres";
import { bodyOf, tokenOf } from "./requests";
import { newSecret } from "./secrets";

export interface PhotoStorageOptions {
  database: PostgresDatabase;
  accounts: Accounts;
  publishableKey: string;
  now(): number;
}

type Caller = { Variables: { claims: string } };
type Stored = { mime: string; content: Uint8Array<ArrayBuffer> };

const REFUSALS = {
  // The first two are PostgreSQL's own error codes.
  "42501": {
    statusCode: "403",
    error: "Unauthorized",
    message: "new row violates row-level security policy",
  },
  "23505": { statusCode: "409", error: "Duplicate", message: "The resource already exists" },
  missing: { statusCode: "404", error: "not_found", message: "Object not found" },
  tooLarge: {
    statusCode: "413",
    error: "Payload too large",
    message: "The object exceeded the maximum size",
  },
  otherKind: { statusCode: "415", error: "invalid_mime_type", message: "This kind of file is not supported" },
};

/** The project's storage. The database decides who may store and read a photo: it is asked under the caller's name. */
export function createPhotoStorage({ database, accounts, publishableKey, now }: PhotoStorageOptions) {
  const storage = new Hono<Caller>();
  const linkKey = Buffer.from(newSecret(), "hex");
  const refuse = (context: Context, refusal: keyof typeof REFUSALS) => context.json(REFUSALS[refusal], 400);

  function asCaller<Result>(context: Context<Caller>, body: (query: PostgresQuery) => Promise<Result>) {
    return database.begin(async (query) => {
      await query("SELECT set_config('request.jwt.claims', $1, true)", [context.get("claims")]);
      await query("SET LOCAL ROLE authenticated", []);
      return body(query);
    });
  }
  async function find(query: PostgresQuery, bucket: string, path: string) {
    const { rows } = await query(
      "SELECT mime, content FROM storage.objects WHERE bucket_id = $1 AND name = $2",
      [bucket, path],
    );
    return rows[0] as Stored | undefined;
  }
  const file = ({ mime, content }: Stored) => new Response(content, { headers: { "content-type": mime } });

  // A signed link opens its photo to whoever holds it.
  storage.get("/object/sign/:bucket/:path{.+}", async (context) => {
    const { bucket, path } = context.req.param();
    const token = context.req.query("token") ?? "";
    const link = await jwtVerify(token, linkKey, { currentDate: new Date(now()) }).catch(() => undefined);
    const isThis = link?.payload["url"] === `${bucket}/${path}`;
    const stored = isThis && (await database.begin((query) => find(query, bucket, path)));
    return stored ? file(stored) : refuse(context, "missing");
  });

  storage.use(async (context, next) => {
    const claims = await accounts.claimsOf(tokenOf(context));
    if (!claims || context.req.header("apikey") !== publishableKey)
      return context.json({ statusCode: "401", error: "Unauthorized", message: "Invalid token" }, 401);
    context.set("claims", JSON.stringify(claims));
    return next();
  });

  storage.get("/object/authenticated/:bucket/:path{.+}", async (context) => {
    const { bucket, path } = context.req.param();
    const stored = await asCaller(context, (query) => find(query, bucket, path));
    return stored ? file(stored) : refuse(context, "missing");
  });

  async function sign(context: Context<Caller>, bucket: string, path: string, expiresIn: unknown) {
    if (!(await asCaller(context, (query) => find(query, bucket, path)))) return null;
    const token = await new SignJWT({ url: `${bucket}/${path}` })
      .setProtectedHeader({ alg: "HS256" })
      .setExpirationTime(Math.floor(now() / 1000) + Number(expiresIn))
      .sign(linkKey);
    return `/object/sign/${bucket}/${path}?token=${token}`;
  }

  storage.post("/object/sign/:bucket/:path{.+}", async (context) => {
    const { bucket, path } = context.req.param();
    const { expiresIn } = await bodyOf(context);
    const signedURL = await sign(context, bucket, path, expiresIn);
    return signedURL ? context.json({ signedURL }) : refuse(context, "missing");
  });

  // Signs links for several photos. Each can fail by itself.
  storage.post("/object/sign/:bucket", async (context) => {
    const { bucket } = context.req.param();
    const { paths, expiresIn } = await bodyOf(context);
    const links = (paths as string[]).map(async (path) => {
      const signedURL = await sign(context, bucket, path, expiresIn);
      return { path, signedURL, error: signedURL ? null : REFUSALS.missing.message };
    });
    return context.json(await Promise.all(links));
  });

  storage.post("/object/:bucket/:path{.+}", async (context) => {
    const { bucket, path } = context.req.param();
    const { rows } = await database.begin((query) =>
      query(
        "SELECT file_size_limit::int AS most, allowed_mime_types AS mimes FROM storage.buckets WHERE id = $1",
        [bucket],
      ),
    );
    const limits = rows[0] as { most: number; mimes: readonly string[] } | undefined;
    if (!limits) return refuse(context, "missing");
    const mime = context.req.header("content-type") ?? "";
    if (!limits.mimes.includes(mime)) return refuse(context, "otherKind");
    const content = await readCapped(context.req.raw, limits.most);
    if (!content) return refuse(context, "tooLarge");
    try {
      await asCaller(context, (query) =>
        query(
          "INSERT INTO storage.objects (bucket_id, name, mime, content) VALUES ($1, $2, $3, $4) RETURNING name",
          [bucket, path, mime, content],
        ),
      );
    } catch (failure) {
      const { code } = failure as { code?: string };
      if (code === "42501" || code === "23505") return refuse(context, code);
      throw failure;
    }
    return context.json({ Key: `${bucket}/${path}` });
  });

  return storage;
}

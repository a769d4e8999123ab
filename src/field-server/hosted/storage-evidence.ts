import { isPublishableKey } from "../../app-api/hosted-service";
import { bearer, sendRequest, type Fetcher, type HttpRequest } from "../../app-api/http-request";
import { hexOf } from "../../basics/bytes";
import { isRecord } from "../../basics/records";
import { ensure, FieldError } from "../../field-protocol/field-error";
import type { StorageEvidence } from "../../field-protocol/server-ports";
import { MAX_EXPENSE_PHOTO_BYTES, MOST_PHOTO_PIXELS, photoMime } from "../../money-book/costs/photos";
import type { HostedProvider } from "./authority";
import { pixelsOf } from "./picture-size";
import { readCapped } from "./read-capped";

export const EVIDENCE_BUCKET = "field-evidence";
/** A reviewer's screen loads the photo at once; a link that is passed on is soon worth nothing. */
export const SIGNED_URL_TTL_S = 60;

const TIMEOUT_MS = 10_000;
/**
 * The photos of drivers' reports, in the project's own storage. Each request reaches them with its caller's
 * token, so that the storage judges for itself what that member may read.
 */
export function createStorageEvidence({
  url,
  publishableKey,
  fetch,
}: HostedProvider & { fetch: Fetcher }): (token: string, sessionId: string) => StorageEvidence {
  const address = URL.canParse(url) && new URL(url);
  if (!address || address.href !== `https://${address.host}/` || !isPublishableKey(publishableKey))
    throw new Error("Invalid storage configuration");
  const storage = `${address.origin}/storage/v1`;

  return (token, sessionId) => {
    async function ask<Answer>(
      path: string,
      { headers, ...request }: Omit<HttpRequest, "timeoutMs">,
      read: (reply: Response) => Promise<Answer>,
    ): Promise<Answer> {
      const own = { apikey: publishableKey, authorization: bearer(token), ...headers };
      try {
        return await sendRequest(
          fetch,
          `${storage}/${path}`,
          { ...request, headers: own, timeoutMs: TIMEOUT_MS },
          async (reply) => {
            ensure(reply.ok, "unavailable");
            return read(reply);
          },
        );
      } catch (failure) {
        throw failure instanceof FieldError ? failure : new FieldError("unavailable");
      }
    }

    return {
      sessionId,

      async check(path, expected) {
        const bytes = await ask(
          `object/authenticated/${EVIDENCE_BUCKET}/${path}`,
          { headers: {} },
          async (reply) => {
            ensure(reply.body, "unavailable");
            return readCapped(reply, MAX_EXPENSE_PHOTO_BYTES);
          },
        );
        ensure(bytes && bytes.length === expected.bytes && photoMime(bytes) === expected.mime);
        ensure((await digestOf(bytes)) === expected.sha256);
        // The app itself makes no larger photos. One that somebody made by hand could crash the reviewer's phone.
        ensure(pixelsOf(bytes) <= MOST_PHOTO_PIXELS);
      },

      async sign(path) {
        const object = `object/sign/${EVIDENCE_BUCKET}/${path}`;
        const answer = await ask(
          object,
          {
            method: "POST",
            headers: { "content-type": "application/json" },
            body: JSON.stringify({ expiresIn: SIGNED_URL_TTL_S }),
          },
          async (reply) => (await reply.json()) as unknown,
        );
        const signed = isRecord(answer) && answer["signedURL"];
        ensure(
          typeof signed === "string" && signed.startsWith(`/${object}?token=`) && !/[\s#]/.test(signed),
          "unavailable",
        );
        return storage + signed;
      },
    };
  };
}

/** SHA-256, in lower-case hexadecimal. */
export async function digestOf(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  return hexOf(new Uint8Array(await crypto.subtle.digest("SHA-256", bytes)));
}

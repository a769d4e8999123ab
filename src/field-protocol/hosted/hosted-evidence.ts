import { sendRequest } from "../../app-api/http-request";
import { hasExactKeys, isRecord } from "../../basics/records";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import { ensure, FieldError } from "../field-error";
import type { ProofLink } from "../proof-reads";
import { UnreadableEvidence } from "../synchronizer";
import { hostedHeaders, type Caller, type HostedService } from "./hosted-calls";
import { evidencePath } from "./hosted-proof-reads";

/** A photo may be large, and the signal weak: it has longer than a question, and more time with every byte. */
const TIMES_LONGER = 3;
const SLOWEST_BYTES_PER_SECOND = 25_000;

/** Stores a report's photo. One that is there already stays as it is, and counts as uploaded. */
export async function uploadEvidence(
  { origin, publishableKey, fetcher, timeoutMs }: HostedService,
  { companyId, token }: Caller,
  userId: string,
  sourceId: string,
  photo: ExpenseAttachment,
  bytes: Uint8Array<ArrayBuffer>,
): Promise<void> {
  const path = evidencePath(companyId, userId, sourceId, photo.id);
  if (bytes.length === 0 || bytes.length !== photo.bytes) throw new UnreadableEvidence();
  const headers = { ...hostedHeaders(publishableKey, token, photo.mime), "x-upsert": "false" };
  const address = `${origin}/storage/v1/object/field-evidence/${path}`;
  const allowedMs = timeoutMs * TIMES_LONGER + (bytes.length / SLOWEST_BYTES_PER_SECOND) * 1000;
  const request = { method: "POST", headers, body: bytes, timeoutMs: allowedMs } as const;
  try {
    await sendRequest(fetcher, address, request, async (reply) => {
      ensure(reply.status !== 401, "signed_out");
      ensure(reply.ok || (await isStoredAlready(reply)), "unavailable");
    });
  } catch (failure) {
    throw failure instanceof FieldError ? failure : new FieldError("unavailable");
  }
}

async function isStoredAlready(reply: Response): Promise<boolean> {
  if (reply.status === 409) return true;
  const body: unknown = await reply.json().catch(() => null);
  if (reply.status !== 400 || !isRecord(body)) return false;
  const { statusCode, error, message } = body;
  return (
    String(statusCode) === "409" ||
    error === "Duplicate" ||
    (typeof message === "string" && /already exists/i.test(message))
  );
}

/** A signed address is followed only when it is this very photo's, in the project's own storage. */
export function readProofLink(
  reply: unknown,
  origin: string,
  companyId: string,
  sourceId: string,
  photoId: string,
): ProofLink {
  ensure(hasExactKeys(reply, ["uri"]) && typeof reply.uri === "string");
  const { uri } = reply;
  const folder = `${origin}/storage/v1/object/sign/field-evidence/`;
  const [, authorId = ""] = uri.slice(folder.length).split("/");
  const [, signature = ""] = uri.split("?token=");
  const path = evidencePath(companyId, authorId, sourceId, photoId);
  ensure(/^[\w.-]+$/.test(signature) && uri === `${folder}${path}?token=${signature}`);
  // The server noted the reading when it signed the address.
  return { uri, loaded: async () => {} };
}

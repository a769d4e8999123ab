import { sendRequest } from "../../app-api/http-request";
import { systemTimers } from "../../basics/expiry-timer";
import { hasExactKeys, isRecord } from "../../basics/records";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import { json } from "../checks";
import { ensure, FieldError } from "../field-error";
import type { ProofLink } from "../proof-reads";
import { RefusedEvidence, UnreadableEvidence } from "../synchronizer";
import { hostedHeaders, TIMES_LONGER, type Caller, type HostedService } from "./hosted-calls";
import { evidencePath } from "./hosted-proof-reads";
import { uploadInsistently } from "./insistent-upload";

/** A third of what the slowest line carries that anybody works with: another upload may share it. */
const SLOWEST_BYTES_PER_SECOND = 400;
const ALREADY_THERE = 409;
/** The company's plan or the disk has no room left, or the photo is too large or of the wrong kind. */
const LASTING_REFUSALS: readonly number[] = [402, 413, 415, 507];

/** Stores a report's photo. One that is there already stays as it is, and counts as uploaded. */
export async function uploadEvidence(
  { origin, publishableKey, fetcher, timeoutMs, clock = systemTimers }: HostedService,
  caller: Caller,
  userId: string,
  sourceId: string,
  photo: ExpenseAttachment,
  bytes: Uint8Array<ArrayBuffer>,
  /** Of one that was sent before, perhaps the answer alone was lost. */
  mayHaveArrived = false,
): Promise<void> {
  const { companyId } = caller;
  const path = evidencePath(companyId, userId, sourceId, photo.id);
  if (bytes.length === 0 || bytes.length !== photo.bytes) throw new UnreadableEvidence();
  const storage = `${origin}/storage/v1/object`;
  const questionMs = timeoutMs * TIMES_LONGER;
  const allowedMs = 2 * questionMs + (bytes.length / SLOWEST_BYTES_PER_SECOND) * 1000;

  async function send(stop: AbortController): Promise<void> {
    const headers = { ...hostedHeaders(publishableKey, caller.token, photo.mime), "x-upsert": "false" };
    const request = { method: "POST", headers, body: bytes, timeoutMs: allowedMs, stop, clock } as const;
    await sendRequest(fetcher, `${storage}/field-evidence/${path}`, request, async (reply) => {
      ensure(reply.status !== 401, "signed_out");
      const status = await statusOf(reply);
      if (reply.ok || status === ALREADY_THERE) return;
      throw LASTING_REFUSALS.includes(status) ? new RefusedEvidence() : new FieldError("unavailable");
    });
  }

  /** Asks for a link to it, which no browser counts as an error where there is none. */
  async function ask(questionBytes = 0) {
    const headers = hostedHeaders(publishableKey, caller.token, "application/json");
    // Blanks mean nothing, and take their time: so the answer tells how fast the line is.
    const body = json({ expiresIn: 1, paths: [path] }).padEnd(questionBytes);
    const request = { method: "POST", headers, body, timeoutMs: questionMs, clock } as const;
    const askedAt = clock.now();
    return sendRequest(fetcher, `${storage}/sign/field-evidence`, request, async (reply) => {
      ensure(reply.ok, "unavailable");
      const links: unknown = await reply.json();
      const isThere = Array.isArray(links) && links.some((link) => isRecord(link) && link["signedURL"]);
      return { isThere, tookMs: clock.now() - askedAt };
    });
  }
  /** Asked as often as any question. */
  function look(questionBytes?: number) {
    const again = () => ask(questionBytes);
    return again().catch(again).catch(again);
  }

  // A storage that can't say gets the photo once more.
  if (mayHaveArrived && (await look().catch(() => null))?.isThere) return;
  try {
    await uploadInsistently({ bytes: bytes.length, send, look, lookEveryMs: questionMs, clock });
  } catch (failure) {
    throw failure instanceof FieldError ? failure : new FieldError("unavailable");
  }
}

/** The storage says most of its refusals in the body of a 400. */
async function statusOf(reply: Response): Promise<number> {
  const body: unknown = reply.status === 400 ? await reply.json().catch(() => null) : null;
  if (!isRecord(body)) return reply.status;
  const { statusCode, error, message } = body;
  const isThere = error === "Duplicate" || (typeof message === "string" && /already exists/i.test(message));
  return isThere ? ALREADY_THERE : Number(statusCode ?? reply.status);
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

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

/**
 * How fast the last photo went up. Nothing tells how far an upload has come, and a dead connection may never
 * report an error. So an upload that takes much longer than the last one is given up, and may take twice as
 * long the next time.
 */
export interface PhotoPace {
  bytesPerSecond: number;
}
export const firstPace = (): PhotoPace => ({ bytesPerSecond: 5000 });
const LEAST_MS = 60_000;
const MUCH_LONGER = 2;
/** The speed of the slowest line that anybody works with. */
const LEAST_PACE = 1250;
/**
 * The last photo may have gone up over a town's fast line. If its full speed were expected on the road, photos
 * would be given up there over and over.
 */
const GREATEST_PACE = 10_000;

const ALREADY_THERE = 409;
/** The company's plan or the disk has no room left, or the photo is too large or of the wrong kind. */
const LASTING_REFUSALS: readonly number[] = [402, 413, 415, 507];

/** Uploads a report's photo. If the storage has it already, it stays as it is and counts as uploaded. */
export async function uploadEvidence(
  { origin, publishableKey, fetcher, timeoutMs, clock = systemTimers }: HostedService,
  caller: Caller,
  userId: string,
  sourceId: string,
  photo: ExpenseAttachment,
  bytes: Uint8Array<ArrayBuffer>,
  pace: PhotoPace,
  /** True for a photo that was sent before: perhaps it arrived, and only the answer was lost. */
  mayHaveArrived = false,
): Promise<void> {
  const { companyId } = caller;
  const path = evidencePath(companyId, userId, sourceId, photo.id);
  if (bytes.length === 0 || bytes.length !== photo.bytes) throw new UnreadableEvidence();
  const storage = `${origin}/storage/v1/object`;
  const questionMs = timeoutMs * TIMES_LONGER;
  const usualMs = (bytes.length * 1000) / pace.bytesPerSecond;
  const allowedMs = LEAST_MS + MUCH_LONGER * usualMs;

  async function send(): Promise<void> {
    const headers = { ...hostedHeaders(publishableKey, caller.token, photo.mime), "x-upsert": "false" };
    const request = { method: "POST", headers, body: bytes, timeoutMs: allowedMs, clock } as const;
    await sendRequest(fetcher, `${storage}/field-evidence/${path}`, request, async (reply) => {
      ensure(reply.status !== 401, "signed_out");
      const status = await statusOf(reply);
      if (reply.ok || status === ALREADY_THERE) return;
      throw LASTING_REFUSALS.includes(status) ? new RefusedEvidence() : new FieldError("unavailable");
    });
  }

  /**
   * Whether the storage has the photo. Asks for a link to it, since browsers don't log an error when there is
   * none.
   */
  async function ask() {
    const headers = hostedHeaders(publishableKey, caller.token, "application/json");
    const body = json({ expiresIn: 1, paths: [path] });
    const request = { method: "POST", headers, body, timeoutMs: questionMs, clock } as const;
    return sendRequest(fetcher, `${storage}/sign/field-evidence`, request, async (reply) => {
      ensure(reply.ok, "unavailable");
      const links: unknown = await reply.json();
      return Array.isArray(links) && links.some((link) => isRecord(link) && link["signedURL"]);
    });
  }

  // Asked up to three times, like every question. If the storage never answers, the photo is sent once more.
  const isThere =
    mayHaveArrived &&
    (await ask()
      .catch(ask)
      .catch(ask)
      .catch(() => false));
  if (isThere) return;
  const beganAt = clock.now();
  const learn = (bytesPerSecond: number) => {
    pace.bytesPerSecond = Math.min(GREATEST_PACE, Math.max(LEAST_PACE, bytesPerSecond));
  };
  try {
    await send();
    learn((bytes.length * 1000) / (clock.now() - beganAt));
  } catch (failure) {
    if (clock.now() - beganAt > usualMs) learn(pace.bytesPerSecond / 2);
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

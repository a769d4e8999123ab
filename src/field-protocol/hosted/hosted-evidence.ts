import { sendRequest } from "../../app-api/http-request";
import { systemTimers, type TimerPorts } from "../../basics/expiry-timer";
import { hasExactKeys, isRecord } from "../../basics/records";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import { ensure, FieldError } from "../field-error";
import type { ProofLink } from "../proof-reads";
import { UnreadableEvidence } from "../synchronizer";
import { hostedHeaders, TIMES_LONGER, type Caller, type HostedService } from "./hosted-calls";
import { evidencePath } from "./hosted-proof-reads";

/** By now a photo should be there. It goes on all the same: one that begins anew has lost all that it had sent. */
const USUAL_BYTES_PER_SECOND = 25_000;
/** What the slowest line carries that anybody works with, and a little less. */
const SLOWEST_BYTES_PER_SECOND = 800;
const MOST_DOUBLINGS = 4;

/** What is known of a photo that was sent before. */
export interface EarlierTries {
  /** How often it had too little time. */
  inVain: number;
  /** Whether it may be there: perhaps the answer alone was lost. */
  mayHaveArrived: boolean;
}

/** Stores a report's photo. One that is there already stays as it is, and counts as uploaded. */
export async function uploadEvidence(
  { origin, publishableKey, fetcher, timeoutMs, clock = systemTimers }: HostedService,
  { companyId, token }: Caller,
  userId: string,
  sourceId: string,
  photo: ExpenseAttachment,
  bytes: Uint8Array<ArrayBuffer>,
  { inVain, mayHaveArrived }: EarlierTries = { inVain: 0, mayHaveArrived: false },
): Promise<void> {
  const path = `field-evidence/${evidencePath(companyId, userId, sourceId, photo.id)}`;
  if (bytes.length === 0 || bytes.length !== photo.bytes) throw new UnreadableEvidence();
  const headers = hostedHeaders(publishableKey, token, photo.mime);
  const storage = `${origin}/storage/v1/object`;
  const timeFor = (bytesPerSecond: number) =>
    timeoutMs * TIMES_LONGER + (bytes.length / bytesPerSecond) * 1000;

  const ask = () =>
    sendRequest(
      fetcher,
      `${storage}/authenticated/${path}`,
      { method: "HEAD", headers, timeoutMs: timeoutMs * TIMES_LONGER, clock },
      async ({ ok }) => ok,
    );
  /** Asked as often as any question. A storage that can't say gets the photo once more. */
  const isThere = () =>
    ask()
      .catch(ask)
      .catch(ask)
      .catch(() => false);

  const stop = new AbortController();
  async function send(): Promise<void> {
    const allowedMs = timeFor(SLOWEST_BYTES_PER_SECOND) * 2 ** Math.min(inVain, MOST_DOUBLINGS);
    const unchanging = { ...headers, "x-upsert": "false" };
    const request = {
      method: "POST",
      headers: unchanging,
      body: bytes,
      timeoutMs: allowedMs,
      stop,
      clock,
    } as const;
    try {
      await sendRequest(fetcher, `${storage}/${path}`, request, async (reply) => {
        ensure(reply.status !== 401, "signed_out");
        ensure(reply.ok || (await isStoredAlready(reply)), "unavailable");
      });
    } catch (failure) {
      throw failure instanceof FieldError ? failure : new FieldError("unavailable");
    }
  }

  if (mayHaveArrived && (await isThere())) return;
  await orFoundThere(send(), isThere, timeFor(USUAL_BYTES_PER_SECOND), clock);
  // One that was found there would take the line from the next.
  stop.abort();
}

/** Waits for the photo's answer. One that is late may be lost: then the photo itself is looked for, ever more rarely. */
async function orFoundThere(
  sent: Promise<void>,
  isThere: () => Promise<boolean>,
  usualMs: number,
  clock: TimerPorts,
): Promise<void> {
  let timer: unknown;
  let isOver = false;
  async function lookForIt() {
    // What a lost answer costs stays small beside the time that the bytes have taken.
    for (let delayMs = usualMs, waitedMs = 0; ; delayMs = waitedMs / 4) {
      waitedMs += delayMs;
      await new Promise<void>((resolve) => {
        timer = clock.setTimer(resolve, delayMs);
      });
      if ((await isThere()) || isOver) return;
    }
  }
  try {
    await Promise.race([sent, lookForIt()]);
  } finally {
    isOver = true;
    clock.clearTimer(timer);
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

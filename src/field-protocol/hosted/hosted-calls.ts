import { bearer, sendRequest, type Fetcher } from "../../app-api/http-request";
import type { TimerPorts } from "../../basics/expiry-timer";
import { isIdentifier } from "../../basics/identifiers";
import { isRecord } from "../../basics/records";
import { isTextUpTo } from "../../basics/texts";
import { json } from "../checks";
import { AlreadyReported, CompanyFull, ensure, FieldError, type FieldErrorReason } from "../field-error";

/** The hosted service, as the app reaches it. */
export interface HostedService {
  /** The address of the project, without a "/" at its end. */
  origin: string;
  publishableKey: string;
  fetcher: Fetcher;
  /** How long one attempt may take, the reply's body included. */
  timeoutMs: number;
  clock?: TimerPorts | undefined;
}

/** The company that a question is about, and the token that it is asked with. */
export interface Caller {
  readonly companyId: string;
  readonly token: string;
}

export interface HostedQuestion<Reply> {
  /** The current lease, if left out. */
  caller?: Caller;
  /** What is posted: a text as it stands, a record as its canonical text. */
  request?: unknown;
  /** Without a `request`, the company's id is posted, with these members beside it. */
  members?: object;
  /**
   * Members of the answer that were added when phones were already in use. Older phones refuse members that
   * they don't know, so the server sends these only when they are asked for.
   */
  also?: readonly string[];
  /** Reads the reply. If it throws, the question fails as "unavailable". */
  read?(reply: unknown): Reply;
}

/** Asks the field server. Fails with `FieldError`. */
export type AskHosted = <Reply = unknown>(
  operation: string,
  question?: HostedQuestion<Reply>,
) => Promise<Reply>;

/**
 * Operations that change a company's records. They are posted once: if the answer is lost, the result is asked
 * for.
 */
const POSTED_ONCE: readonly string[] = [
  "intake",
  "delivery-review",
  "dispatch-send",
  "financial-prepare",
  "financial-send",
  "billing-send",
];
const RETRY_DELAYS_MS = [250, 750];
/** How much longer a question may take beside a photo that is being uploaded. */
export const TIMES_LONGER = 3;
const LONGEST_SENTENCE = 300;

/**
 * 404 is left out, and so "unavailable": the field server never sends it, but its host does while a new version
 * starts.
 */
const REASONS_BY_STATUS: Partial<Record<number, FieldErrorReason>> = {
  400: "invalid",
  401: "signed_out",
  403: "forbidden",
  409: "conflict",
  413: "invalid",
};

export function createHostedCalls(
  { origin, publishableKey, fetcher, timeoutMs, clock }: HostedService,
  lease: () => Caller | null,
  sleep: (ms: number) => Promise<void>,
  /** Whether a photo is on its way: over a slow line, every question waits behind its bytes. */
  isLineFull: () => boolean = () => false,
): AskHosted {
  async function attempt(address: string, headers: Record<string, string>, body: string): Promise<unknown> {
    const allowedMs = isLineFull() ? timeoutMs * TIMES_LONGER : timeoutMs;
    const request = { method: "POST", headers, body, timeoutMs: allowedMs, clock } as const;
    try {
      return await sendRequest(fetcher, address, request, async (reply) => {
        if (reply.ok) return (await reply.json()) as unknown;
        const refusal: unknown = await reply.json().catch(() => null);
        const { error, alreadyReported, companyFull, sentence, entry } = isRecord(refusal) ? refusal : {};
        if (reply.status === 403 && error === "mfa_required") throw new FieldError("mfa_required");
        if (reply.status === 409 && alreadyReported === true) throw new AlreadyReported();
        if (reply.status === 503 && companyFull === true) throw new CompanyFull();
        const isReadable = isTextUpTo(sentence, LONGEST_SENTENCE) && sentence !== "";
        throw new FieldError(
          hostedFieldStatus(reply.status),
          isReadable ? sentence : undefined,
          typeof entry === "string" ? entry : undefined,
        );
      });
    } catch (failure) {
      throw failure instanceof FieldError ? failure : new FieldError("unavailable");
    }
  }

  async function insist(delaysMs: readonly number[], work: () => Promise<unknown>): Promise<unknown> {
    for (const delayMs of delaysMs) {
      try {
        return await work();
      } catch (failure) {
        if (!(failure instanceof FieldError) || failure.reason !== "unavailable") throw failure;
      }
      await sleep(delayMs);
    }
    return work();
  }

  return async <Reply>(
    operation: string,
    { caller, request, members, also, read = (reply) => reply as Reply }: HostedQuestion<Reply> = {},
  ) => {
    const asking = caller ?? lease();
    ensure(asking, "forbidden");
    const { companyId, token } = asking;
    const headers = {
      ...hostedHeaders(publishableKey, token, "application/json"),
      "x-region": "ap-southeast-1",
    };
    ensure(isIdentifier(companyId));
    const posted = request ?? { ...members, protocol: 1, companyId };
    const body = typeof posted === "string" ? posted : json(posted);
    const asked = also ? `${operation}?also=${also.join()}` : operation;
    const address = `${origin}/functions/v1/field/v1/companies/${companyId}/field/${asked}`;

    const delaysMs = POSTED_ONCE.includes(operation) ? [] : RETRY_DELAYS_MS;
    const reply = await insist(delaysMs, () => attempt(address, headers, body));
    try {
      return read(reply);
    } catch {
      throw new FieldError("unavailable");
    }
  };
}

/** What the status of a refusal means. */
export function hostedFieldStatus(status: number): FieldErrorReason {
  return REASONS_BY_STATUS[status] ?? "unavailable";
}

export function hostedHeaders(publishableKey: string, token: string, contentType: string) {
  try {
    return { apikey: publishableKey, authorization: bearer(token), "content-type": contentType };
  } catch {
    throw new FieldError("signed_out");
  }
}

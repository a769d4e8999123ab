import { isProjectAddress, isPublishableKey } from "../../app-api/hosted-service";
import type { Fetcher } from "../../app-api/http-request";
import type { TimerPorts } from "../../basics/expiry-timer";
import { parsedJson } from "../../basics/json";
import { isRecord } from "../../basics/records";
import type { ErrorReport } from "../../error-reporting/error-reporter";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import type { FinancialRequest } from "../../money-book/messages/financial-request";
import type { CompanyRole } from "../../money-book/model/snapshots";
import { REFERENCE_USED } from "../../money-book/receipts/references";
import type { CompanySessionLease } from "../../session/company-session";
import type { BillingIntent } from "../billing-context";
import { json, sendMode, type Digest, type SendMode } from "../checks";
import type { FieldWire } from "../claim";
import type { DispatchRequest } from "../dispatch/dispatch-messages";
import { ensure } from "../field-error";
import { MOST_DOWNLOADS } from "../limits";
import { refuseAsMoney } from "../money-refusal";
import type { DeliveryReview } from "../review-messages";
import { createHostedCalls, type AskHosted, type Caller } from "./hosted-calls";
import { firstPace, readProofLink, uploadEvidence } from "./hosted-evidence";
import { askingForNews } from "./known-rows";

export interface HostedFieldOptions {
  origin: string;
  publishableKey: string;
  fetcher: Fetcher;
  lease(): CompanySessionLease | null;
  timeoutMs?: number;
  sleep?(ms: number): Promise<void>;
  clock?: TimerPorts;
  /** With it, the server is told which rows of long lists the phone already has. */
  digest?: Digest;
}

export type HostedFieldClient = ReturnType<typeof createHostedFieldClient>;

/**
 * The company's hosted field server, with the operations of the services behind it. Replies are returned as
 * they came: the caller checks them. Questions about money fail with `FinancialError`, all others with
 * `FieldError`.
 */
export function createHostedFieldClient(options: HostedFieldOptions) {
  const { publishableKey, fetcher, lease, timeoutMs = 10_000, sleep = wait, clock } = options;
  const address = new URL(options.origin);
  ensure(isProjectAddress(address, "/") && isPublishableKey(publishableKey));
  const { origin } = address;
  const service = { origin, publishableKey, fetcher, timeoutMs, clock };
  let photosOnWay = 0;
  const pace = firstPace();
  const calls = createHostedCalls(service, lease, sleep, () => photosOnWay > 0);
  const { ask, forget } = askingForNews(calls, options.digest);
  const askMoney: AskHosted = (operation, question) => ask(operation, question).catch(refuseAsMoney);

  const opener = (askProof: AskHosted) => ({
    openProof: (companyId: string, token: string, sourceId: string, photoId: string) =>
      askProof("proof", {
        caller: { companyId, token },
        members: { sourceId, photoId },
        read: (reply) => readProofLink(reply, origin, companyId, sourceId, photoId),
      }),
    clearProofReads() {},
  });

  /** The user and the role are not sent: the server reads them from the token. */
  const reader = (operation: string, also?: readonly string[]) => ({
    read: (request: { readonly companyId: string }, _userId: string, _role: CompanyRole, token: string) =>
      askMoney(operation, {
        caller: { companyId: request.companyId, token },
        request,
        ...(also && { also }),
      }),
  });

  /** Sends the text as it was kept, so that a repeat is the same request. */
  const sender = (operations: Record<SendMode, string>) => ({
    send: async (bytes: string, _userId: string, token: string, mode: SendMode) =>
      askMoney(inMode(mode, operations), { caller: { companyId: companyOf(bytes), token }, request: bytes }),
  });

  return {
    /** Forgets all answers that were kept so that the server need not repeat them. */
    forget,

    intake: {
      ...opener(ask),
      download: (companyId: string, token: string) =>
        ask("download", { caller: { companyId, token }, read: (reply) => listOf(reply, MOST_DOWNLOADS) }),
      fates: (companyId: string, token: string, tripIds: readonly string[]) =>
        ask("trip-fates", {
          caller: { companyId, token },
          members: { tripIds },
          read: (reply) => listOf(reply, MOST_DOWNLOADS),
        }),
      intake: async (companyId: string, token: string, request: FieldWire, mode: SendMode) =>
        ask(inMode(mode, { post: "intake", result: "result" }), { caller: { companyId, token }, request }),
      inbox: (companyId: string, token: string) =>
        ask("inbox", { caller: { companyId, token }, also: ["seenToAt"], read: (reply) => listOf(reply) }),
      review: async (token: string, request: DeliveryReview | string, mode: SendMode) =>
        ask(inMode(mode, { post: "delivery-review", result: "delivery-result" }), {
          caller: { companyId: companyOf(request), token },
          request,
        }),
      /** Noting it twice changes nothing, so the question is simply repeated when its answer was lost. */
      seeTo: async (companyId: string, token: string, sourceId: string) =>
        ask("report-seen-to", { caller: { companyId, token }, members: { sourceId }, read: () => {} }),
    },

    dispatch: {
      directory: () => ask("dispatch-directory", { also: ["former"] }),
      preview: (request: DispatchRequest) =>
        ask("dispatch-preview", { request, also: ["alike", "alikeTruck", "openMoney"] }),
      validate: (request: DispatchRequest) => ask("dispatch-validate", { request, read: requireValid }),
      send: async (request: DispatchRequest, mode: SendMode) =>
        ask(inMode(mode, { post: "dispatch-send", result: "dispatch-result" }), { request }),
    },

    financial: {
      ...opener(askMoney),
      ...sender({ post: "financial-send", result: "financial-result" }),
      prepare: (sourceId: string, admit = true) =>
        askMoney("financial-prepare", { members: { sourceId, admit } }),
      outcomes: () => askMoney("financial-outcomes", { also: ["uncounted", "seenTo"] }),
      decisions: () => askMoney("financial-decisions", { also: [REFERENCE_USED] }),
    },

    readers: {
      cost: reader("cost-read"),
      money: reader("money-read"),
      context: reader("context-read", ["uncounted"]),
      financial: reader("history-read"),
      directory: () => askMoney("financial-directory"),
      companyMoney: () => askMoney("money", { also: ["unrecorded", "chargedNothing"] }),
    },

    billing: sender({ post: "billing-send", result: "billing-result" }),

    billingReads: {
      context: (intent: BillingIntent) =>
        askMoney("billing-context", { members: { intent }, also: ["hasHistory"] }),
      preview: (request: FinancialRequest) => askMoney("billing-preview", { request }),
      directory: () => askMoney("billing-directory"),
    },

    reportError: (report: ErrorReport) => ask("error-report", { members: report }),

    evidence: {
      async upload(
        caller: Caller,
        userId: string,
        sourceId: string,
        photo: ExpenseAttachment,
        bytes: Uint8Array<ArrayBuffer>,
        mayHaveArrived?: boolean,
      ) {
        photosOnWay += 1;
        try {
          await uploadEvidence(service, caller, userId, sourceId, photo, bytes, pace, mayHaveArrived);
        } finally {
          photosOnWay -= 1;
        }
      },
    },
  };
}

function inMode(mode: SendMode, operations: Record<SendMode, string>): string {
  sendMode(mode);
  return operations[mode];
}

/** The company that a request names; none for a text that is no request. */
function companyOf(request: unknown): string {
  const content = typeof request === "string" ? parsedJson(request) : request;
  return isRecord(content) && typeof content["companyId"] === "string" ? content["companyId"] : "";
}

function listOf(reply: unknown, most = Infinity): readonly unknown[] {
  ensure(Array.isArray(reply) && reply.length <= most);
  return reply;
}

function requireValid(reply: unknown): void {
  ensure(json(reply) === json({ status: "valid" }));
}

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

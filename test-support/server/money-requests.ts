import { createObservable } from "../../src/basics/observable";
import type { SendMode } from "../../src/field-protocol/checks";
import { FinancialError, requireFinancial } from "../../src/money-book/financial-error";
import type { FinancialRequest } from "../../src/money-book/messages/financial-request";
import type { ActorFacts } from "../../src/money-book/model/snapshots";
import type { RetainedController } from "../../src/requests/retained-controller";
import type { RetainedSender } from "../../src/requests/retained-journal";
import {
  FINANCIAL_JOURNAL_SCHEMA,
  OPERATION_JOURNAL_SCHEMA,
  sqlFinancialJournal,
  sqlOperationJournal,
} from "../../src/requests/sql-journals";
import type { CompanySessionLease } from "../../src/session/company-session";
import { createEncryptedDatabase } from "../../src/storage/encrypted-database";
import { createMemoryStorage } from "../phone/storage";
import { at, COMPANY, office, recordReceipt } from "../records/money";
import { leaseOf } from "./field-server";

const NAME = "requests.db";

/** The journals of a member's money requests on the real engine, as one run of the app opens them. */
export function openRequestJournals(member: ActorFacts = office, storage = createMemoryStorage()) {
  const { open } = createEncryptedDatabase(
    {
      name: NAME,
      key: "requests.key",
      label: "Money requests",
      async initialize(connection, isNew) {
        if (isNew) await connection.exec(OPERATION_JOURNAL_SCHEMA + FINANCIAL_JOURNAL_SCHEMA);
      },
    },
    storage,
  );
  const { companyId, userId } = member;
  const scope = { companyId, userId };
  return {
    scope,
    storage,
    operations: sqlOperationJournal(open, scope),
    financials: sqlFinancialJournal(open, scope),
    /** Lets go of the engine's memory: a run of many phones would fill it. */
    async remove() {
      if (!(await storage.files.exists(NAME))) return;
      await (await open()).close();
      await storage.files.remove(NAME);
    },
  };
}

/** A session that a test signs in and out, and renews. */
export function createSeat(member: ActorFacts = office) {
  const state = createObservable<CompanySessionLease | null>(null);
  let leases = 0;
  function signIn(overrides: Partial<CompanySessionLease> = {}) {
    leases += 1;
    state.set(leaseOf(member, { leaseId: `lease-${leases}`, ...overrides }));
  }
  signIn();
  return { getSnapshot: state.get, subscribe: state.subscribe, signIn, signOut: () => state.set(null) };
}

/** A receipt of customer's money that expects the book at this revision. */
export function receiptRequest(requestId: string, expectedRevision = 0): FinancialRequest {
  return { protocol: 1, companyId: COMPANY, command: recordReceipt({ requestId, expectedRevision }) };
}

/**
 * The company's server as billing requests see it: it takes each one once, and only what was made for the
 * book as it stands.
 */
export function createBillingServer() {
  const book: { bytes: string; receipt: unknown }[] = [];

  async function send(bytes: string, userId: string, _token: string, mode: SendMode) {
    const { companyId, command } = JSON.parse(bytes) as FinancialRequest;
    const { requestId, kind, expectedRevision } = command;
    const posted = book.find((entry) => entry.bytes === bytes);
    if (posted) return { status: "committed", receipt: posted.receipt };
    if (mode === "result") return { status: "not_found" };

    requireFinancial(expectedRevision === book.length, "conflict");
    const revision = book.length + 1;
    const receipt = { protocol: 1, companyId, requestId, kind, userId, revision, postedAt: at(revision) };
    book.push({ bytes, receipt });
    return { status: "committed", receipt };
  }
  return { book, send };
}

/** What can happen to one message: it never arrives, or its answer doesn't, or something else is answered. */
export type Mishap = "lost" | "lost answer" | { answer: unknown };

/** A line to the server that fails as the test says, message by message. */
export function createLine(server: RetainedSender) {
  const mishaps: (Mishap | null)[] = [];
  const sent: [string, SendMode][] = [];
  return {
    sent,
    fail: (...next: (Mishap | null)[]) => void mishaps.push(...next),
    async send(...message: Parameters<RetainedSender["send"]>) {
      const mishap = mishaps.shift() ?? null;
      sent.push([message[0], message[3]]);
      if (mishap === "lost") throw new FinancialError("unavailable");
      if (mishap && typeof mishap === "object") {
        if (mishap.answer instanceof Error) throw mishap.answer;
        return mishap.answer;
      }
      const reply = await server.send(...message);
      if (mishap) throw new Error("The answer is lost");
      return reply;
    },
  } satisfies RetainedSender & Record<string, unknown>;
}

/** What a patient user does with a kept request: reads it, asks for its result, then retries or discards it. */
export async function settle(controller: Omit<RetainedController<never>, "submit">) {
  for (let step = 0; step < 12; step += 1) {
    const { phase, journal } = controller.getSnapshot();
    if (phase === "ready") return;
    if (phase !== "retry_ready") await (journal?.pending ? controller.reconcile() : controller.read());
    else if (journal?.pending?.status === "refused_not_found") await controller.discard();
    else await controller.retryOriginal();
  }
  throw new Error("This request is never settled");
}

/*
 * Links drivers' reports to the company's book for two kinds of user. For the office, `prepare`
 * admits a report and returns the book id that later commands name, `send` carries those commands
 * out, and `decisions` lists where the reports stand; for the driver, `outcomes` tells the same
 * story from the other side. Each of these works inside a store transaction and passes it a check
 * of the sign-in, since a sign-in can end while the work waits. Proofs that were opened are
 * remembered in `proofReads`, which `openProof` and the sender share.
 */
import { deepFreeze } from "../../basics/records";
import {
  admissionEvent,
  financialSource,
  matchAdmission,
  requireCurrentFinancialSource,
  type AdmissionLink,
} from "../../field-protocol/admission";
import { isDriverOnline } from "../../field-protocol/driver-lease";
import { ensure } from "../../field-protocol/field-error";
import { createHostedProofReads, verifiedEvidence } from "../../field-protocol/hosted/hosted-proof-reads";
import { SAMPLE_FIELD_LIMITS } from "../../field-protocol/limits";
import { financialOutcomes, type DriverFinancialOutcomes } from "../../field-protocol/outcomes";
import { createProofReads, type ProofLink } from "../../field-protocol/proof-reads";
import type { FieldState } from "../../field-protocol/state";
import { operationEvent } from "../../money-book/admission";
import { requireFinancial } from "../../money-book/financial-error";
import type { OperationCommand, OperationReceipt } from "../../money-book/messages/operation-request";
import { parseActionIntent, type ActionIntent } from "../../money-book/messages/source-actions";
import type { ExpenseRecord } from "../../money-book/model/records";
import { REFERENCE_USED } from "../../money-book/receipts/references";
import type { FieldMoneyPort, FieldServiceDeps } from "../ports";
import { createSyntheticFaults } from "../synthetic-faults";
import { eventBook, eventTime } from "./event-book";
import { captureFieldFinancialRead, captureOfficeLease } from "./financial-lease";
import { fieldFinancialSources, verifyPhotos } from "./financial-sources";
import { createMoneySender, type MoneySender } from "./money-sender";
import { officeOperations } from "./office-operations";
import { refusedPayments } from "./refused-payments";
import { readUncountedCash } from "./unrecorded-money";

export type FinancialServiceDeps = Omit<FieldServiceDeps, "drivers">;

/** What the book says of a driver's report. */
export interface FinancialDecision extends Pick<ExpenseRecord, "version"> {
  sourceId: string;
  status: ExpenseRecord["status"] | typeof REFERENCE_USED;
}

/** Takes drivers' reports of money into the company's book, and carries out what the office decides on them. */
export interface FieldFinancialService extends MoneySender<OperationReceipt> {
  clearProofReads(): void;
  openProof(companyId: string, token: string, sourceId: string, photoId: string): Promise<ProofLink>;
  /** What became of the signed-in driver's reports. */
  outcomes(): Promise<DriverFinancialOutcomes>;
  /**
   * The status of each report that the office has opened, in that order. After them, with version 0, come the
   * payments that the book will never take: their reference belongs to another record.
   */
  decisions(): Promise<readonly FinancialDecision[]>;
  /**
   * Takes a report into the book, once, and names what the office does with it next. Without `admit`
   * it answers only for a report that is in the book already.
   */
  prepare(sourceId: string, admit?: boolean): Promise<ActionIntent>;
}

export function createFieldFinancialService(deps: FinancialServiceDeps): FieldFinancialService {
  const { store, server, session, guard, digest, verify, readProof, hosted, now, driver } = deps;
  const { limits = SAMPLE_FIELD_LIMITS } = deps;
  // Hosted photos go with `verifiedEvidence` and no other test. A wrong pairing stops the service
  // from being made.
  ensure(!hosted || verify === verifiedEvidence, "unavailable");
  const proofReads = hosted ? createHostedProofReads(server, hosted) : createProofReads(server, readProof);

  // The general sender gets the office's rules from `officeOperations`; what is added here is how
  // a command becomes an event, and the faults that tests can arm.
  const sender = createMoneySender<OperationCommand, OperationReceipt>(deps, {
    ...officeOperations,
    async event(snapshot, lease, command, relyOn) {
      const { money } = snapshot;
      const sources = relyOn(fieldFinancialSources(snapshot, lease, deps, proofReads));
      // This is the record's id in the book, not the driver's own id for the report. A command
      // that names neither a collection nor an expense gives `undefined` and needs no original.
      const reportId = reportOf(command);
      // Has to finish before the event is built, so that a failure here leaves no event behind.
      if (reportId) await sources.original(reportId, true);
      const book = await eventBook(money, command);
      return operationEvent(
        sources.sources,
        book,
        lease,
        command,
        await eventTime(money, now()),
        money.revision,
      );
    },
    faults: createSyntheticFaults({
      "before-post": "Synthetic interruption before field financial decision",
      "lost-reply": "Synthetic reply loss after field financial commit",
    }),
  });

  return {
    clearProofReads: proofReads.clear,
    openProof: proofReads.open,
    arm: sender.arm,

    async outcomes() {
      const lease = session.getSnapshot();
      // Besides refusing office staff and drivers without signal, this narrows the type: after it
      // the lease can't be null.
      ensure(isDriverOnline(lease, now()), "forbidden");
      const { companyId, userId, role, token } = lease;
      const { check } = await captureFieldFinancialRead(deps, companyId, userId, role, token);
      return store.transaction(
        companyId,
        async ({ state, money }) => {
          return { result: await outcomesOf(state, money, userId, limits.claims) };
        },
        check,
      );
    },

    async decisions() {
      // The lease is taken once, before the transaction. The check is then about this very
      // sign-in, not about whoever is signed in later.
      const lease = captureOfficeLease(deps);
      return store.transaction(
        lease.companyId,
        async ({ state, money }) => ({ result: await decisionsOn(state, money) }),
        () => void guard.check(lease),
      );
    },

    async prepare(sourceId, admit = true) {
      const lease = captureOfficeLease(deps);
      // Stays null until the report has been found, as its author isn't known before that. Until
      // then the check covers the office's sign-in alone.
      let authorId: string | null = null;
      // Also handed to the store, so the author must still be a driver whenever the store runs it,
      // not just at the calls below.
      const check = () => {
        guard.check(lease);
        ensure(authorId === null || driver(lease.companyId, authorId), "conflict");
      };
      return store.transaction(
        lease.companyId,
        async ({ state, money, evidence }) => {
          const source = await financialSource(state, sourceId, digest);
          // Comes before the search for an earlier admission, so a report whose trip was assigned
          // anew is refused even if the book has it.
          requireCurrentFinancialSource(state, source);
          authorId = source.row.authorId;
          check();
          await verifyPhotos(verify, source.row, evidence);
          // Testing the photos takes time, in which the sign-in may end or the author may stop
          // being a driver. Hence the second look.
          check();
          const earlier = await money.link("source", sourceId);
          if (earlier) {
            // An earlier link is accepted only if it matches the report as it is now. The return
            // below it carries a result and no admission, which is why repeated calls leave the
            // revision alone.
            matchAdmission(earlier, source);
            return { result: reviewOf(earlier) };
          }
          // Reached only for a report that the book doesn't have. With `admit` false the call ends
          // here, before an event is made.
          requireFinancial(admit === true, "conflict");
          const admission = admissionEvent(money, state, source, lease, await eventTime(money, now()));
          return { ...admission, result: reviewOf(admission.link) };
        },
        check,
      );
    },

    send: sender.send,
  };
}

async function outcomesOf(state: FieldState, money: FieldMoneyPort, driverId: string, mostRows: number) {
  // Links cover the whole company, so they are narrowed to the reports this driver wrote before
  // any record is read.
  const own = new Set(
    state.claims.filter(({ authorId }) => authorId === driverId).map(({ claim }) => claim.sourceId),
  );
  const links = (await money.links()).filter(({ sourceId }) => own.has(sourceId));
  const book = await recordsOf(money, links);
  const summaryOf = await money.summaries([
    ["driver", driverId],
    ["reimbursements", driverId],
  ]);
  const { payable, reimbursed } = summaryOf("reimbursements", driverId);
  // Amounts are whole centavos: a collected ₱2 that the driver still holds appears as 200.
  const totals = {
    custodyCentavos: summaryOf("driver", driverId).balance,
    personalPayableCentavos: payable,
    reimbursedCentavos: reimbursed,
  };
  const recordOf = ({ kind, bookId }: AdmissionLink) => book.entity(kind, bookId);
  const outcomes = financialOutcomes(state, recordOf, links, driverId, totals, mostRows);
  return deepFreeze({ ...outcomes, uncounted: await readUncountedCash(state, money, driverId) });
}

/** The part of the book with the records that were made of these reports. */
function recordsOf(money: FieldMoneyPort, links: readonly AdmissionLink[]) {
  // The callback names the records wanted, and the state that comes back is asked for the same
  // ones. A record left out here can't be counted on there.
  return money.state((reads) => {
    for (const { kind, bookId } of links) reads.entity(kind, bookId);
  });
}

async function decisionsOn(state: FieldState, money: FieldMoneyPort): Promise<readonly FinancialDecision[]> {
  const links = await money.links();
  const book = await recordsOf(money, links);
  const decisions = links.map(({ kind, bookId, sourceId }): FinancialDecision => {
    const record = book.entity(kind, bookId);
    // A link whose record is missing fails the whole list, where leaving it out would pass the
    // report off as one never opened.
    requireFinancial(record, "unavailable");
    return { sourceId, status: record.status, version: record.version };
  });
  // Reports that have a record are passed along, so that a payment whose own record holds the
  // reference isn't listed as refused because of it.
  const admitted = new Set(links.map(({ sourceId }) => sourceId));
  const refused = await refusedPayments(state, money, admitted);
  return deepFreeze([
    ...decisions,
    ...refused.map((sourceId): FinancialDecision => ({ sourceId, status: REFERENCE_USED, version: 0 })),
  ]);
}

/** What the office does with a report that is in the book. */
function reviewOf({ kind, bookId: sourceId }: AdmissionLink): ActionIntent {
  return parseActionIntent(
    kind === "expense"
      ? { view: "expense", sourceId, action: "review" }
      : { view: "collection", sourceId, action: "review-collection" },
  );
}

/** The report that a command is about: its record in the book. */
function reportOf(command: OperationCommand): string | undefined {
  if (command.kind === "review-collection") return command.collectionId;
  return "expenseId" in command ? command.expenseId : undefined;
}

/*
 * Answers the office's three questions before a billing request is sent: what a form is about,
 * what a request would do, and whom or what can be billed. Each call captures the lease of the
 * signed-in member and then reads one snapshot under it. A preview builds the event and steps the
 * book in memory, so it meets the book's rules without storing a result. Its fingerprint covers
 * the facts behind that judgement, so a later change in them can be noticed.
 */
import { deepFreeze } from "../../basics/records";
import type { BillingContext } from "../../field-protocol/billing-context";
import type { BillingDirectory, BillingPreview } from "../../field-protocol/billing-reads";
import { json } from "../../field-protocol/checks";
import { SAMPLE_FIELD_LIMITS } from "../../field-protocol/limits";
import { authorizeFinancial, financialEvent } from "../../money-book/admission";
import { bookKey } from "../../money-book/book/book-keys";
import { stepBook } from "../../money-book/book/money-step";
import { requireFinancial } from "../../money-book/financial-error";
import { parseFinancialRequest, type FinancialRequest } from "../../money-book/messages/financial-request";
import type { MoneyEvent } from "../../money-book/model/events";
import type { CompanySessionLease } from "../../session/company-session";
import { domainStep } from "../domain-step";
import type { FieldFinancialSnapshot, FieldServiceDeps } from "../ports";
import { stepPlan } from "../rows/step-plan";
import { movedSummary, summaryMoves } from "../rows/summaries";
import { fieldBillingContext } from "./billing-context";
import { fieldBillingSources, type BillingSourceDeps, type BillingSources } from "./billing-sources";
import { currentDrivers } from "./company-money";
import { eventBook, eventTime } from "./event-book";
import { captureOfficeLease, runUnderLease } from "./financial-lease";
import { tripChoice } from "./financial-sources";

export type BillingReadsDeps = BillingSourceDeps &
  Pick<FieldServiceDeps, "store" | "session" | "limits" | "now" | "drivers">;

/** What the office reads while it prepares a billing request. Nothing here writes. */
export interface FieldBillingReads {
  context(intent: unknown): Promise<BillingContext>;
  /** Runs the request through the rules of the book as it is now. */
  preview(request: unknown): Promise<BillingPreview>;
  directory(): Promise<BillingDirectory>;
}

export function createFieldBillingReads(deps: BillingReadsDeps): FieldBillingReads {
  const { limits = SAMPLE_FIELD_LIMITS, digest, now } = deps;

  // Runs an answer under the lease. The sources are made anew from the snapshot of each run, so
  // the facts and the money records of one answer belong to the same reading.
  function read<Result>(
    lease: CompanySessionLease,
    answer: (snapshot: FieldFinancialSnapshot, sources: BillingSources) => Promise<Result>,
  ): Promise<Result> {
    return runUnderLease(deps, lease, async (snapshot, relyOn) => {
      const sources = relyOn(fieldBillingSources(snapshot, lease, deps));
      return { result: await answer(snapshot, sources) };
    });
  }

  return {
    async context(intent) {
      // Captured before the first await, so the answer is bound to whoever was signed in at the
      // moment of the call.
      const lease = captureOfficeLease(deps);
      return read(lease, (snapshot, sources) =>
        fieldBillingContext(snapshot, lease, sources, intent, limits),
      );
    },

    async preview(value) {
      // Parsing comes first, as the company and command checked below are taken from its result
      // and not from the raw value.
      const request = parseFinancialRequest(value);
      const { companyId, command } = request;
      const lease = captureOfficeLease(deps);
      requireFinancial(companyId === lease.companyId, "forbidden");
      authorizeFinancial(lease, companyId, command);

      return read(lease, async ({ money }, { sources }) => {
        // The request must be built on the present revision: with the book at 2, an expected
        // revision of 1 is a conflict. Its request id must also be new, because that id becomes
        // the id of the event.
        const isNext = command.expectedRevision === money.revision;
        requireFinancial(isNext && !(await money.event(command.requestId)), "conflict");
        const time = await eventTime(money, now());
        const event = await financialEvent(sources, await eventBook(money, command), lease, command, time);
        const { view, id: subjectId, label } = subjectOf(event);
        const sourceFingerprint = await digest(fingerprintText(request, event));

        // The step itself is synchronous and can't load anything, so the rows it needs are planned
        // from the event and fetched beforehand.
        const book = await money.state(stepPlan(event));
        // A rule that refuses the event ends as "invalid_request", whereas a step that yields no
        // changes is a "conflict".
        const changes = domainStep("invalid_request", command.kind, () => stepBook(book, event, limits.book));
        requireFinancial(changes, "conflict");
        const summaryOf = await money.summaries([[view, subjectId]]);
        const before = summaryOf(view, subjectId);
        // Only the moves of this one subject count. A receipt of 900 pesos takes received from 0
        // to 90,000 centavos; without a move, after equals before.
        const move = summaryMoves(book, changes).get(bookKey.summary(view, subjectId));
        const after = move ? movedSummary(before, move) : before;
        return deepFreeze({
          bytes: json(request),
          sourceFingerprint,
          view,
          label,
          before,
          after,
        } as BillingPreview);
      });
    },

    async directory() {
      const lease = captureOfficeLease(deps);
      return read(lease, async ({ state, setup, money }, sources) => {
        const drivers = currentDrivers(deps, state, sources);
        const customers = setup
          .filter(({ kind }) => kind === "customer")
          .map(({ id, label, status }) => ({ id, label, active: status === "active" }));
        // Archived customers stay in the list, marked inactive. This set only decides whether
        // their trips are billable.
        const active = new Set(customers.filter((customer) => customer.active).map(({ id }) => id));
        const confirmed = state.trips.filter((trip) => trip.state === "confirmed");
        // The key leads from a trip to its charge. A trip that was never charged has none and gets
        // a null charge id.
        const book = await money.state((reads) => {
          for (const { id } of confirmed) reads.key("charge-trip", id);
        });
        return deepFreeze({
          customers,
          drivers: drivers.map(({ id, label }) => ({ id, label })),
          trips: confirmed.map((trip) => ({
            ...tripChoice(trip),
            chargeId: book.key("charge-trip", trip.id)?.id ?? null,
            billable: active.has(trip.customer.id),
          })),
        });
      });
    },
  };
}

/** Whose money the event moves. */
function subjectOf({ receiptCustomer, chargeTrip, cashDriver }: MoneyEvent) {
  // The customer takes precedence: an event that carries both a customer and a driver is shown as
  // the customer's. The driver's view is used only when there is no customer.
  const customer = receiptCustomer ?? chargeTrip?.customer;
  const subject = customer ?? cashDriver;
  requireFinancial(subject, "unavailable");
  return { view: customer ? "customer" : "driver", id: subject.id, label: subject.label } as const;
}

/** This text stays the same as long as nothing has changed that the request is judged by. */
function fingerprintText(
  request: FinancialRequest,
  { receiptCustomer, chargeTrip, cashDriver, actor }: MoneyEvent,
): string {
  // The time of the event is left out, since otherwise two previews of an unchanged request would
  // differ. The expected revision is covered as part of the request.
  return json({
    request,
    customer: receiptCustomer ?? null,
    trip: chargeTrip ?? null,
    driver: cashDriver ?? null,
    actor: { userId: actor.userId, role: actor.role },
  });
}

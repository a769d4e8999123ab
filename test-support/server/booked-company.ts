/*
 * Turns a list of money events into a stored company whose parts agree with each other. Trips and
 * downloads are derived from the events first; then the events are replayed in order into a book
 * in memory, and each driver's submission becomes a report that is admitted to it. The replay
 * collects claims, links and the ids that the book gave. `storeCompany` then writes the result
 * over a fresh store: setup and state, photos, book, links, and last the start of the financial
 * store. It takes any `CompanyRecords`, so records made in another way can be stored with it, too.
 */
import { admissionEvent, type AdmissionLink } from "../../src/field-protocol/admission";
import type { FieldClaim } from "../../src/field-protocol/claim";
import type { SetupRecord } from "../../src/field-protocol/dispatch/setup-records";
import { downloadFromTrip, type FieldDownload } from "../../src/field-protocol/download";
import { SAMPLE_FIELD_LIMITS, type FieldLimits } from "../../src/field-protocol/limits";
import type { FieldReceipt } from "../../src/field-protocol/receipt";
import { seal } from "../../src/field-protocol/sealed-row";
import type { FieldClaimRow, FieldState } from "../../src/field-protocol/state";
import type { FieldServerStore } from "../../src/field-server/ports";
import { evidenceRows } from "../../src/field-server/store/evidence-rows";
import { MemoryBookState } from "../../src/money-book/book/memory-book";
import type { MoneyBook } from "../../src/money-book/book/money-book";
import { stepBook } from "../../src/money-book/book/money-step";
import type { SubmitCollection } from "../../src/money-book/model/commands";
import { isEventOf, type MoneyEvent } from "../../src/money-book/model/events";
import type { Trip } from "../../src/trips/trip";
import { record } from "../records/dispatch";
import { deliveryClaim, digest, fieldState, sealed } from "../records/field";
import { actor, at, COMPANY, office } from "../records/money";
import { assignedTrip, linked } from "../records/trips";
import { createFieldStore, type FieldDatabase, type MoneyMode } from "./field-server";

/**
 * A company's store after months of work. The book has these events, and for each of them that a driver submitted
 * there is a report. `bookIds` gives the ids that those reports have in the book.
 */
export async function createBookedCompany(
  events: readonly MoneyEvent[],
  { limits = SAMPLE_FIELD_LIMITS, money }: { limits?: FieldLimits; money?: MoneyMode } = {},
) {
  const trips = tripsOf(events);
  const downloads = new Map(
    trips.map((trip) => {
      // Needs a driver on each trip, because the download is made in that driver's name. The
      // driver comes from the events or from the base trip in `tripsOf`.
      const { id, driverId } = trip;
      const byDriver = actor("driver", { userId: driverId! });
      return [id, downloadFromTrip(trip, byDriver, `download-${id}`, at(0), 1, null)];
    }),
  );
  // The same array is in `state`, so a report pushed during the replay is at once part of the
  // state that `admissionEvent` gets. A copy in `state` would stay empty.
  const claims: FieldClaimRow[] = [];
  const state: FieldState = { ...fieldState(trips), revision: 1, downloads: [...downloads.values()], claims };
  const links: AdmissionLink[] = [];
  const bookIds = new Map<string, string>();
  const book = MemoryBookState.empty(COMPANY);
  for (const event of events) {
    // Later commands name an expense or collection by the request id of its submission. They are
    // renamed before they are posted, which works only if the submission came earlier in the list.
    let posted = { ...event, command: renamed(event.command, bookIds) };
    if (isEventOf(event, "submit") || isEventOf(event, "submit-collection")) {
      const download = downloads.get(event.command.tripId)!;
      // The number is taken before the push, so reports count from 0.
      const row = reportOf(event, download, claims.length);
      claims.push(row);
      // The head is read again for each report, since every commit before it has moved the book
      // on.
      const head = { companyId: COMPANY, revision: book.head().revision };
      const admission = admissionEvent(head, state, { row, download }, office, event.at);
      links.push(admission.link);
      // From here on, this request id stands for the book's id. If a submission `expense-1` was
      // admitted as `b`, a later command with `expenseId: "expense-1"` is posted with `b`.
      bookIds.set(event.command.requestId, admission.link.bookId);
      posted = admission.event;
    }
    book.commit(stepBook(book, posted, limits.book)!);
  }

  const company = await createFieldStore({ limits, state: fieldState([]), ...(money && { money }) });
  // Several trips can have the same customer. The set leaves one id for each, so that there is one
  // setup record per customer.
  const customerIds = new Set(trips.map(({ customer }) => customer.id));
  const records = [...customerIds].map((id) => record(id));
  await storeCompany(company, { records, state, book: book.book(), links });
  return { ...company, bookIds };
}

/** All that a company's server keeps. */
export interface CompanyRecords {
  records: readonly SetupRecord[];
  state: FieldState;
  book: MoneyBook;
  /** For the drivers' reports that are in the book. */
  links: readonly AdmissionLink[];
}

/** Replaces all that the company began with by these records. */
export async function storeCompany(
  { store, database }: { store: FieldServerStore; database: Pick<FieldDatabase, "execute" | "transaction"> },
  { records, state, book, links }: CompanyRecords,
  /** All companies of the store. */
  companyIds: readonly string[] = [state.companyId],
): Promise<void> {
  const { companyId } = state;
  await database.execute("DELETE FROM field_setup_records WHERE company_id=?", [companyId]);
  // The revision goes on from the stored one and that of the given state is ignored: if the store
  // is at 1, the new state gets 2.
  await store.setup.transaction(
    companyId,
    (_tx, before) => ({
      result: null,
      next: { records, state: { ...state, revision: before.revision + 1 } },
    }),
    () => {},
  );
  await database.transaction(async (tx) => {
    const { addVerified } = evidenceRows(tx, companyId);
    for (const { authorId, claim, wire, receipt } of state.claims) {
      // Each photo is stored under its report's author, source and hash, and counts as verified
      // from the moment the report was received.
      const report = { authorId, sourceId: claim.sourceId, wireSha256: wire.sha256 };
      for (const { id: photoId, ...photo } of claim.evidence)
        await addVerified({ ...report, photoId, ...photo, verifiedAt: receipt.receivedAt });
    }
  });
  const { payload, sha256 } = await seal(book, digest);
  // Replaces the company's empty book by a document. A store of rows turns it into rows when it is initialized
  // below.
  for (const table of ["books", "heads"]) {
    // The table's name is written into the statement because SQL takes parameters for values only.
    // Both names come from the fixed list above.
    await database.execute(`DELETE FROM field_financial_${table} WHERE company_id=?`, [companyId]);
  }
  await database.execute(
    "INSERT INTO field_financial_books(company_id,revision,payload,sha256) VALUES (?,?,?,?)",
    [companyId, book.revision, payload, sha256],
  );
  for (const link of links) {
    // Each link is sealed on its own. Its source and book ids also stand in columns beside the
    // payload, and both must be those of the link inside.
    const row = await seal(link, digest);
    await database.execute(
      "INSERT INTO field_financial_admissions(company_id,source_id,book_id,payload,sha256) VALUES (?,?,?,?,?)",
      [companyId, link.sourceId, link.bookId, row.payload, row.sha256],
    );
  }
  await store.financial.initialize(companyIds);
}

/** Every trip that the events name, with the driver and the customer that they had on it. */
function tripsOf(events: readonly MoneyEvent[]): Trip[] {
  const base = assignedTrip();
  const trips = new Map<string, Trip>();
  // Later facts win over earlier ones, and the base trip fills what no event tells. A trip first
  // seen with driver `d` and later with customer `c` ends with both, and keeps its first place in
  // the order.
  const add = (id: string, known: Partial<Trip>) =>
    trips.set(id, { ...base, id, ...trips.get(id), ...known });
  for (const { command, trip, collectionTrip, allocationTrips = [] } of events) {
    // Only a submission's trip tells the driver. Other events that have a trip just make sure that
    // it exists, and leave a known driver alone.
    if (command.kind === "submit" && trip) add(trip.id, { driverId: trip.driverId });
    else if (trip) add(trip.id, {});
    for (const { id } of allocationTrips) add(id, {});
    // A collection's trip gives the driver and the customer, and so replaces what the base trip
    // had for both.
    if (collectionTrip) {
      const { id, driverId, customerId } = collectionTrip;
      add(id, { driverId, customer: linked(customerId) });
    }
  }
  return [...trips.values()];
}

/** The report that the event is made of, as the server keeps it. */
function reportOf(event: MoneyEvent, download: FieldDownload, n: number): FieldClaimRow {
  const { userId: authorId } = event.actor;
  // Starts from a delivery claim for its common fields; the content of the event then puts its own
  // kind, payload and evidence over those of the delivery.
  const claim = deliveryClaim(download, n, {
    ...contentOf(event),
    capturedAt: event.at,
  } as Partial<FieldClaim>);
  const { companyId, requestId, sourceId, kind } = claim;
  const wire = sealed(claim);
  // The hash is that of the sealed claim, so receipt and wire belong together. Capture and receipt
  // have the same time, that of the event.
  const receipt: FieldReceipt = {
    protocol: 1,
    companyId,
    userId: authorId,
    requestId,
    sourceId,
    kind,
    sha256: wire.sha256,
    receivedAt: event.at,
    review: "needs_review",
    reviewVersion: 1,
  };
  return { wire, claim, receipt, authorId };
}

/**
 * Takes every command that is not an expense for a collection. The cast holds because `reportOf`
 * is called for these two kinds of submission only. An expense without attachments gives empty
 * evidence, not undefined.
 */
function contentOf({ command }: MoneyEvent) {
  if (command.kind === "submit") {
    const { category, amountPesos, incurredDate, description, paymentClaim, attachments } = command;
    const payload = { category, amountPesos, incurredDate, description, paymentClaim };
    return { kind: "expense", payload, evidence: attachments ?? [] };
  }
  const { amountPesos, receivedDate, method, reference, note } = command as SubmitCollection;
  return {
    kind: "collection",
    payload: { amountPesos, receivedDate, method, reference, note },
    evidence: [],
  };
}

/** The command, with the ids that the book gives to drivers' reports. */
function renamed(
  command: MoneyEvent["command"],
  bookIds: ReadonlyMap<string, string>,
): MoneyEvent["command"] {
  // Looks at the command's own members only, not inside nested values. An id that the map does not
  // know stays as it is, so commands about other things pass unchanged.
  const members = Object.entries(command).map(([name, value]) =>
    name === "expenseId" || name === "collectionId" ? [name, bookIds.get(value) ?? value] : [name, value],
  );
  return Object.fromEntries(members);
}

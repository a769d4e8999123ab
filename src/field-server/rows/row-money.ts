/*
 * Answers questions about one company's money from stored rows, so that only `whole` has to parse
 * the entire book. The head passed in fixes the company and the revision, and most answers come
 * through the reader, which checks each row as it opens it. Events fetched by id stay in one map
 * that the event lookup and the link checks share. Where rows do not agree with the head or with
 * each other, the call ends as unavailable instead of giving a partial answer.
 */
import type { AdmissionLink } from "../../field-protocol/admission";
import type { Digest } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import type { FieldLimits } from "../../field-protocol/limits";
import { parseExpenseBook } from "../../money-book/book/book";
import { bookKey } from "../../money-book/book/book-keys";
import type { BookHead } from "../../money-book/book/book-state";
import { canonicalCopy } from "../../money-book/canonical-json";
import type { CommandKind } from "../../money-book/model/commands";
import type { BookJournalEntry } from "../../money-book/model/events";
import { statusCounts } from "../../money-book/projections/read-rows";
import type { RequiredSubjects } from "../../money-book/views/follow-up";
import { ALL_DRIVERS, type FieldMoneyPort, type FieldSql, type HistoryView } from "../ports";
import { findAdmission, isAdmissionOf, readAdmissions } from "../store/admission-rows";
import { claimsIn } from "../store/financial-transaction";
import { HEAD, LoadedBookState, loadPlanned } from "./loaded-book-state";
import type { RowReader } from "./row-reader";
import { startingSummary } from "./summaries";

/** Events in which the office names a driver. In drivers' own reports all have the same label. */
const NAMING: readonly CommandKind[] = [
  "record-opening",
  "record-driver-cash",
  "review-collection",
  "record-reimbursement",
];
/**
 * The search for a label takes a page shorter than this as the last one, so the limit in the
 * statement and the length check must use the same number.
 */
const LABEL_PAGE = 50;

/** The money of a company whose book lies in rows. Only `whole` reads more than is asked for. */
export function rowMoney(
  tx: FieldSql,
  head: BookHead,
  reader: RowReader,
  limits: FieldLimits,
  digest: Digest,
): FieldMoneyPort {
  const { companyId, revision } = head;
  const events = new Map<string, BookJournalEntry | null>();

  // Asks for the missing ids in a single load. An id without an event is stored as null, and since
  // the filter tests `has`, it is not asked for again.
  async function loadEvents(requestIds: readonly string[]) {
    const keys = new Map(requestIds.filter((id) => !events.has(id)).map((id) => [bookKey.event(id), id]));
    for (const [key, entry] of await reader.load([...keys.keys()])) {
      events.set(keys.get(key)!, entry as BookJournalEntry | null);
    }
  }

  /** Checks that each link belongs to the event that it names. */
  async function tied(links: readonly AdmissionLink[]): Promise<readonly AdmissionLink[]> {
    // Loading all the events first lets the check below run on the map alone. One link that does
    // not fit refuses the whole list.
    await loadEvents(links.map(({ bookId }) => bookId));
    ensure(
      links.every((link) => isAdmissionOf(link, events.get(link.bookId)?.event)),
      "unavailable",
    );
    return links;
  }

  const money: FieldMoneyPort = {
    companyId,
    revision,

    async event(requestId) {
      await loadEvents([requestId]);
      return events.get(requestId)!;
    },

    async link(by, id) {
      const link = await findAdmission(tx, companyId, by, id, digest);
      if (link) await tied([link]);
      return link;
    },

    async links() {
      const links = await readAdmissions(tx, companyId, limits.admissions, digest);
      // Checking links one by one cannot show that one is absent, so their number is also held
      // against what the head claims.
      ensure(links.length === claimsIn(head), "unavailable");
      return tied(links);
    },

    // Each call gets a fresh state that already holds this head, so the plan is loaded for the
    // same revision as the rest of the port.
    state: (plan) => loadPlanned(new LoadedBookState([[HEAD, head]]), plan, reader.load),

    async history(view, subject) {
      const ofSubject = [view, subject];
      const lines = await reader.rows("history", "AND view=? AND subject_id=? ORDER BY ordinal", ofSubject);
      const rows = lines.map(({ value }) => value.row);
      const [figures] = await reader.rows("summaries", "AND view=? AND subject_id=?", ofSubject);
      const isCounted = view === "expenses" || view === "collections";
      return {
        summary: figures?.value ?? (isCounted ? statusCounts(rows) : startingSummary(view)),
        rows,
        // The last revision that changed a line or a figure.
        mark: Math.max(0, ...[...lines, ...(figures ? [figures] : [])].map((row) => row.revision)),
      };
    },

    // The returned function does no reading of its own, so every pair it will be asked about
    // belongs in `subjects`. A pair without a stored row gives zeros.
    async summaries(subjects) {
      const keys = subjects.map(([view, subject]) => bookKey.summary(view, subject));
      const loaded = new LoadedBookState(await reader.load(keys));
      return (view, subject) => loaded.summary(view, subject) ?? startingSummary(view);
    },

    async subjects() {
      // A subject may have lines, figures or both. The UNION finds it in either table and gives a
      // pair that is in both only once.
      const filed = await tx.queryAll<{ view: HistoryView; subject_id: string }>(
        "SELECT view,subject_id FROM field_financial_history WHERE company_id=? UNION SELECT view,subject_id FROM field_financial_summaries WHERE company_id=?",
        [companyId, companyId],
      );
      const idsOf = (...views: readonly HistoryView[]) =>
        filed.filter(({ view }) => views.includes(view)).map((row) => row.subject_id);
      const { rows } = await money.history("collections", ALL_DRIVERS);
      // The customers of approved collections are found by their statements.
      const open = rows.filter(({ status }) => status !== "approved");
      // One plan names all open collections, so the lookups below are answered from the loaded
      // state.
      const state = await money.state((reads) => {
        for (const { id } of open) reads.entity("collection", id);
      });
      const customers = open.map(({ id }) => state.entity("collection", id)!.customer.id);
      // ALL_DRIVERS is a subject that lines are filed under, not a driver, and must not get a
      // report of its own.
      const drivers = idsOf("driver", "reimbursements", "collections").filter((id) => id !== ALL_DRIVERS);
      return {
        customers: [...new Set([...idsOf("customer"), ...customers])],
        drivers: [...new Set(drivers)],
      } satisfies RequiredSubjects;
    },

    async driverLabel(driverId) {
      // Both functions look for plain text and give 0 when it is absent. Unlike LIKE, they give no
      // special meaning to a % or _ in an id.
      const holds = tx.dialect === "postgres" ? "strpos" : "instr";
      const which = `AND revision<? AND kind IN (${NAMING.map((kind) => `'${kind}'`).join()}) AND ${holds}(payload,?)>0 ORDER BY revision DESC LIMIT ${LABEL_PAGE}`;
      // The id as it is written within the JSON text, without its quotes.
      const needle = JSON.stringify(driverId).slice(1, -1);
      // The comparison is strict, so one is added to take in the newest event: at revision 120 the
      // first page asks for revisions below 121.
      let before = revision + 1;
      for (;;) {
        const rows = await reader.rows("events", which, [before, needle]);
        // The text search only narrows the rows, as the id may stand elsewhere in the payload or
        // within a longer id. This comparison decides.
        const named = rows.find(({ value }) => value.event.cashDriver?.id === driverId);
        if (named) return named.value.event.cashDriver!.label;
        if (rows.length < LABEL_PAGE) return null;
        // Each event has a revision of its own, so going on below the oldest row of this page
        // neither skips nor repeats one.
        before = rows.at(-1)!.revision;
      }
    },

    async whole() {
      const rows = await reader.rows("events", "ORDER BY revision");
      // At revision 3 there must be three rows with the indexes 0, 1 and 2. A gap, or a lost last
      // event, is refused.
      ensure(
        rows.length === revision && rows.every(({ value }, index) => value.index === index),
        "unavailable",
      );
      const book = { companyId, revision, events: rows.map(({ value }) => value.event) };
      return parseExpenseBook(canonicalCopy(book), companyId, limits.book);
    },
  };
  return money;
}

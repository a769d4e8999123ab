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
import type { FinancialReadRow } from "../../money-book/messages/financial-read";
import type { EntityKind, EntityValues } from "../../money-book/model/records";
import type { ReadProjection } from "../../money-book/projections/financial-read";
import { statusCounts } from "../../money-book/projections/read-rows";
import { findAdmission, isAdmissionOf, readAdmissions } from "../admission-rows";
import { claimsIn } from "../financial-transaction";
import type { FieldMoneyPort, FieldSql } from "../ports";
import type { HistoryView } from "./history-lines";
import { HEAD, LoadedBookState, loadPlanned, type ReadPlan } from "./loaded-book-state";
import type { RowReader } from "./row-reader";
import { startingSummary } from "./summaries";

/** The money of a company whose book lies in rows: besides the whole, whatever part of it a read plans. */
export interface RowMoneyPort extends FieldMoneyPort {
  entity<Kind extends EntityKind>(kind: Kind, id: string): Promise<EntityValues[Kind] | null>;
  /** Loads what the plan names, into what was loaded before if that is given. */
  state(plan: ReadPlan, loaded?: LoadedBookState): Promise<LoadedBookState>;
  history(view: HistoryView, subject: string): Promise<SubjectHistory>;
  /** Every subject that a view has lines or figures of. */
  subjects(): Promise<readonly (readonly [view: HistoryView, subject: string])[]>;
  /** The name that the book last had for a driver, or null. */
  driverLabel(driverId: string): Promise<string | null>;
}

export interface SubjectHistory {
  projection: ReadProjection<HistoryView>;
  /** The last revision of the book that changed anything of it. */
  subjectRevision: number;
}

/** Events that name a driver as the office knows them. Drivers' own reports name them all alike. */
const NAMING: readonly CommandKind[] = [
  "record-opening",
  "record-driver-cash",
  "review-collection",
  "record-reimbursement",
];
const LABEL_PAGE = 50;

export function isInRows(money: FieldMoneyPort): money is RowMoneyPort {
  return "state" in money;
}

export function rowMoney(
  tx: FieldSql,
  head: BookHead,
  reader: RowReader,
  limits: FieldLimits,
  digest: Digest,
): RowMoneyPort {
  const { companyId, revision } = head;
  const events = new Map<string, BookJournalEntry | null>();

  async function loadEvents(requestIds: readonly string[]) {
    const keys = new Map(requestIds.filter((id) => !events.has(id)).map((id) => [bookKey.event(id), id]));
    for (const [key, entry] of await reader.load([...keys.keys()])) {
      events.set(keys.get(key)!, entry as BookJournalEntry | null);
    }
  }

  async function tied(links: readonly AdmissionLink[]): Promise<readonly AdmissionLink[]> {
    await loadEvents(links.map(({ bookId }) => bookId));
    ensure(
      links.every((link) => isAdmissionOf(link, events.get(link.bookId)?.event)),
      "unavailable",
    );
    return links;
  }

  return {
    companyId,
    revision,

    async event(requestId) {
      await loadEvents([requestId]);
      return events.get(requestId)!;
    },

    async entity<Kind extends EntityKind>(kind: Kind, id: string) {
      const loaded = new LoadedBookState(await reader.load([bookKey.entity(kind, id)]));
      return loaded.entity(kind, id);
    },

    async link(by, id) {
      const link = await findAdmission(tx, companyId, by, id, digest);
      if (link) await tied([link]);
      return link;
    },

    async links() {
      const links = await readAdmissions(tx, companyId, limits.admissions, digest);
      ensure(links.length === claimsIn(head), "unavailable");
      return tied(links);
    },

    async whole() {
      const rows = await reader.rows("events", "ORDER BY revision");
      ensure(rows.length === revision, "unavailable");
      const book = { companyId, revision, events: rows.map(({ value }) => value.event) };
      return parseExpenseBook(canonicalCopy(book), companyId, limits.book);
    },

    state: (plan, loaded = new LoadedBookState([[HEAD, head]])) => loadPlanned(loaded, plan, reader.load),

    async history(view, subject) {
      const lines = await reader.rows("history", "AND view=? AND subject_id=? ORDER BY ordinal", [
        view,
        subject,
      ]);
      const [figures] = await reader.rows("summaries", "AND view=? AND subject_id=?", [view, subject]);
      const rows = lines.map(({ value }) => value.row);
      return {
        projection: { summary: figures?.value ?? summaryOf(view, rows), rows },
        subjectRevision: [...lines, ...(figures ? [figures] : [])].reduce(
          (latest, row) => Math.max(latest, row.revision),
          0,
        ),
      };
    },

    async subjects() {
      const pairs = await tx.queryAll<{ view: HistoryView; subject_id: string }>(
        "SELECT view,subject_id FROM field_financial_history WHERE company_id=? UNION SELECT view,subject_id FROM field_financial_summaries WHERE company_id=?",
        [companyId, companyId],
      );
      return pairs.map(({ view, subject_id }) => [view, subject_id] as const);
    },

    async driverLabel(driverId) {
      const holds = tx.dialect === "postgres" ? "strpos" : "instr";
      const which = `AND revision<? AND kind IN (${NAMING.map((kind) => `'${kind}'`).join()}) AND ${holds}(payload,?)>0 ORDER BY revision DESC LIMIT ${LABEL_PAGE}`;
      // As it stands within the payload, without its quotes.
      const needle = JSON.stringify(driverId).slice(1, -1);
      let before = revision + 1;
      for (;;) {
        const rows = await reader.rows("events", which, [before, needle]);
        const named = rows.find(({ value }) => value.event.cashDriver?.id === driverId);
        if (named) return named.value.event.cashDriver!.label;
        if (rows.length < LABEL_PAGE) return null;
        before = rows.at(-1)!.revision;
      }
    },
  };
}

function summaryOf(view: HistoryView, rows: readonly FinancialReadRow[]) {
  if (view !== "expenses" && view !== "collections") return startingSummary(view);
  return statusCounts(rows as readonly { status: "pending" }[]);
}

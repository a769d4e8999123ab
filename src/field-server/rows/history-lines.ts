import type { BookChangeSet, BookState } from "../../money-book/book/book-state";
import type { FinancialReadRow } from "../../money-book/messages/financial-read";
import type { CommandKind } from "../../money-book/model/commands";
import type { EntityKind, EntityValues } from "../../money-book/model/records";
import { parsePesos } from "../../money-book/money";
import {
  collectionReadRow,
  expenseReadRow,
  reimbursementReadRow,
  statementRow,
} from "../../money-book/projections/read-rows";
import { customerRows, driverRow, type StatementRow } from "../../money-book/views/statement-rows";
import { ALL_DRIVERS, type HistoryView } from "../ports";
import { afterStep } from "./after-step";
import { ordinalOf } from "./ordinals";

export interface HistoryLine {
  view: HistoryView;
  subject: string;
  /** The line's place in its subject's list, which never changes. */
  ordinal: number;
  row: FinancialReadRow;
  /** False when the line replaces an earlier one, after the review or the split of a claim. */
  isNew: boolean;
}

type Filed = Pick<HistoryLine, "view" | "subject" | "row">;

/** The lines that each kind of record adds. `book` is the book after the step. */
const LINES: {
  readonly [Kind in EntityKind]?: (record: EntityValues[Kind], book: BookState) => readonly Filed[];
} = {
  charge: (charge) => onStatement(charge.source.customer.id, customerRows.charge(charge)),
  correction: (correction, book) =>
    onStatement(
      book.entity("charge", correction.chargeId)!.source.customer.id,
      customerRows.correction(correction),
    ),
  receipt: (receipt) => onStatement(receipt.customer.id, customerRows.receipt(receipt)),
  application: (application) => onStatement(application.customerId, customerRows.application(application)),
  release: (release, book) =>
    onStatement(book.entity("charge-state", release.chargeId)!.customerId, customerRows.release(release)),
  refund: (refund) => onStatement(refund.customerId, customerRows.refund(refund)),
  writeoff: (writeOff) => onStatement(writeOff.customerId, customerRows.adjustment(writeOff)),
  "writeoff-reversal": (reversal) => onStatement(reversal.customerId, customerRows.adjustment(reversal)),
  opening(opening) {
    const { command } = opening;
    if (command.target !== "customer") return [];
    const amounts = {
      debt: parsePesos(command.debtPesos),
      deposit: parsePesos(command.depositPesos),
      credit: parsePesos(command.creditPesos),
    };
    return onStatement(command.customerId, ...customerRows.opening(opening, amounts));
  },
  "cash-entry": (entry) => [{ view: "driver", subject: entry.driverId, row: statementRow(driverRow(entry)) }],
  reimbursement: (payment) => [
    { view: "reimbursements", subject: payment.driverId, row: reimbursementReadRow(payment) },
  ],
};

/** Records that add lines of their own are written once, and never change. */
export function isWrittenOnce(kind: EntityKind): boolean {
  return Object.hasOwn(LINES, kind);
}

/** Drivers' claims are listed under their author and under all drivers, in lines that change with the claim. */
const CLAIMS: {
  readonly [Kind in EntityKind]?: {
    submittedAs: CommandKind;
    lines(claim: EntityValues[Kind]): readonly Filed[];
  };
} = {
  expense: {
    submittedAs: "submit",
    lines: (expense) => forEverybody("expenses", expense.authorId, expenseReadRow(expense)),
  },
  collection: {
    submittedAs: "submit-collection",
    lines: (collection) => forEverybody("collections", collection.driverId, collectionReadRow(collection)),
  },
};

/** The lines that a step adds to the statements and lists, and those that it changes there. */
export function historyLines(before: BookState, changes: BookChangeSet): HistoryLine[] {
  const { index } = changes.events[0]!;
  const book = afterStep(before, changes);
  const lines: HistoryLine[] = [];
  let added = 0;
  for (const [kind, id, record] of changes.entities.values()) {
    const claim = CLAIMS[kind];
    if (claim) {
      const submission = book.event(id);
      if (submission?.event.command.kind !== claim.submittedAs) {
        throw new Error("Invalid money book history row");
      }
      // The event that submitted the claim wrote no other lines, so the places of these are known.
      const filed = claim.lines(record as never);
      const isNew = submission.index === index;
      lines.push(
        ...filed.map((line, place) => ({ ...line, ordinal: ordinalOf(submission.index, place), isNew })),
      );
      continue;
    }
    for (const line of LINES[kind]?.(record as never, book) ?? []) {
      lines.push({ ...line, ordinal: ordinalOf(index, added), isNew: true });
      added += 1;
    }
  }
  return lines;
}

function onStatement(subject: string, ...rows: readonly StatementRow[]): Filed[] {
  return rows.map((row) => ({ view: "customer", subject, row: statementRow(row) }));
}

function forEverybody(view: HistoryView, personId: string, row: FinancialReadRow): Filed[] {
  return [personId, ALL_DRIVERS].map((subject) => ({ view, subject, row }));
}

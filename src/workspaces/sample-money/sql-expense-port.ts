import { deepFreeze } from "../../basics/records";
import {
  applyExpenseCommand,
  emptyExpenseBook,
  expenseReceipt,
  parseExpenseBook,
} from "../../money-book/book/book";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import type { MoneyCommand } from "../../money-book/model/commands";
import type { MoneyEvent } from "../../money-book/model/events";
import type { SqlConnection } from "../../platform/ports";
import type { ExpensePort } from "./expense-controller";

/** Fails unless the file of every photo is there exactly as it was attached. */
type VerifyPhotos = (photos: readonly ExpenseAttachment[]) => Promise<void>;

interface BookRow {
  /** The number of the book's events. */
  revision: number;
  /** The book, as JSON text. */
  payload: string;
  /** The retained event, as JSON text. While there is one, the book changes by that very event alone. */
  pending: string | null;
}

/** A company's money book in one row of the lab database, which its first event makes. */
export function sqlExpensePort(
  companyId: string,
  open: () => Promise<SqlConnection>,
  transaction: <Result>(work: (connection: SqlConnection) => Promise<Result>) => Promise<Result>,
  verifyPhotos: VerifyPhotos = refusePhotos,
): ExpensePort {
  async function readFrom(connection: SqlConnection) {
    const row = await connection.queryFirst<BookRow>(
      "SELECT revision,payload,pending FROM expense_samples WHERE scope_key=?",
      [companyId],
    );
    if (!row) return { book: emptyExpenseBook(companyId), pending: null, pendingText: null, next: null };
    const book = parseExpenseBook(JSON.parse(row.payload), companyId);
    if (book.revision !== row.revision) throw new Error("Expense revision mismatch");
    const pending = row.pending === null ? null : deepFreeze(JSON.parse(row.pending) as MoneyEvent);
    // Fails for a retained event that the book refuses, as it could never be settled.
    const next = pending && applyExpenseCommand(book, pending);
    return { book, pending, pendingText: row.pending, next };
  }

  return {
    async read() {
      const { book, pending } = await readFrom(await open());
      return { book, pending };
    },

    async prepare(event, expectedRevision) {
      const text = JSON.stringify(event);
      await transaction(async (connection) => {
        const { book, pending } = await readFrom(connection);
        if (expenseReceipt(book, event)) return;
        if (pending || book.revision !== expectedRevision) {
          throw new Error("Local expenses changed. Read local records first.");
        }
        applyExpenseCommand(book, event);
        await verifyPhotos(photosBehind(event.command, book));

        await connection.execute(
          "INSERT OR IGNORE INTO expense_samples(scope_key,revision,payload,pending) VALUES (?,?,?,NULL)",
          [companyId, book.revision, JSON.stringify(book)],
        );
        const { changes } = await connection.execute(
          "UPDATE expense_samples SET pending=? WHERE scope_key=? AND revision=? AND pending IS NULL",
          [text, companyId, expectedRevision],
        );
        if (changes !== 1) throw new Error("Expense request could not be retained");
      });
    },

    async commit(event) {
      const text = JSON.stringify(event);
      await transaction(async (connection) => {
        const { book, pending, pendingText, next } = await readFrom(connection);
        if (expenseReceipt(book, event)) return;
        if (!pending || !next || pendingText !== text) throw new Error("Original expense request required");
        await verifyPhotos(photosBehind(pending.command, book));

        const { changes } = await connection.execute(
          "UPDATE expense_samples SET revision=?,payload=?,pending=NULL WHERE scope_key=? AND revision=? AND pending=?",
          [next.revision, JSON.stringify(next), companyId, book.revision, text],
        );
        if (changes !== 1) throw new Error("Expense commit conflict");
      });
    },
  };
}

async function refusePhotos(photos: readonly ExpenseAttachment[]) {
  if (photos.length > 0) throw new Error("Evidence verification unavailable");
}

/** The photos that prove the command: without them, nobody could check it later. */
function photosBehind(command: MoneyCommand, { records }: MoneyBook): readonly ExpenseAttachment[] {
  if (command.kind === "submit") return command.attachments ?? [];
  const expenseId = provenExpenseId(command);
  return records.find(({ id }) => id === expenseId)?.attachments ?? [];
}

/** The expense on which the command relies. */
function provenExpenseId(command: MoneyCommand): string | undefined {
  switch (command.kind) {
    case "allocate-fuel":
    case "record-reimbursement":
      return command.expenseId;
    case "review":
      return command.decision === "approved" ? command.expenseId : undefined;
    case "record-driver-cash":
      return command.action === "expense" ? command.expenseId : undefined;
    default:
      return undefined;
  }
}

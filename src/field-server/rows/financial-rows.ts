/*
 * Opens a company's book inside a transaction and posts events to it, reading and writing single
 * rows. Opening reads the field state, the setup and the head; the rest of the money is read
 * through the same row reader when it is asked for. Posting goes from a plan of reads to a step in
 * memory, then to the rows that it changes, and hands the writing back to the caller as a
 * function. Setting up and converting books is left to initializeRows.
 */
import { together } from "../../basics/together";
import type { Digest } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import { PILOT_FIELD_LIMITS, type FieldLimits } from "../../field-protocol/limits";
import { stepBook } from "../../money-book/book/money-step";
import { domainStep } from "../domain-step";
import type { FieldFinancialStorage, FieldSql, FieldStoreHooks, FieldTransactionRunner } from "../ports";
import { evidenceRows } from "../store/evidence-rows";
import { readFieldState } from "../store/field-state-rows";
import { createFinancialTransaction, type OpenBook } from "../store/financial-transaction";
import { readFieldSetup } from "../store/setup-storage";
import { requireInitialized } from "../store/stored-rows";
import { limitsName, readHead } from "./book-head";
import { bookRows } from "./book-rows";
import { initializeRows } from "./initialize-rows";
import { HEAD, LoadedBookState, loadPlanned } from "./loaded-book-state";
import { rowMoney } from "./row-money";
import { createRowReader } from "./row-reader";
import { stepPlan } from "./step-plan";
import { withUniqueRows } from "./unique-rows";
import { writeRows } from "./write-rows";

/**
 * The money storage that keeps a company's book as rows. A step reads the rows that it needs, and writes
 * those that it changes: it costs the same in a large book.
 */
export function createFieldFinancialRows(
  plainTransaction: FieldTransactionRunner,
  digest: Digest,
  mayStart?: FieldStoreHooks["journals"],
  limits: FieldLimits = PILOT_FIELD_LIMITS,
): FieldFinancialStorage {
  const name = limitsName(limits);
  const transaction = withUniqueRows(plainTransaction);

  async function open(tx: FieldSql, companyId: string): Promise<OpenBook> {
    // The reader belongs to this transaction and company, and serves the head, the money reads and
    // the posting alike.
    const reader = createRowReader(tx, companyId, digest);
    // The second result is skipped: that call is there only to refuse storage that was never set
    // up.
    const [state, , setup, head] = await together([
      readFieldState(tx, companyId, digest),
      requireInitialized(tx, "field_financial_initialization"),
      readFieldSetup(tx, companyId, digest),
      readHead(tx, name, reader),
    ]);
    return {
      head,
      snapshot: {
        state,
        setup,
        money: rowMoney(tx, head, reader, limits, digest),
        evidence: evidenceRows(tx, companyId),
      },
      async post(event) {
        // The head is already read, so it goes in as an answer and the plan doesn't load it again.
        const loaded = new LoadedBookState([[HEAD, head]]);
        // The step itself can't wait for the database, so its records must be here beforehand. One
        // that the plan forgot makes the step throw instead of passing for absent.
        await loadPlanned(loaded, stepPlan(event), reader.load);
        const changes = domainStep("conflict", event.command.kind, () =>
          stepBook(loaded, event, limits.book),
        );
        // A request that the book holds already changes nothing.
        ensure(changes, "conflict");
        // Still only reads: it may load summaries, and works out the rows from the state before
        // the step.
        const rows = await bookRows(loaded, changes, reader.load);
        // Nothing is stored until the caller runs this function, so a failure up to here leaves no
        // rows behind.
        return () => writeRows(tx, companyId, rows, digest);
      },
    };
  }

  return {
    initialize: (companyIds) => initializeRows(transaction, companyIds, { limits, digest, mayStart }),
    transaction: createFinancialTransaction(transaction, open, limits.admissions, digest),

    // Looks among the company's own events only, so another company may have used the same id. It
    // reads in the caller's transaction.
    async requireUnusedId(tx, companyId, requestId) {
      const used = await tx.queryFirst(
        "SELECT 1 FROM field_financial_events WHERE company_id=? AND request_id=?",
        [companyId, requestId],
      );
      ensure(!used, "conflict");
    },
  };
}

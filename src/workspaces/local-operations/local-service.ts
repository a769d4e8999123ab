/*
 * Posts the office's requests to the books on this device, in the place of a server. The sender
 * runs its work through `store`, which opens a transaction on the company's book and turns the
 * returned event into the next book. The lease is looked at around each wait, and `books.transact`
 * looks once more after the write. An armed fault can interrupt a send, to try out how callers
 * recover.
 */
import { createMoneySender, type SentInto } from "../../field-server/money/money-sender";
import { officeOperations } from "../../field-server/money/office-operations";
import type { LeaseGuard, MoneyTransactions } from "../../field-server/ports";
import { createSyntheticFaults } from "../../field-server/synthetic-faults";
import { operationEvent } from "../../money-book/admission";
import { applyExpenseCommand } from "../../money-book/book/book";
import { memoryOf } from "../../money-book/book/memory-book";
import type { MoneyBook } from "../../money-book/book/money-book";
import { canonicalCopy } from "../../money-book/canonical-json";
import { requireFinancial } from "../../money-book/financial-error";
import type { OperationCommand, OperationReceipt } from "../../money-book/messages/operation-request";
import type { RetainedSender } from "../../requests/retained-journal";
import type { SessionSource } from "../../requests/session-boundary";
import type { LocalBooks } from "./local-books";
import type { LocalCompanies } from "./local-company";

const FAULTS = ["none", "before-post", "lost-reply"] as const;
/** The fault that the next save meets. */
export type ArmedFault = (typeof FAULTS)[number];

/** Takes the office's operation requests, as the company's server would. */
export interface LocalOperationService extends RetainedSender {
  arm(fault: ArmedFault): void;
  fault(): ArmedFault;
  subscribe(listener: () => void): () => void;
}

export interface LocalServicePorts {
  books: Pick<LocalBooks, "transact">;
  companies: LocalCompanies;
  session: Pick<SessionSource, "getSnapshot">;
  guard: LeaseGuard;
  now(): number;
}

interface Snapshot extends SentInto {
  book: MoneyBook;
}

export function createLocalService(ports: LocalServicePorts): LocalOperationService {
  const { books, companies, session, guard, now } = ports;
  const faults = createSyntheticFaults({
    "before-post": "Synthetic interruption before posting",
    "lost-reply": "Synthetic reply loss after commit",
  });

  const store: MoneyTransactions<Snapshot> = {
    transaction: (companyId, body, check) =>
      books.transact(
        companyId,
        async (book) => {
          // Reading the book took a wait, in which the session may have changed, so the check
          // comes before the body sees any money.
          await check();
          const money: Snapshot["money"] = {
            revision: book.revision,
            // Looks in the book that this transaction has read, so a request posted earlier is
            // found by its id.
            event: async (requestId) => memoryOf(book).event(requestId),
          };
          const { event, result } = await body({ book, money });
          await check();
          // Without an event the null leaves the book unwritten, and the result is still returned.
          // With one, `books.transact` requires the new book to be exactly one event longer.
          return { next: event ? applyExpenseCommand(book, canonicalCopy(event)) : null, result };
        },
        check,
      ),
  };
  const { send } = createMoneySender<OperationCommand, OperationReceipt, Snapshot>(
    { store, session, guard },
    {
      ...officeOperations,
      event({ book }, lease, command) {
        const { sources } = companies.of(lease.companyId);
        // The event's time comes from the injected clock, not from the command: a clock at 0 gives
        // `1970-01-01T00:00:00.000Z`.
        return operationEvent(sources, book, lease, command, new Date(now()).toISOString(), book.revision);
      },
      faults,
    },
  );

  return {
    arm(fault) {
      // The type alone does not hold at run time, so an unknown name is refused before it can
      // replace the armed fault.
      requireFinancial(FAULTS.includes(fault), "invalid_request");
      // `none` is a word of this interface only: the faults know it as null, and `fault` turns it
      // back.
      faults.arm(fault === "none" ? null : fault);
    },
    fault: () => faults.armed() ?? "none",
    subscribe: faults.subscribe,
    send,
  };
}

import type { ConnectionSource } from "../../basics/journal-row";
import type { Digest } from "../../field-protocol/checks";
import type { FieldOwner } from "../../field-protocol/download";
import { requireFinancial } from "../../money-book/financial-error";
import type { RetainedJournal, RetainedJournalStore } from "../../requests/retained-journal";
import { sqlFinancialJournal, sqlOperationJournal } from "../../requests/sql-journals";
import type { EncryptedDatabase } from "../../storage/encrypted-database";
import { requestIdOf, requireFieldWorkAdmission } from "./work-admission";

type SqlJournal<Receipt> = (connection: ConnectionSource, owner: FieldOwner) => RetainedJournalStore<Receipt>;

/**
 * The two journals of money requests in a field database. Each write is checked and stored in one transaction,
 * so that only one of two windows can keep a new request.
 */
export function createFieldJournals(transaction: EncryptedDatabase["transaction"], digest: Digest) {
  const journals =
    <Receipt>(
      protocol: "operation" | "billing",
      ownJournal: SqlJournal<Receipt>,
      companionJournal: SqlJournal<unknown>,
    ) =>
    (owner: FieldOwner): RetainedJournalStore<Receipt> => ({
      read: () => transaction((connection) => ownJournal(async () => connection, owner).read()),

      compareAndSet: (expectedRevision, next) =>
        transaction(async (connection) => {
          const source = async () => connection;
          const journal = ownJournal(source, owner);
          const own = await journal.read();
          if ((own?.revision ?? 0) !== expectedRevision) return false;
          if (own?.pending) {
            // A kept request can only stay, be confirmed or be discarded. No other request can take its place.
            const now = next.pending ?? next.completed ?? next.discarded;
            requireFinancial(now?.bytes === own.pending.bytes, "conflict");
          } else if (next.pending) {
            const { bytes } = next.pending;
            await requireFieldWorkAdmission(connection, owner, digest, { protocol, bytes });
            requireNewFieldFinancialRequest(own, await companionJournal(source, owner).read(), bytes);
          }
          return journal.compareAndSet(expectedRevision, next);
        }),
    });

  return {
    operation: journals("operation", sqlOperationJournal, sqlFinancialJournal),
    billing: journals("billing", sqlFinancialJournal, sqlOperationJournal),
  };
}

/**
 * Checks a money request before it is first kept. The book knows requests of both journals by their ids alone,
 * so it must not have the id of the request that the other journal has just settled.
 */
export function requireNewFieldFinancialRequest(
  own: RetainedJournal | null,
  companion: RetainedJournal | null,
  bytes: string,
): void {
  const isFree = !companion?.pending && (!own?.pending || own.pending.bytes === bytes);
  requireFinancial(isFree, "conflict");
  if (!companion?.completed) return;
  const settledId = moneyRequestId(companion.completed.bytes);
  requireFinancial(moneyRequestId(bytes) !== settledId, "conflict");
}

/** Requests of both journals have their id in the same place. */
const moneyRequestId = (bytes: string) => requestIdOf({ protocol: "operation", bytes });

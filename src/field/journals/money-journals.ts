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
 * The two journals of money requests in a field database. Each write is judged and stored in one
 * transaction, so that of two writers only one can have a new request kept.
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
            // A kept request stays, is confirmed or is discarded: no other ever takes its place.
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
 * The rule for a money request that is kept for the first time. The book knows requests of both journals
 * by their ids alone: one that settled a request of the companion can't name another.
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

/** Requests of both journals name themselves in the same place. */
const moneyRequestId = (bytes: string) => requestIdOf({ protocol: "operation", bytes });

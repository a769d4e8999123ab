import type { Digest } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import type { FieldLimits } from "../../field-protocol/limits";
import type { FieldServer } from "../../field-protocol/server-ports";
import type { FieldState } from "../../field-protocol/state";
import type {
  AuthorizeMember,
  FieldServerStore,
  FieldSql,
  FieldStoreHooks,
  FieldTransactionRunner,
} from "../ports";
import { requireUnusedDispatchId } from "./dispatch-receipts";
import { evidenceRows } from "./evidence-rows";
import { insertFieldState, readFieldState, saveFieldState } from "./field-state-rows";
import { createFieldFinancialDocument } from "./financial-document";
import { createFieldSetupStorage } from "./setup-storage";
import { countRows } from "./stored-rows";

/** How the companies' money books are stored: each as a whole, for small ones on a phone, or row by row. */
export interface MoneyStorage {
  create: typeof createFieldFinancialDocument;
  /** Absent where books are documents: there, all companies get theirs when the storage is initialized. */
  addCompany?(
    transaction: FieldTransactionRunner,
    companyId: string,
    digest: Digest,
    limits?: FieldLimits,
  ): Promise<boolean>;
}

/** The field server's store. No transaction relies on what an earlier one has checked. */
export function createServerStore(
  transaction: FieldTransactionRunner,
  digest: Digest,
  hooks?: FieldStoreHooks,
  limits?: FieldLimits,
  money: MoneyStorage = { create: createFieldFinancialDocument },
): FieldServerStore {
  const setup = createFieldSetupStorage(transaction, digest, hooks?.company);

  return {
    setup,
    financial: money.create(transaction, digest, hooks?.journals, limits),

    async initialize(states) {
      await transaction(async (tx) => {
        await requireTables(tx);
        const markers = await countRows(tx, "field_initialization");
        const stored = await countRows(tx, "field_server");
        if (markers === 1) {
          ensure(stored === states.length, "unavailable");
          for (const { companyId } of states) await readFieldState(tx, companyId, digest);
          return;
        }
        ensure(markers + stored === 0, "unavailable");
        await hooks?.empty(tx);
        for (const state of states) await insertFieldState(tx, state, digest);
        await tx.execute("INSERT INTO field_initialization(id) VALUES (1)");
      });
      await setup.initialize(states.map(({ companyId }) => companyId));
    },

    async addCompany(companyId) {
      ensure(money.addCompany, "unavailable");
      return money.addCompany(transaction, companyId, digest, limits);
    },

    server: (authorize, now) => createFieldServer(transaction, digest, authorize, now),
  };
}

async function requireTables(tx: FieldSql): Promise<void> {
  const tables = await tx.queryAll(
    tx.dialect === "postgres"
      ? "SELECT tablename FROM pg_catalog.pg_tables WHERE schemaname='field_private' AND tablename IN ('field_initialization','field_server')"
      : "SELECT name FROM sqlite_master WHERE type='table' AND name IN ('field_initialization','field_server')",
  );
  ensure(tables.length === 2, "unavailable");
}

/** The transactions that store drivers' reports and their reviews, and open photos. */
function createFieldServer(
  transaction: FieldTransactionRunner,
  digest: Digest,
  authorize: AuthorizeMember,
  now: () => string,
): FieldServer {
  return {
    transaction: (companyId, token, body) =>
      transaction(async (tx) => {
        const state = await readFieldState(tx, companyId, digest);
        const caller = async () => authorize(token, companyId);
        let saved = state;

        /** The review must be the caller's own, and its request id not that of a dispatch request. */
        async function requireOwnReview({ reviews }: FieldState) {
          ensure(reviews.length === saved.reviews.length + 1, "conflict");
          const { actorId, requestId } = reviews.at(-1)!;
          const { userId } = await caller();
          ensure(actorId === userId, "forbidden");
          await requireUnusedDispatchId(tx, companyId, requestId);
          // The sign-in may have ended meanwhile.
          await caller();
        }

        return body({
          state,
          authorize: caller,
          now,
          evidence: evidenceRows(tx, companyId),
          async save(next) {
            if (next.reviews.length > saved.reviews.length) await requireOwnReview(next);
            saved = await saveFieldState(tx, saved, next, digest);
          },
        });
      }),
  };
}

import { isUuid } from "../../basics/identifiers";
import type { Digest } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import { PILOT_FIELD_LIMITS, type FieldLimits } from "../../field-protocol/limits";
import { emptyFieldState } from "../../field-protocol/state";
import type { FieldTransactionRunner } from "../ports";
import { insertFieldState, readFieldState } from "../store/field-state-rows";
import { readFieldSetup } from "../store/setup-storage";
import { hasRowOf, requireInitialized } from "../store/stored-rows";
import { insertEmptyHead, limitsName, readHead } from "./book-head";
import { createRowReader } from "./row-reader";

/** Tables in which every company has a row. A new company has none there, nor in the tables of `LATER`. */
const BEGINNINGS = ["field_server", "field_setup_initialization", "field_financial_heads"] as const;
const LATER = [
  "field_setup_records",
  "field_dispatch_completed",
  "field_financial_books",
  "field_financial_admissions",
  "field_financial_events",
] as const;

/** Gives a company its empty field work, setup list and money book. False when it has them already. */
export async function addCompany(
  transaction: FieldTransactionRunner,
  anyCompanyId: string,
  digest: Digest,
  limits: FieldLimits = PILOT_FIELD_LIMITS,
): Promise<boolean> {
  ensure(isUuid(anyCompanyId), "unavailable");
  // Ids are the same in capital and small letters.
  const companyId = anyCompanyId.toLowerCase();
  const name = limitsName(limits);
  return transaction(async (tx) => {
    await requireInitialized(tx, "field_initialization");
    await requireInitialized(tx, "field_financial_initialization");
    const hasRowIn = async (tables: Iterable<Parameters<typeof hasRowOf>[1]>) => {
      let count = 0;
      for (const table of tables) if (await hasRowOf(tx, table, companyId)) count += 1;
      return count;
    };

    const begun = await hasRowIn(BEGINNINGS);
    if (begun === BEGINNINGS.length) {
      await readFieldState(tx, companyId, digest);
      await readFieldSetup(tx, companyId, digest);
      await readHead(tx, name, createRowReader(tx, companyId, digest));
      return false;
    }
    ensure(begun + (await hasRowIn(LATER)) === 0, "unavailable");
    await insertFieldState(tx, emptyFieldState(companyId), digest);
    await tx.execute("INSERT INTO field_setup_initialization(company_id) VALUES (?)", [companyId]);
    await insertEmptyHead(tx, companyId, name, digest);
    return true;
  });
}

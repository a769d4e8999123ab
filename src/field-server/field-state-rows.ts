import { deepFreeze, isRecord } from "../basics/records";
import { together } from "../basics/together";
import { isWhole } from "../basics/whole-numbers";
import type { Digest } from "../field-protocol/checks";
import { ensure } from "../field-protocol/field-error";
import { seal, type SealedRow } from "../field-protocol/sealed-row";
import type { FieldState } from "../field-protocol/state";
import type { FieldSql } from "./ports";
import { lockOf, requireInitialized, unsealed } from "./stored-rows";

const LISTS = ["trips", "assignments", "downloads", "claims", "reviews", "audit"] as const;

/**
 * The company's field work. Every transaction of a company reads it first: over PostgreSQL that locks
 * the row, so that they run one after another.
 */
export async function readFieldState(tx: FieldSql, companyId: string, digest: Digest): Promise<FieldState> {
  const [, row] = await together([
    requireInitialized(tx, "field_initialization"),
    tx.queryFirst<SealedRow & { revision: number }>(
      `SELECT revision,payload,sha256 FROM field_server WHERE company_id=?${lockOf(tx)}`,
      [companyId],
    ),
  ]);
  ensure(row, "unavailable");
  const state = await unsealed(row, digest);
  ensure(
    isRecord(state) &&
      state["companyId"] === companyId &&
      state["revision"] === row.revision &&
      isWhole(row.revision, 0) &&
      LISTS.every((list) => Array.isArray(state[list])) &&
      (state["schedules"] === undefined || Array.isArray(state["schedules"])),
    "unavailable",
  );
  return deepFreeze(state) as unknown as FieldState;
}

export async function insertFieldState(tx: FieldSql, state: FieldState, digest: Digest): Promise<void> {
  const { payload, sha256 } = await seal(state, digest);
  await tx.execute("INSERT INTO field_server(company_id,revision,payload,sha256) VALUES (?,?,?,?)", [
    state.companyId,
    state.revision,
    payload,
    sha256,
  ]);
}

/** Stores the next document in place of the current one, unless another came between. */
export async function saveFieldState(
  tx: FieldSql,
  current: FieldState,
  next: FieldState,
  digest: Digest,
): Promise<void> {
  const { companyId, revision } = current;
  ensure(next.companyId === companyId && next.revision === revision + 1, "conflict");
  const { payload, sha256 } = await seal(next, digest);
  const { changes } = await tx.execute(
    "UPDATE field_server SET revision=?,payload=?,sha256=? WHERE company_id=? AND revision=?",
    [next.revision, payload, sha256, companyId, revision],
  );
  ensure(changes === 1, "conflict");
}

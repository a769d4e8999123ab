import { deepFreeze, isRecord, type UnknownRecord } from "../../basics/records";
import { together } from "../../basics/together";
import { isWhole } from "../../basics/whole-numbers";
import type { Digest } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import { seal } from "../../field-protocol/sealed-row";
import type { FieldState } from "../../field-protocol/state";
import { byCodeUnits, canonicalCopy } from "../../money-book/canonical-json";
import type { FieldSql } from "../ports";
import { lockOf, requireInitialized, unsealed } from "./stored-rows";

const LISTS = ["trips", "assignments", "downloads", "claims", "reviews", "audit"] as const;

/**
 * Leaves the text out when the server knows it already: its digest is the given one, and the stored text still fits
 * it.
 */
const PAYLOAD_UNLESS_KNOWN =
  "CASE WHEN sha256=? AND sha256=encode(sha256(convert_to(payload,'UTF8')),'hex') THEN NULL ELSE payload END AS payload";

/**
 * The company's field work. Every transaction of a company reads it first: over PostgreSQL that locks
 * the row, so that they run one after another.
 */
export async function readFieldState(tx: FieldSql, companyId: string, digest: Digest): Promise<FieldState> {
  const known = tx.proven?.find(companyId);
  const [, row] = await together([
    requireInitialized(tx, "field_initialization"),
    tx.queryFirst<{ revision: number; payload: string | null; sha256: string }>(
      `SELECT revision,${known ? PAYLOAD_UNLESS_KNOWN : "payload"},sha256 FROM field_server WHERE company_id=?${lockOf(tx)}`,
      known ? [known.sha256, companyId] : [companyId],
    ),
  ]);
  ensure(row, "unavailable");
  const { payload, sha256 } = row;
  const state: unknown = payload === null ? known?.state : await unsealed({ payload, sha256 }, digest);
  ensure(
    isRecord(state) &&
      state["companyId"] === companyId &&
      state["revision"] === row.revision &&
      isWhole(row.revision, 0) &&
      LISTS.every((list) => Array.isArray(state[list])) &&
      (state["schedules"] === undefined || Array.isArray(state["schedules"])),
    "unavailable",
  );
  const proven = deepFreeze(state) as unknown as FieldState;
  if (payload !== null) tx.proven?.keep({ state: proven, sha256, length: payload.length });
  return proven;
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

/**
 * Replaces the current document, which must be as it was read or last saved. Returns the stored document, for the
 * next save to replace.
 */
export async function saveFieldState(
  tx: FieldSql,
  current: FieldState,
  next: FieldState,
  digest: Digest,
): Promise<FieldState> {
  const { companyId, revision } = current;
  ensure(next.companyId === companyId && next.revision === revision + 1, "conflict");
  const { payload, sha256 } = await seal(next, digest);
  const { changes } = await tx.execute(
    "UPDATE field_server SET revision=?,payload=?,sha256=? WHERE company_id=? AND revision=?",
    [next.revision, payload, sha256, companyId, revision],
  );
  ensure(changes === 1, "conflict");
  if (!tx.proven) return next;
  const state = asReadBack(next, current);
  tx.proven.keep({ state, sha256, length: payload.length });
  return state;
}

/** The document as it would be read back. Rows that it shares with the current one have been read back before. */
function asReadBack(next: FieldState, current: FieldState): FieldState {
  const [members, known] = [next, current] as unknown as UnknownRecord[];
  const read = Object.keys(members!)
    .sort(byCodeUnits)
    .map((name) => {
      const [member, earlier] = [members![name], known![name]];
      if (!Array.isArray(member) || !Array.isArray(earlier)) return [name, canonicalCopy(member)];
      return [name, member.map((row, place) => (row === earlier[place] ? row : canonicalCopy(row)))];
    });
  return deepFreeze(Object.fromEntries(read)) as FieldState;
}

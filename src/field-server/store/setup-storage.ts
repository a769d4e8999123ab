import { isRecord } from "../../basics/records";
import { together } from "../../basics/together";
import { json, type Digest } from "../../field-protocol/checks";
import {
  legacySetupRecords,
  parseSetupRecords,
  type SetupRecord,
} from "../../field-protocol/dispatch/setup-records";
import { ensure } from "../../field-protocol/field-error";
import { seal, type SealedRow } from "../../field-protocol/sealed-row";
import type { FieldSetupStorage, FieldSql, FieldStoreHooks, FieldTransactionRunner } from "../ports";
import { readFieldState, saveFieldState } from "./field-state-rows";
import { hasRowOf, unsealed } from "./stored-rows";

export async function readFieldSetup(
  tx: FieldSql,
  companyId: string,
  digest: Digest,
): Promise<readonly SetupRecord[]> {
  const [started, rows] = await together([
    tx.queryFirst("SELECT 1 FROM field_setup_initialization WHERE company_id=?", [companyId]),
    // One record more than a company may have, so that a list that is too long gets noticed.
    tx.queryAll<SealedRow & { id: string; version: number }>(
      "SELECT id,version,payload,sha256 FROM field_setup_records WHERE company_id=? ORDER BY id LIMIT 51",
      [companyId],
    ),
  ]);
  ensure(started, "unavailable");
  const records: unknown[] = [];
  for (const row of rows) {
    const record = await unsealed(row, digest);
    ensure(isRecord(record) && record["id"] === row.id && record["version"] === row.version, "unavailable");
    records.push(record);
  }
  return parseSetupRecords(records, companyId);
}

export function createFieldSetupStorage(
  transaction: FieldTransactionRunner,
  digest: Digest,
  mayStart?: FieldStoreHooks["company"],
): FieldSetupStorage {
  /** Starts the company's setup list with the customers, sites, trucks and materials of its earlier trips. */
  async function start(tx: FieldSql, companyId: string) {
    await mayStart?.(tx, companyId);
    for (const table of ["field_setup_records", "field_dispatch_completed"] as const) {
      ensure(!(await hasRowOf(tx, table, companyId)), "unavailable");
    }
    const { trips } = await readFieldState(tx, companyId, digest);
    for (const record of legacySetupRecords(companyId, trips)) await insertRecord(tx, record, digest);
    await tx.execute("INSERT INTO field_setup_initialization(company_id) VALUES (?)", [companyId]);
  }

  return {
    initialize: (companyIds) =>
      transaction(async (tx) => {
        const started = await tx.queryAll<{ company_id: string }>(
          "SELECT company_id FROM field_setup_initialization",
        );
        const startedIds = started.map((row) => row.company_id);
        ensure(
          startedIds.every((id) => companyIds.includes(id)),
          "unavailable",
        );
        for (const companyId of companyIds) {
          if (startedIds.includes(companyId)) await readFieldSetup(tx, companyId, digest);
          else await start(tx, companyId);
        }
      }),

    async transaction(companyId, body, check) {
      const result = await transaction(async (tx) => {
        await check();
        const [state, records] = await together([
          readFieldState(tx, companyId, digest),
          readFieldSetup(tx, companyId, digest),
        ]);
        await check();
        const { result: answer, next } = await body(tx, state, records);
        await check();
        if (next) {
          await saveRecords(tx, companyId, records, next.records, digest);
          await saveFieldState(tx, state, next.state, digest);
        }
        await check();
        return answer;
      });
      // What is committed stays: a caller who may no longer hear of it asks for its result later.
      await check();
      return result;
    },
  };
}

/** Stores what differs. Records are never removed, and legacy ones never change. */
async function saveRecords(
  tx: FieldSql,
  companyId: string,
  current: readonly SetupRecord[],
  wanted: readonly SetupRecord[],
  digest: Digest,
): Promise<void> {
  const next = parseSetupRecords(wanted, companyId);
  const nextIds = new Set(next.map(({ id }) => id));
  ensure(
    current.every(({ id }) => nextIds.has(id)),
    "conflict",
  );
  const currentById = new Map(current.map((record) => [record.id, record]));
  for (const record of next) {
    const earlier = currentById.get(record.id);
    if (!earlier) {
      ensure(record.version === 1 && !record.legacy, "conflict");
      await insertRecord(tx, record, digest);
    } else if (json(record) !== json(earlier)) {
      ensure(!earlier.legacy && !record.legacy && record.version === earlier.version + 1, "conflict");
      const { payload, sha256 } = await seal(record, digest);
      const { changes } = await tx.execute(
        "UPDATE field_setup_records SET version=?,payload=?,sha256=? WHERE company_id=? AND id=? AND version=?",
        [record.version, payload, sha256, companyId, record.id, earlier.version],
      );
      ensure(changes === 1, "conflict");
    }
  }
}

async function insertRecord(tx: FieldSql, record: SetupRecord, digest: Digest): Promise<void> {
  const { payload, sha256 } = await seal(record, digest);
  await tx.execute(
    "INSERT INTO field_setup_records(company_id,id,version,payload,sha256) VALUES (?,?,?,?,?)",
    [record.companyId, record.id, record.version, payload, sha256],
  );
}

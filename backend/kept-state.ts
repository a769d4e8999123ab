import { hasExactKeys } from "../src/basics/records";
import type { PostgresQuery } from "../src/field-server/postgres/postgres-sql";
import type { Company } from "./companies";
import type { PostgresDatabase } from "./postgres";

/** What the services work with: records of each kind, by their ids. */
export interface KeptState {
  records<Value>(kind: string): Map<string, Value>;
  /** Stores what has changed. */
  save(): Promise<void>;
}

interface StoredRecord {
  kind: string;
  id: string;
  /** Null when the record has been deleted. */
  record: string | null;
}

/** Without a database, everything is forgotten when the backend stops. */
export async function openState(database?: PostgresDatabase): Promise<KeptState> {
  const kinds = new Map<string, Map<string, unknown>>();
  const stored = new Map<string, Map<string, string>>();

  function records<Value>(kind: string) {
    if (!kinds.has(kind)) {
      kinds.set(kind, new Map());
      stored.set(kind, new Map());
    }
    return kinds.get(kind) as Map<string, Value>;
  }
  if (!database) return { records, async save() {} };

  /** What the database holds now: only what differs from it is written. */
  function noteStored({ kind, id, record }: StoredRecord) {
    if (record === null) stored.get(kind)!.delete(id);
    else stored.get(kind)!.set(id, record);
  }

  function changes(): StoredRecord[] {
    return Array.from(kinds).flatMap(([kind, values]) => {
      const known = stored.get(kind)!;
      const gone = Array.from(known.keys()).filter((id) => !values.has(id));
      const current = Array.from(values, ([id, value]) => ({
        kind,
        id,
        record: JSON.stringify(value, storable),
      }));
      return [
        ...gone.map((id) => ({ kind, id, record: null })),
        ...current.filter(({ id, record }) => known.get(id) !== record),
      ];
    });
  }

  const { rows } = await database.begin((query) => query("SELECT kind, id, record FROM backend.records", []));
  for (const row of rows as unknown as (StoredRecord & { record: string })[]) {
    records(row.kind).set(row.id, JSON.parse(row.record, revived));
    noteStored(row);
  }

  return {
    records,
    async save() {
      const changed = changes();
      if (changed.length === 0) return;
      await database.begin(async (query) => {
        for (const { kind, id, record } of changed) {
          await query("DELETE FROM backend.records WHERE kind = $1 AND id = $2", [kind, id]);
          if (record === null) continue;
          await query("INSERT INTO backend.records (kind, id, record) VALUES ($1, $2, $3)", [
            kind,
            id,
            record,
          ]);
          if (kind === "company") await saveMembers(query, records<Company>(kind).get(id)!);
        }
      });
      for (const row of changed) noteStored(row);
    },
  };
}

/** Stores the members in a table of their own, where the field server looks them up. */
async function saveMembers(query: PostgresQuery, { id, members }: Company) {
  await query("DELETE FROM company_private.members WHERE company_id = $1", [id]);
  for (const [userId, { role, status, name = null }] of members) {
    await query(
      "INSERT INTO company_private.members (company_id, user_id, role, status, name) VALUES ($1, $2, $3, $4, $5)",
      [id, userId, role, status, name],
    );
  }
}

/** JSON knows no maps and no sets: they are stored as lists under their own names. */
function storable(_name: string, value: unknown): unknown {
  if (value instanceof Map) return { Map: Array.from(value) };
  return value instanceof Set ? { Set: Array.from(value) } : value;
}

function revived(_name: string, value: unknown): unknown {
  if (hasExactKeys(value, ["Map"])) return new Map(value.Map as [unknown, unknown][]);
  return hasExactKeys(value, ["Set"]) ? new Set(value.Set as unknown[]) : value;
}

import { expect, onTestFinished, test } from "vitest";
import { seal } from "../src/field-protocol/sealed-row";
import { emptyFieldState, type FieldState } from "../src/field-protocol/state";
import { postgresFieldTransaction, type PostgresBegin } from "../src/field-server/postgres/postgres-sql";
import { insertFieldState, readFieldState, saveFieldState } from "../src/field-server/store/field-state-rows";
import { forSeeds, type Random } from "../test-support/random";
import { digest } from "../test-support/records/field";
import { copyTemplate } from "./databases";

interface StoredRow {
  revision: bigint;
  payload: string;
  sha256: string;
}

/** A database in which field work can be stored, with what happens to it behind the servers' backs. */
async function openFieldWork() {
  const database = await copyTemplate();
  onTestFinished(() => database.end());
  await database.run("INSERT INTO field_private.field_initialization VALUES (1)");
  return {
    begin: database.begin,
    async stored(companyId: string) {
      const { rows } = await database.begin((query) =>
        query("SELECT revision,payload,sha256 FROM field_private.field_server WHERE company_id=$1", [
          companyId,
        ]),
      );
      return rows[0] as unknown as StoredRow;
    },
    async put(companyId: string, { revision, payload, sha256 }: StoredRow) {
      const text =
        "UPDATE field_private.field_server SET revision=$1,payload=$2,sha256=$3 WHERE company_id=$4";
      await database.begin((query) => query(text, [Number(revision), payload, sha256, companyId]));
    },
  };
}

/** One process of the field server, which remembers what it has read. */
function startServer(begin: PostgresBegin) {
  const transaction = postgresFieldTransaction(begin);
  return {
    read: (companyId: string) => transaction((tx) => readFieldState(tx, companyId, digest)),
    add: (companyId: string) => transaction((tx) => insertFieldState(tx, emptyFieldState(companyId), digest)),
    save: (companyId: string, change: (state: FieldState) => FieldState, isLost = false) =>
      transaction(async (tx) => {
        const state = await readFieldState(tx, companyId, digest);
        const saved = await saveFieldState(tx, state, change(state), digest);
        // A body may save more than once.
        await saveFieldState(tx, saved, change(saved), digest);
        if (isLost) throw new Error("lost");
      }),
  };
}

test("whatever servers remember of a company, they read what the database holds, or refuse it", async () => {
  const { begin, stored, put } = await openFieldWork();
  await forSeeds(15, async (random, seed) => {
    const companyIds = [`north-${seed}`, `south-${seed}`];
    const servers = [startServer(begin), startServer(begin)];
    for (const companyId of companyIds) await servers[0]!.add(companyId);
    const earlier = new Map(companyIds.map((companyId) => [companyId, [] as StoredRow[]]));

    for (let step = 0; step < 12; step += 1) {
      const companyId = random.pick(companyIds);
      const server = random.pick(servers);
      const now = await stored(companyId);
      const backups = earlier.get(companyId)!;
      backups.push(now);
      const happening = random();
      if (happening < 0.2) {
        await put(companyId, random.pick(backups));
      } else if (happening < 0.4) {
        await put(
          companyId,
          await damaged(random, now, () => stored(companyIds.find((id) => id !== companyId)!)),
        );
        for (const { read } of servers) await expect(read(companyId)).rejects.toThrow("unavailable");
        await put(companyId, now);
      } else {
        const isLost = random.chance(0.2);
        const saving = server.save(companyId, (state) => changed(random, state), isLost);
        await (isLost ? expect(saving).rejects.toThrow("lost") : saving);
      }
      for (const id of companyIds) {
        const { payload } = await stored(id);
        for (const { read } of servers) expect(JSON.stringify(await read(id))).toBe(payload);
      }
    }
  });
});

/** Stored field work that was damaged, or put in the place of other work. */
async function damaged(
  random: Random,
  row: StoredRow,
  another: () => Promise<StoredRow>,
): Promise<StoredRow> {
  return random.pick([
    async () => ({ ...row, payload: row.payload.replace('"trips":[', '"trips":[ ') }),
    async () => ({ ...row, revision: row.revision + 1n }),
    async () => ({ ...row, sha256: (await seal("", digest)).sha256 }),
    another,
  ])();
}

/** The next document, with rows that were added, changed, moved or left as they are. */
function changed(random: Random, state: FieldState): FieldState {
  const revision = state.revision + 1;
  const at = `₱ ${revision}`;
  const entry = { sourceId: random.pick(["a", "b"]), kind: "field-intake", at, actorId: "driver" } as const;
  return random.pick<() => FieldState>([
    () => ({ ...state, revision, audit: [...state.audit, entry] }),
    () => ({ ...state, revision, audit: [entry, ...state.audit] }),
    () => ({
      ...state,
      revision,
      audit: state.audit.map((row) => (random.chance(0.5) ? { ...row, at } : row)),
    }),
    () => ({ ...state, revision, schedules: [{ workDate: null, tripId: at, version: revision }] }),
    () => ({ ...state, revision }),
  ])();
}

test("servers that save at the same time wait for each other, and each goes on from what the last one left", async () => {
  const { begin, stored } = await openFieldWork();
  const servers = [startServer(begin), startServer(begin)];
  await servers[0]!.add("north");
  const entry = { sourceId: "a", kind: "field-intake", at: "", actorId: "driver" } as const;
  const saves = Array.from({ length: 30 }, (_, n) =>
    servers[n % 2]!.save("north", (state) => ({
      ...state,
      revision: state.revision + 1,
      audit: [...state.audit, entry],
    })),
  );
  await Promise.all(saves);
  const { payload } = await stored("north");
  for (const { read } of servers) {
    const state = await read("north");
    expect(JSON.stringify(state)).toBe(payload);
    expect(state).toMatchObject({ revision: 60, audit: { length: 60 } });
  }
});

test("a server is sent a company's field work once, and not again for what it saved itself", async () => {
  const { begin } = await openFieldWork();
  const sent: unknown[] = [];
  const { add, read, save } = startServer((body) =>
    begin((query) =>
      body(async (...statement) => {
        const result = await query(...statement);
        for (const row of result.rows) if ("payload" in row) sent.push(row["payload"]);
        return result;
      }),
    ),
  );
  await add("north");
  const first = await read("north");
  expect(await read("north")).toBe(first);
  await save("north", (state) => ({ ...state, revision: state.revision + 1 }));
  expect(await read("north")).toEqual({ ...first, revision: 2 });
  expect(sent).toEqual([expect.any(String), null, null, null]);
});

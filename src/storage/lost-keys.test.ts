import { expect, test } from "vitest";
import { deferred } from "../../test-support/deferred";
import {
  asPackage,
  copyOfTexts,
  createKeptTexts,
  createSecureStoreModule,
  type KeptTexts,
} from "../../test-support/phone/sealed-texts";
import { createMemorySqlFiles, type MemorySqlFiles } from "../../test-support/phone/sql-engine";
import { createSecureStore } from "../platform/create-secure-store";
import type { SqlConnection } from "../platform/ports";
import { createEncryptedDatabase } from "./encrypted-database";

const KEY = "field.key";
const FIRST_COPY = `${KEY}.first-copy-${KEY}`;
const SECOND_COPY = `${KEY}.second-copy-${KEY}`;

interface Phone {
  files: MemorySqlFiles;
  kept: KeptTexts;
}

const TROUBLES = ["key store fails once", "key store fails", "app is killed", "disk is full"] as const;
interface Trouble {
  kind: (typeof TROUBLES)[number];
  /** The trouble begins at this question of the phone's to its key store, or at this call of the app's to the phone. */
  moment: number;
}

/**
 * One run of the app: a driver signs in, another database gets its key, and a report is saved. Tells what was saved,
 * and what the phone holds then.
 */
async function run({ files, kept }: Phone, report: string, trouble?: Trouble) {
  let moments = 0;
  /** What the phone was doing when the trouble began; empty when the run was over before that. */
  let begunWith = "";
  const killed = deferred();
  function befalls(kind: Trouble["kind"], what: string) {
    if (trouble?.kind !== kind) return false;
    moments += 1;
    if (moments === trouble.moment) begunWith = what;
    return moments === trouble.moment || (begunWith !== "" && kind !== "key store fails once");
  }

  const keyStore = {
    isDiskFull: false,
    answers: (question: string) =>
      !befalls("key store fails once", question) && !befalls("key store fails", question),
  };
  const troubled = <Service extends object>(service: Service): Service =>
    new Proxy(service, {
      get(target, name) {
        const operation: unknown = Reflect.get(target, name);
        if (typeof operation !== "function" || name === "exclusively") return operation;
        return async (...parameters: unknown[]) => {
          if (befalls("app is killed", String(name))) {
            killed.resolve();
            return new Promise(() => {});
          }
          keyStore.isDiskFull = befalls("disk is full", String(name));
          if (keyStore.isDiskFull && String(name).startsWith("exec")) throw new Error("disk is full");
          const result: unknown = await operation.apply(target, parameters);
          return name === "open" ? troubled(result as SqlConnection) : result;
        };
      },
    });

  const secureStore = createSecureStore(
    troubled(asPackage(createSecureStoreModule(kept, keyStore))),
    { enrolledLevel: async () => "credential" },
    async () => {},
  );
  const database = createEncryptedDatabase(
    {
      name: "field.db",
      key: KEY,
      label: "Field workspace",
      async initialize(connection, isNew) {
        if (isNew) await connection.exec("CREATE TABLE reports (id TEXT)");
      },
    },
    {
      files: troubled(files),
      secureStore,
      crypto: { randomBytes: (count) => globalThis.crypto.getRandomValues(new Uint8Array(count)) },
    },
  );

  let saved: string[] = [];
  async function work() {
    await secureStore.set("session", "token").catch(() => {});
    await secureStore.set("another.key", report, "irreplaceable").catch(() => {});
    saved = await database.transaction(async (connection) => {
      await connection.execute("INSERT INTO reports VALUES (?)", [report]);
      return (await connection.queryAll<{ id: string }>("SELECT id FROM reports")).map(({ id }) => id);
    });
  }
  await Promise.race([killed.promise, work().catch(() => {})]);
  return { saved, begunWith, phone: { files: await files.afterKill(), kept: copyOfTexts(kept) } };
}

const newPhone = (): Phone => ({ files: createMemorySqlFiles(), kept: createKeptTexts() });

/** Earlier releases kept the key once, under the package's own service. */
async function keepAsEarlier({ kept }: Phone) {
  const texts = asPackage(createSecureStoreModule(kept));
  const key = await texts.getItemAsync(KEY, { keychainService: `${KEY}.first-copy` });
  await texts.setItemAsync(KEY, key!);
  for (const place of [FIRST_COPY, SECOND_COPY]) kept.texts.delete(place);
}

test.each([
  ["a new phone", undefined],
  ["a phone with both copies of the key", () => {}],
  ["a phone of an earlier release", keepAsEarlier],
  ["a phone that has lost the first copy", ({ kept }: Phone) => void kept.texts.delete(FIRST_COPY)],
])(
  "whatever befalls %s at any moment, its database opens afterwards with all that was in it",
  async (_case, change) => {
    for (const kind of TROUBLES) {
      for (let moment = 1, hasBegun = true; hasBegun; moment += 1) {
        let phone = newPhone();
        const reports: string[] = [];
        if (change) {
          phone = (await run(phone, "first")).phone;
          reports.push("first");
          await change(phone);
        }
        const copies = Array.from(phone.kept.texts.keys()).filter((place) => place.endsWith(`-${KEY}`));
        const { saved, begunWith, phone: left } = await run(phone, "second", { kind, moment });
        hasBegun = begunWith !== "";
        // Nothing helps a phone with a single copy of the key, whose key store fails from the reading of that copy on.
        if (copies.length === 1 && /read .*field\.key/.test(begunWith)) continue;

        const found = (await run(left, "third")).saved;
        // An app that was killed may have saved the report without saying so.
        if (saved.length > 0 || (kind === "app is killed" && found.includes("second")))
          reports.push("second");
        expect([kind, begunWith, found]).toEqual([kind, begunWith, [...reports, "third"]]);
      }
    }
  },
);

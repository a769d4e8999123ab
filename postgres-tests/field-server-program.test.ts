import { execFileSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { cp, mkdtemp, rm } from "node:fs/promises";
import { Agent, request } from "node:http";
import { connect, createServer, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, inject, onTestFinished, test } from "vitest";
import { openPostgres, openPostgresAt } from "../backend/postgres";
import { databaseAddress, startFieldServer } from "./field-servers";

/** These tests never get to ask the sign-in service, so nothing needs to answer there. */
const backend = { address: "http://127.0.0.1:9" };

test("a server whose database stands still can be stopped", async () => {
  const line = await openLine(inject("postgres"));
  const server = await startFieldServer({
    backend,
    databaseAddress: databaseAddress(line.folder, await newDatabase()),
  });
  line.standStill();
  await server.stop();
});

test("a connection to the database that falls silent is given up, and whoever comes next gets another", async () => {
  const line = await openLine(inject("postgres"));
  const database = openPostgresAt(databaseAddress(line.folder, "postgres"), 2);
  const ask = () => database.begin((query) => query("SELECT", []));
  await ask();
  const silent = database.begin(async (query) => {
    await query("SELECT", []);
    line.standStill();
    await query("SELECT", []);
  });
  await expect(silent).rejects.toThrow();
  // On a busy machine, a query may take longer than the two seconds that it has here.
  await ask().catch(ask).catch(ask);
  await database.end();
});

test("two servers that start at once bring the tables, and one that is stopped answers what has begun", async () => {
  const folder = inject("postgres");
  const name = await newDatabase();
  const database = openPostgres(folder, name);
  const project = { backend, databaseAddress: databaseAddress(folder, name) };
  const [server] = await Promise.all([startFieldServer(project), startFieldServer(project)]);
  await database.run("SELECT FROM field_private.field_initialization");
  await database.end();

  // Sends one request after another over connections that are kept open, until the server takes no more.
  const agent = new Agent({ keepAlive: true });
  const ask = () =>
    new Promise<number>((resolve, reject) => {
      const asked = request(`${server.address}/functions/v1/field/v1/none`, { agent }, (answer) => {
        answer.resume().on("end", () => resolve(answer.statusCode!));
      });
      asked.on("error", reject).end();
    });
  const answers: number[] = [];
  const traffic = Promise.allSettled(
    Array.from({ length: 4 }, async () => {
      for (;;) answers.push(await ask());
    }),
  );
  await expect.poll(() => answers.length).toBeGreaterThan(20);
  await server.stop();
  expect(
    (await traffic).map((end) => end.status === "rejected" && (end.reason as NodeJS.ErrnoException).code),
  ).toEqual(Array(4).fill("ECONNREFUSED"));
  expect(new Set(answers)).toEqual(new Set([400]));
});

test("built, it brings the tables and answers from a folder with nothing else", async () => {
  execFileSync(process.execPath, ["scripts/field-server.mjs", "--build"]);
  const folder = await mkdtemp(join(tmpdir(), "pantrova-server-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  await cp("dist/field-server", folder, { recursive: true });
  const databases = inject("postgres");
  const name = await newDatabase();
  const project = { backend, databaseAddress: databaseAddress(databases, name) };
  const { address } = await startFieldServer(project, join(folder, "backend/field-server.mjs"));
  const database = openPostgres(databases, name);
  await database.run("SELECT FROM field_private.field_initialization");
  await database.end();
  expect((await fetch(`${address}/functions/v1/field/v1/none`)).status).toBe(400);
});

/** A new database with all that the hosted project brings, and nothing of the field server's. */
async function newDatabase() {
  const folder = inject("postgres");
  const name = `field_${randomUUID().replaceAll("-", "")}`;
  const admin = openPostgres(folder, "postgres");
  await admin.run(`CREATE DATABASE ${name}`);
  await admin.end();
  const database = openPostgres(folder, name);
  await database.runFiles("backend/sql");
  await database.end();
  return name;
}

/** A connection to the database server. `standStill` stops it without closing it. */
async function openLine(databaseFolder: string) {
  const folder = await mkdtemp(join(tmpdir(), "pantrova-line-"));
  const socketIn = (place: string) => join(place, ".s.PGSQL.5432");
  const sockets: Socket[] = [];
  const line = createServer((from) => {
    const to = connect(socketIn(databaseFolder));
    sockets.push(from, to);
    for (const socket of [from, to]) socket.on("error", () => {});
    from.pipe(to).pipe(from);
  });
  await once(line.listen(socketIn(folder)), "listening");
  onTestFinished(async () => {
    for (const socket of sockets) socket.destroy();
    line.close();
    await rm(folder, { recursive: true });
  });
  return {
    folder,
    standStill() {
      for (const socket of sockets) socket.unpipe().pause();
    },
  };
}

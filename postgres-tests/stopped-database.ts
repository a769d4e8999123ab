import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { openHostedDatabase, openPostgres, type PostgresDatabase } from "../backend/postgres";
import { startPostgres } from "../backend/postgres-server";

const NAME = "field";

/** A hosted company's database on a PostgreSQL of its own, which can lose its connections, and stop. */
export async function openStoppableDatabase() {
  const data = await mkdtemp(join(tmpdir(), "pantrova-stopped-"));
  let server = await startPostgres(data);
  const setup = openPostgres(server.folder, "postgres");
  await setup.run(`CREATE DATABASE ${NAME}`);
  await setup.end();
  let current = await openHostedDatabase(server.folder, NAME);
  let admin = openPostgres(server.folder, "postgres");

  /** Always leads to the server that runs now, also after a restart. */
  const database: PostgresDatabase = {
    begin: (body) => current.begin(body),
    runFiles: (folder) => current.runFiles(folder),
    run: (statements) => current.run(statements),
    end: () => current.end(),
  };

  async function reconnect() {
    const before = current;
    current = openPostgres(server.folder, NAME);
    await before.end();
  }

  return {
    database,
    /** Opens new connections, in place of those that have ended unnoticed. */
    reconnect,
    /** Ends about this part of all connections, whatever they are in the middle of. */
    breakConnections: (part: number) =>
      admin.run(
        `SELECT pg_terminate_backend(pid) FROM pg_stat_activity WHERE datname = '${NAME}' AND random() < ${part}`,
      ),
    async restart() {
      await admin.end();
      await server.stop();
      server = await startPostgres(data);
      admin = openPostgres(server.folder, "postgres");
      await reconnect();
    },
    async remove() {
      await Promise.all([current.end(), admin.end()]);
      await server.stop();
      await rm(server.data, { recursive: true });
    },
  };
}

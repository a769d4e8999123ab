import { randomUUID } from "node:crypto";
import { inject } from "vitest";
import { openPostgres, type PostgresDatabase } from "../backend/postgres";

/** A database of its own, with the tables of hosted companies. */
export async function copyTemplate(): Promise<PostgresDatabase> {
  const folder = inject("postgres");
  const name = `copy_${randomUUID().replaceAll("-", "")}`;
  const server = openPostgres(folder, "postgres");
  await server.run(`CREATE DATABASE ${name} TEMPLATE field_template`);
  await server.end();
  return openPostgres(folder, name);
}

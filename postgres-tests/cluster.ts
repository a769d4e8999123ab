import type { TestProject } from "vitest/node";
import { openHostedDatabase, openPostgres } from "../backend/postgres";
import { startPostgres } from "../backend/postgres-server";

declare module "vitest" {
  export interface ProvidedContext {
    /** The folder of the socket that the run's PostgreSQL listens at. */
    postgres: string;
  }
}

/** One PostgreSQL for the whole run. Tests work in copies of its template, which has a hosted company's tables. */
export default async function setup(project: TestProject) {
  const { folder, stop } = await startPostgres();
  const server = openPostgres(folder, "postgres");
  await server.run("CREATE DATABASE field_template");
  await server.end();
  const template = await openHostedDatabase(folder, "field_template");
  await template.end();
  project.provide("postgres", folder);
  return stop;
}

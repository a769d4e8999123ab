import type { SqlConnection } from "../../platform/ports";
import type { EncryptedDatabaseConfiguration } from "../../storage/encrypted-database";
import { bringToVersion } from "../../storage/schema-version";
import { localBooksSchema, type BookTables } from "../local-operations/local-books";

export const COMPANY_WORKSPACE_TABLES: BookTables = Object.freeze({
  initialization: "company_workspace_initialization",
  books: "company_workspace_books",
});

export const COMPANY_WORKSPACE_SCHEMA = localBooksSchema(COMPANY_WORKSPACE_TABLES);

export async function initializeCompanyWorkspaceSchema(connection: SqlConnection, isNew: boolean) {
  await bringToVersion(connection, 1, (found) => {
    if (found === 0 && isNew) return COMPANY_WORKSPACE_SCHEMA;
    throw new Error("Unsupported or incomplete company workspace storage. Preserve this installation.");
  });
}

/** Phones hold it under these names: another name would lose them what is in it. */
export const COMPANY_WORKSPACE_DATABASE: EncryptedDatabaseConfiguration = Object.freeze({
  name: "pantrova-company-workspace.db",
  key: "ymbdzfqh.pfexsbx-ktaygyxlw.tbf.n6",
  label: "Company workspace",
  initialize: initializeCompanyWorkspaceSchema,
});

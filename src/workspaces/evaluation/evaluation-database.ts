/*
 * Describes the evaluation's encrypted database and gives it the tables for its books, at schema
 * version 1. The schema is handed out for a new database at version 0 only; in other cases the
 * step throws, so that what the phone holds is not written over.
 */
import type { SqlConnection } from "../../platform/ports";
import type { EncryptedDatabaseConfiguration } from "../../storage/encrypted-database";
import { bringToVersion } from "../../storage/schema-version";
import { localBooksSchema, type BookTables } from "../local-operations/local-books";

export const EVALUATION_TABLES: BookTables = Object.freeze({
  initialization: "evaluation_initialization",
  books: "evaluation_books",
});

export const EVALUATION_SCHEMA = localBooksSchema(EVALUATION_TABLES);

export async function initializeEvaluationSchema(connection: SqlConnection, isNew: boolean) {
  // A database at version 2 gets the first refusal. One at version 0 that is not new gets the
  // second, because something is in it that no finished setup accounts for.
  await bringToVersion(connection, 1, (found) => {
    if (found !== 0) throw new Error("Unsupported evaluation database. Preserve this installation.");
    if (!isNew) throw new Error("Evaluation initialization is incomplete. Preserve this installation.");
    return EVALUATION_SCHEMA;
  });
}

/** Phones hold it under these names: another name would lose them what is in it. */
export const EVALUATION_DATABASE: EncryptedDatabaseConfiguration = Object.freeze({
  name: "pantrova-action-evaluation.db",
  key: "pantrova.action-evaluation.key.v1",
  label: "Evaluation",
  initialize: initializeEvaluationSchema,
});

import { ensure } from "../../field-protocol/field-error";
import type { EncryptedDatabaseConfiguration } from "../../storage/encrypted-database";
import { bringToVersion } from "../../storage/schema-version";

/** The tables of a field database, as they are now and as they came to be so. */
export interface FieldSchema {
  version: number;
  /** What a database of this earlier version lacks; undefined where nothing leads on from it. */
  since(version: number): string | undefined;
}

/**
 * Brings a field database to its newest version, or leaves it as it was. One of a later app stays as it is,
 * and so does one that holds something, but no version.
 */
export function initializeSchema({
  version,
  since,
}: FieldSchema): EncryptedDatabaseConfiguration["initialize"] {
  return (database, isNew) =>
    bringToVersion(database, version, (found) => {
      const missing = found < version && (found > 0 || (found === 0 && isNew)) ? since(found) : undefined;
      ensure(missing !== undefined, "unavailable");
      return missing;
    });
}

import { ensure } from "../../field-protocol/field-error";
import type { EncryptedDatabaseConfiguration } from "../../storage/encrypted-database";
import { bringToVersion } from "../../storage/schema-version";

/** The tables of a field database, and the way there from earlier versions. */
export interface FieldSchema {
  version: number;
  /** The SQL that this earlier version lacks; undefined when it can't be brought to the newest. */
  since(version: number): string | undefined;
}

/**
 * Brings a field database to its newest version. Fails, and changes nothing, when a later app has written the
 * database, or when it has tables but no version.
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

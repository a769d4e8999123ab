/*
 * Reads a driver directory as unknown data and returns a frozen list of the active drivers of one
 * company. A single bad entry rejects the whole list, so callers get either a fully checked answer
 * or an error.
 */
import { isUuid } from "../../../basics/identifiers";
import { deepFreeze, isRecord } from "../../../basics/records";
import { tripScopeKey, type TripScope } from "../../../trips/journal";

export interface DriverEntry {
  readonly id: string;
  readonly label: string;
  readonly companyId: string;
  readonly active: boolean;
  readonly role: string;
}

/** Whom trips can be given to. */
export interface DriverDirectory {
  readonly scope: TripScope;
  list(): Promise<readonly DriverEntry[]>;
}

const MOST_ENTRIES = 50;
const LONGEST_LABEL = 160;

/** The drivers who can take a trip of this scope now, in the directory's order. */
export async function activeDrivers(
  directory: DriverDirectory,
  scope: TripScope,
): Promise<readonly DriverEntry[]> {
  requireScope(directory, scope);
  const entries: unknown = await directory.list();
  // Checked again because the directory's scope may have changed during the wait.
  requireScope(directory, scope);
  if (!Array.isArray(entries) || entries.length > MOST_ENTRIES) throw new Error("Invalid driver directory");
  const seen = new Set<string>();
  // Array.from also visits holes in a sparse array, which map would skip; a hole arrives as
  // undefined and is rejected.
  const drivers = Array.from(entries, (entry: unknown): DriverEntry => {
    if (!isDriverEntry(entry, scope) || seen.has(entry.id)) throw new Error("Invalid driver record");
    seen.add(entry.id);
    const { id, label, companyId, active, role } = entry;
    // Copies just the five known fields, so extra ones don't travel on.
    return { id, label, companyId, active, role };
  });
  // Filtering comes last, so inactive people and other roles must pass the checks too.
  return deepFreeze(drivers.filter(({ active, role }) => active && role === "driver"));
}

function requireScope(directory: DriverDirectory, scope: TripScope) {
  if (tripScopeKey(directory.scope) !== tripScopeKey(scope)) throw new Error("Directory scope changed");
}

function isDriverEntry(entry: unknown, { companyId }: TripScope): entry is DriverEntry {
  if (!isRecord(entry) || entry["companyId"] !== companyId || !isUuid(entry["id"])) return false;
  const { label, active } = entry;
  const isLabel = typeof label === "string" && label.trim() !== "" && label.length <= LONGEST_LABEL;
  return isLabel && typeof active === "boolean";
}

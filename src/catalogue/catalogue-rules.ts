import { requireTeam } from "../app-api/team-error";
import type { CatalogueRecord, CatalogueWrite } from "./catalogue-records";

/** A catalogue with this many records takes no new one. Archived ones count as well. */
export interface CatalogueLimits {
  mostRecords: number;
}

/**
 * Makes the record that a save asks for, or refuses. Trips refer to these records, so only the label, the
 * status and a truck's ownership may change.
 */
export function applyCatalogueSave(
  write: CatalogueWrite,
  records: readonly CatalogueRecord[],
  newId: () => string,
  { mostRecords }: CatalogueLimits,
): CatalogueRecord {
  const { record: recordId, expected_version: expectedVersion, definition } = write;
  const find = (id: string | null) => records.find((record) => record.id === id);

  if (recordId === null) requireTeam(records.length < mostRecords);
  else {
    const record = find(recordId);
    requireTeam(record?.version === expectedVersion, "conflict");
    for (const key of ["kind", "unit", "parentId"] as const)
      requireTeam(record[key] === definition[key], "conflict");
  }

  const isArchived = definition.status === "archived";
  if (definition.kind === "site") {
    const customer = find(definition.parentId);
    requireTeam(customer?.kind === "customer");
    // When its customer is archived, a site can only be archived, too.
    requireTeam(customer.status === "active" || (recordId !== null && isArchived));
  }
  if (definition.kind === "customer" && isArchived && recordId !== null) {
    const hasActiveSites = records.some(
      ({ parentId, status }) => parentId === recordId && status === "active",
    );
    requireTeam(!hasActiveSites, "conflict");
  }
  return { id: recordId ?? newId(), ...definition, version: expectedVersion + 1 };
}

import { deepFreeze } from "../../basics/records";
import { canonicalCopy } from "../../money-book/canonical-json";
import { type MaterialUnit, isMaterialUnit } from "../../money-book/model/materials";
import { id } from "../../trips/checks";
import type { Trip } from "../../trips/trip";
import { exact, json } from "../checks";
import { ensure } from "../field-error";
import { dispatchText, version } from "./checks";

export type SetupKind = "customer" | "site" | "truck" | "material";

/** A customer, site, truck or material that trips are planned with. */
export interface SetupDefinition {
  kind: SetupKind;
  label: string;
  status: "active" | "archived";
  /** A site's customer. */
  parentId: string | null;
  /** Whether a truck is the company's own; null if that isn't known, as on a legacy record. */
  ownership: "owned" | "hired" | null;
  /** The unit in which a material is counted. */
  unit: MaterialUnit | null;
}

export interface SetupRecord extends SetupDefinition {
  id: string;
  companyId: string;
  version: number;
  /** Derived from trips that are older than the setup list. It is never edited. */
  legacy: boolean;
}

const KINDS: readonly unknown[] = ["customer", "site", "truck", "material"] satisfies SetupKind[];
const MOST_RECORDS = 50;
const IS_FULL = `Your company has ${MOST_RECORDS} customers, sites, trucks and materials together, archived ones included, and can’t have more.`;

export function parseSetupDefinition(value: unknown, legacy = false): SetupDefinition {
  exact(value, "kind label status parentId ownership unit");
  const { kind, label, status, parentId, ownership, unit } = value;
  dispatchText(label);
  ensure(KINDS.includes(kind) && (status === "active" || status === "archived"));
  if (kind === "site") id(parentId);
  else ensure(parentId === null);
  const isOwnership = ownership === "owned" || ownership === "hired" || (legacy && ownership === null);
  ensure(kind === "truck" ? isOwnership : ownership === null);
  ensure(kind === "material" ? isMaterialUnit(unit) : unit === null);
  return deepFreeze(canonicalCopy(value)) as unknown as SetupDefinition;
}

export function parseSetupRecords(records: unknown, companyId: string): readonly SetupRecord[] {
  ensure(Array.isArray(records) && records.length <= MOST_RECORDS);
  const seen = new Set<string>();
  for (const record of records as unknown[]) {
    exact(record, "id companyId version legacy kind label status parentId ownership unit");
    const { id: recordId, companyId: company, version: recordVersion, legacy, ...definition } = record;
    id(recordId);
    version(recordVersion);
    ensure(company === companyId && typeof legacy === "boolean" && !seen.has(recordId));
    seen.add(recordId);
    parseSetupDefinition(definition, legacy);
  }
  return deepFreeze(canonicalCopy(records as readonly SetupRecord[]));
}

/** The setup list of a company whose trips are older than its list. Fails when the trips contradict each other. */
export function legacySetupRecords(companyId: string, trips: readonly Trip[]): readonly SetupRecord[] {
  const recordsById = new Map<string, SetupRecord>();
  function derive(details: Pick<SetupRecord, "id" | "kind" | "label"> & Partial<SetupRecord>) {
    const record: SetupRecord = {
      companyId,
      version: 1,
      legacy: true,
      status: "active",
      parentId: null,
      ownership: null,
      unit: null,
      ...details,
    };
    const earlier = recordsById.get(record.id);
    ensure(!earlier || json(earlier) === json(record), "unavailable");
    recordsById.set(record.id, record);
  }

  for (const trip of trips) {
    const { customer, site, truck, lines } = trip;
    ensure(
      [trip, customer, site, truck].every((part) => part.companyId === companyId),
      "unavailable",
    );
    const statusOf = ({ active }: { active: boolean }) => (active ? "active" : "archived");
    derive({ kind: "customer", id: customer.id, label: customer.label, status: statusOf(customer) });
    derive({
      kind: "site",
      id: site.id,
      label: site.label,
      status: statusOf(site),
      parentId: site.customerId,
    });
    derive({ kind: "truck", id: truck.id, label: truck.label, status: statusOf(truck) });
    for (const { materialId, label, unit } of lines)
      derive({ kind: "material", id: materialId, label, unit });
  }
  return parseSetupRecords([...recordsById.values()], companyId);
}

/** The whole list after one record was created (at version 0) or changed. */
export function saveSetup(
  records: readonly SetupRecord[],
  companyId: string,
  recordId: string,
  expectedVersion: number,
  wanted: unknown,
): readonly SetupRecord[] {
  const definition = parseSetupDefinition(wanted);
  const current = records.find((record) => record.id === recordId);
  if (expectedVersion === 0) {
    ensure(!current, "conflict");
    ensure(records.length < MOST_RECORDS, "conflict", IS_FULL);
  } else {
    ensure(
      current &&
        !current.legacy &&
        current.version === expectedVersion &&
        current.kind === definition.kind &&
        current.parentId === definition.parentId &&
        current.unit === definition.unit,
      "conflict",
    );
  }
  if (definition.kind === "site") requireCustomerOf(definition, records, current !== undefined);
  if (definition.kind === "customer" && definition.status === "archived") {
    const isOpenSite = (record: SetupRecord) =>
      record.kind === "site" && record.parentId === recordId && record.status === "active";
    ensure(!records.some(isOpenSite), "conflict");
  }

  const saved = { ...definition, id: recordId, companyId, version: expectedVersion + 1, legacy: false };
  return parseSetupRecords(
    current ? records.map((record) => (record === current ? saved : record)) : [...records, saved],
    companyId,
  );
}

/** A site that is archived may belong to an archived customer. Any other needs an active one. */
function requireCustomerOf(
  site: SetupDefinition,
  records: readonly SetupRecord[],
  isExisting: boolean,
): void {
  const customer = records.find(
    (record) => record.kind === "customer" && record.id === site.parentId && !record.legacy,
  );
  const isGivenUp = isExisting && site.status === "archived";
  ensure(customer && (customer.status === "active" || isGivenUp), "conflict");
}

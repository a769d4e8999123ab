import {
  HIGHEST_VERSION,
  parseOneOf,
  parseRecord,
  parseUuid,
  parseVersion,
  requireKnownKeys,
} from "../app-api/api-checks";
import { parsePage, parsePageQuery, parseParameters, type Page, type PageQuery } from "../app-api/api-pages";
import { requireTeam } from "../app-api/team-error";
import { deepFreeze, type UnknownRecord } from "../basics/records";
import { isWhole } from "../basics/whole-numbers";

export type CatalogueKind = "customer" | "site" | "truck" | "material";

/** A customer, site, truck or material, as trips refer to it. Keys that a kind has no use for are null. */
export interface CatalogueDefinition {
  readonly kind: CatalogueKind;
  readonly label: string;
  readonly status: "active" | "archived";
  /** The unit in which a material is counted. */
  readonly unit: "load" | "m3" | "tonne" | "piece" | null;
  /** The customer of a site. */
  readonly parentId: string | null;
  /** Whether a truck is the company's own. */
  readonly ownership: "owned" | "hired" | null;
}

export interface CatalogueRecord extends CatalogueDefinition {
  readonly id: string;
  readonly version: number;
}

export interface CatalogueSaveRequest {
  readonly requestId: string;
  /** Null makes a new record. */
  readonly recordId: string | null;
  /** The version of the record that the user saw; 0 for a new one. */
  readonly expectedVersion: number;
  /** Keys that the kind has no use for may be left out. */
  readonly definition: Pick<CatalogueDefinition, "kind" | "label" | "status"> & Partial<CatalogueDefinition>;
}

/** A save request in its normal form. Two requests ask for the same save exactly when all of this is equal. */
export interface CatalogueWrite {
  readonly company: string;
  readonly request: string;
  readonly record: string | null;
  readonly expected_version: number;
  readonly definition: CatalogueDefinition;
}

export interface CatalogueSaved {
  readonly recordId: string;
  readonly version: number;
}

/** What the server keeps of a save: who asked for what, and what came of it. */
export interface CatalogueStoredResult {
  readonly userId: string;
  readonly companyId: string;
  readonly input: CatalogueSaveRequest;
  readonly result: CatalogueSaved;
}

export interface CatalogueListQuery {
  readonly kind: CatalogueKind;
  /** 50 when it is left out, which is also the most. */
  readonly pageSize?: number;
  readonly afterId?: string | undefined;
}

export interface CatalogueQuery extends PageQuery {
  readonly kind: CatalogueKind;
}

export type CataloguePage = Page<CatalogueRecord>;

const KINDS: readonly CatalogueKind[] = ["customer", "site", "truck", "material"];
const DEFINITION_KEYS = ["kind", "label", "status", "unit", "parentId", "ownership"] as const;
export const LONGEST_LABEL = 160;

export function parseCatalogueDefinition(value: unknown): CatalogueDefinition {
  const given = parseRecord(value);
  requireKnownKeys(given, DEFINITION_KEYS);
  const kind = parseOneOf(given["kind"], KINDS);
  return {
    kind,
    label: parseLabel(given["label"]),
    status: parseOneOf(given["status"], ["active", "archived"]),
    unit: onlyOf(kind === "material", given["unit"], (unit) =>
      parseOneOf(unit, ["load", "m3", "tonne", "piece"]),
    ),
    parentId: onlyOf(kind === "site", given["parentId"], parseUuid),
    ownership: onlyOf(kind === "truck", given["ownership"], (ownership) =>
      parseOneOf(ownership, ["owned", "hired"]),
    ),
  };
}

export function catalogueWrite(companyId: unknown, value: unknown): CatalogueWrite {
  const request = parseRecord(value);
  requireKnownKeys(request, ["requestId", "recordId", "expectedVersion", "definition"]);
  const isNew = request["recordId"] === null;
  if (isNew) requireTeam(request["expectedVersion"] === 0);
  return deepFreeze({
    company: parseUuid(companyId),
    request: parseUuid(request["requestId"]),
    record: isNew ? null : parseUuid(request["recordId"]),
    expected_version: isNew ? 0 : parseVersion(request["expectedVersion"]),
    definition: parseCatalogueDefinition(request["definition"]),
  });
}

/** The parameters of a list's address. */
export function catalogueList(companyId: unknown, parameters: URLSearchParams): CatalogueQuery {
  const given = parseParameters(parameters, ["kind", "afterId", "pageSize"]);
  return { ...parsePageQuery(companyId, given), kind: parseOneOf(given.kind, KINDS) };
}

/** A page as the app API sends it, with records of the asked kind alone. */
export function cataloguePage(value: unknown, query: CatalogueQuery): CataloguePage {
  return parsePage(value, query, (row) => {
    const record = parseCatalogueRecord(row);
    requireTeam(record.kind === query.kind);
    return record;
  });
}

/** The reply of a save: it names the version that this save made, and no other. */
export function catalogueSaved(value: unknown, write: CatalogueWrite): CatalogueSaved {
  const reply = parseRecord(value);
  const recordId = parseUuid(reply["recordId"]);
  requireTeam(write.record === null || recordId === write.record);
  const version = write.expected_version + 1;
  requireTeam(reply["version"] === version);
  return deepFreeze({ recordId, version });
}

/** What the server stored for this very save; null when it stored nothing. */
export function catalogueReceipt(value: unknown, write: CatalogueWrite): CatalogueStoredResult | null {
  if (value === null) return null;
  const stored = parseRecord(value);
  const userId = parseUuid(stored["userId"]);
  requireTeam(isSameSave(catalogueWrite(stored["companyId"], stored["input"]), write));
  const { company, request, record, expected_version, definition } = write;
  return deepFreeze({
    userId,
    companyId: company,
    input: { requestId: request, recordId: record, expectedVersion: expected_version, definition },
    result: catalogueSaved(stored["result"], write),
  });
}

/** `catalogueWrite` puts the keys in a fixed order, so equal saves have equal texts. */
export function isSameSave(one: CatalogueWrite, other: CatalogueWrite): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}

function parseCatalogueRecord(value: unknown): CatalogueRecord {
  const row = parseRecord(value);
  requireTeam(isWhole(row["version"], 1, HIGHEST_VERSION + 1));
  const definition: UnknownRecord = {};
  for (const key of DEFINITION_KEYS) definition[key] = row[key];
  return { id: parseUuid(row["id"]), ...parseCatalogueDefinition(definition), version: row["version"] };
}

function parseLabel(value: unknown): string {
  const label = typeof value === "string" ? value.trim() : "";
  requireTeam(label !== "" && Array.from(label).length <= LONGEST_LABEL);
  return label;
}

/** A key that only one kind of record has. In all others it must be null or left out. */
function onlyOf<Value>(belongs: boolean, value: unknown, parse: (value: unknown) => Value): Value | null {
  if (belongs) return parse(value);
  requireTeam(value === undefined || value === null);
  return null;
}

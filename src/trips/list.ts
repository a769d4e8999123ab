/*
 * Checks a page of trips from the server and rebuilds each row from the fields named here, so that
 * other fields do not get through. `tripList` makes the query from the company and the URL
 * parameters, and `tripClientPage` needs that same query again to read the reply, since it holds
 * the company that the rows must belong to. One bad field or line refuses its whole trip.
 */
import { HIGHEST_VERSION, parseOneOf, parseRecord, parseUuid } from "../app-api/api-checks";
import { parsePage, parsePageQuery, parseParameters, type Page, type PageQuery } from "../app-api/api-pages";
import { requireTeam } from "../app-api/team-error";
import { isWhole } from "../basics/whole-numbers";
import { type MaterialUnit, isMaterialUnit, isQuantityMilli } from "../money-book/model/materials";
import { text } from "./checks";
import { LONGEST_REASON, MOST_LINES } from "./rules";
import type { TripSaveResult } from "./wire";

interface Labelled {
  readonly id: string;
  /** As it was received, surrounding blanks included. */
  readonly label: string;
}

/** A trip that the office can still change, or has cancelled. */
export interface TripListRecord {
  readonly id: string;
  readonly companyId: string;
  readonly version: number;
  readonly state: TripSaveResult["state"];
  readonly customer: Labelled;
  readonly site: Labelled;
  readonly truck: Labelled & { readonly ownership: "owned" | "hired" };
  readonly driverId: string | null;
  readonly cancellationReason: string | null;
  readonly lines: readonly TripListLine[];
}

export interface TripListLine extends Labelled {
  readonly materialId: string;
  readonly unit: MaterialUnit;
  /** Thousandths of the unit. */
  readonly quantityMilli: number;
}

export type TripPage = Page<TripListRecord>;

const LONGEST_LABEL = 160;

export function tripList(companyId: unknown, parameters: URLSearchParams): PageQuery {
  return parsePageQuery(companyId, parseParameters(parameters, ["afterId", "pageSize"]));
}

export function tripClientPage(value: unknown, query: PageQuery): TripPage {
  return parsePage(value, query, (row) => parseTrip(row, query.companyId));
}

function parseTrip(value: unknown, companyId: string): TripListRecord {
  const trip = parseRecord(value);
  const { driverId, cancellationReason: reason } = trip;
  const state = parseOneOf(trip["state"], ["draft", "assigned", "cancelled"]);
  requireTeam(parseUuid(trip["companyId"]) === companyId);
  requireTeam(isWhole(trip["version"], 1, HIGHEST_VERSION + 1));
  // A draft has no driver yet. An assigned trip may have none either, because it can be assigned
  // to nobody, and a cancelled one keeps the driver it had.
  requireTeam(driverId === null || state !== "draft");
  // The reason and the cancelled state come together or not at all. A reason that is left out is
  // refused too, because only null counts as none.
  requireTeam(state === "cancelled" ? typeof reason === "string" : reason === null);
  const truck = parseRecord(trip["truck"]);
  return {
    id: parseUuid(trip["id"]),
    companyId,
    version: trip["version"],
    state,
    customer: parseLabelled(trip["customer"]),
    site: parseLabelled(trip["site"]),
    truck: { ...parseLabelled(truck), ownership: parseOneOf(truck["ownership"], ["owned", "hired"]) },
    driverId: driverId === null ? null : parseUuid(driverId),
    cancellationReason: reason === null ? null : text(reason, LONGEST_REASON),
    lines: parseLines(trip["lines"]),
  };
}

function parseLines(value: unknown): TripListLine[] {
  requireTeam(Array.isArray(value) && value.length >= 1 && value.length <= MOST_LINES);
  const lines = Array.from(value, (entry): TripListLine => {
    const line = parseRecord(entry);
    const { unit, quantityMilli } = line;
    requireTeam(isMaterialUnit(unit) && isQuantityMilli(quantityMilli, unit));
    return { ...parseLabelled(line), materialId: parseUuid(line["materialId"]), unit, quantityMilli };
  });
  // Line ids must differ within a trip: the ids a, b, a make a set of two against three lines.
  requireTeam(new Set(lines.map(({ id }) => id)).size === lines.length);
  return lines;
}

function parseLabelled(value: unknown): Labelled {
  const { id, label } = parseRecord(value);
  // `Array.from` counts whole characters where `length` counts UTF-16 units, so 160 emoji fit
  // although their `length` is 320. Trimming serves only to find a blank label.
  requireTeam(typeof label === "string" && label.trim() !== "" && Array.from(label).length <= LONGEST_LABEL);
  return { id: parseUuid(id), label };
}

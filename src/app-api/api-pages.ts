import { deepFreeze } from "../basics/records";
import { parseRecord, parseUuid, requireKnownKeys } from "./api-checks";
import { requireTeam } from "./team-error";

/** Which page of a company's records is asked for. */
export interface PageQuery {
  readonly companyId: string;
  /** The page begins after the record with this id; null for the first page. */
  readonly afterId: string | null;
  readonly pageSize: number;
}

export interface Page<Entry> {
  readonly records: readonly Entry[];
  /** Null on the last page. */
  readonly nextAfterId: string | null;
}

/** A query that names no size gets a page of this size, too. */
export const LARGEST_PAGE = 50;

/** Reads the parameters of a list's address. Each may be there once, and no other may. */
export function parseParameters<Name extends string>(
  parameters: URLSearchParams,
  names: readonly Name[],
): Partial<Record<Name, string>> {
  const given = Object.fromEntries(parameters);
  requireKnownKeys(given, names);
  requireTeam(Object.keys(given).length === Array.from(parameters).length);
  return given as Partial<Record<Name, string>>;
}

export function parsePageQuery(
  companyId: unknown,
  { afterId, pageSize = String(LARGEST_PAGE) }: { afterId?: string; pageSize?: string },
): PageQuery {
  requireTeam(/^[1-9][0-9]?$/.test(pageSize) && Number(pageSize) <= LARGEST_PAGE);
  return {
    companyId: parseUuid(companyId),
    afterId: afterId === undefined ? null : parseUuid(afterId),
    pageSize: Number(pageSize),
  };
}

/**
 * Checks a page as the app API sends it, also the order of its records: one in the wrong place would make the
 * next page leave out or repeat others.
 */
export function parsePage<Entry extends { readonly id: string }>(
  value: unknown,
  { afterId, pageSize }: Pick<PageQuery, "afterId" | "pageSize">,
  parseEntry: (value: unknown) => Entry,
): Page<Entry> {
  const reply = parseRecord(value);
  const rows = reply["records"];
  requireTeam(Array.isArray(rows) && rows.length <= pageSize);
  const records = Array.from(rows, parseEntry);
  let previousId = afterId ?? "";
  for (const { id } of records) {
    requireTeam(id > previousId);
    previousId = id;
  }
  const nextAfterId = records.length === pageSize ? previousId : null;
  requireTeam(reply["nextAfterId"] === nextAfterId);
  return deepFreeze({ records, nextAfterId });
}

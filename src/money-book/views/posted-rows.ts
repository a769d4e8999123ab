import { isCanonicalTime, manilaDate } from "../../basics/dates";
import { byCodeUnits } from "../canonical-json";
import { requireCost } from "../cost-error";

/** Lists of what was posted, as statements and the server's reads show them: by business day, newest first, in pages. */

const PAGE_ROWS = 20;

/** The business date on which something was posted. */
export function statementPostingDate(at: unknown): string {
  requireCost(isCanonicalTime(at), "Invalid statement posting time.");
  return manilaDate(at);
}

/** The rows from one business day to another, newest first; a null bound is open. Of rows with one time, the later comes first. */
export function rowsBetween<Row extends { at: string }>(
  rows: readonly Row[],
  from: string | null,
  to: string | null,
): Row[] {
  const within = rows.filter((row) => {
    const day = statementPostingDate(row.at);
    return (from === null || day >= from) && (to === null || day <= to);
  });
  within.reverse();
  return within.sort((a, b) => byCodeUnits(b.at, a.at));
}

/** An empty list has one page, which is empty. */
export function pageCount(matching: number, pageRows = PAGE_ROWS): number {
  return Math.max(1, Math.ceil(matching / pageRows));
}

/** How many rows the page holds. Past the end it holds none. */
export function rowsOnPage(matching: number, page: number): number {
  return Math.min(PAGE_ROWS, Math.max(0, matching - page * PAGE_ROWS));
}

export function pageOf<Row>(rows: readonly Row[], page: number, pageRows = PAGE_ROWS): Row[] {
  return rows.slice(page * pageRows, (page + 1) * pageRows);
}

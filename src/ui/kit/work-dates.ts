import { manilaDate } from "../../basics/dates";
import { groupedBy } from "../../basics/grouped";
import { byCodeUnits } from "../../money-book/canonical-json";

/** In the order in which screens show them. */
export const WORK_GROUPS = ["overdue", "today", "upcoming", "earlier", "unscheduled"] as const;
export type WorkGroup = (typeof WORK_GROUPS)[number];

export const officeGroupLabel: Readonly<Record<WorkGroup, string>> = {
  overdue: "Overdue",
  today: "Today",
  upcoming: "Upcoming",
  earlier: "Earlier",
  unscheduled: "Unscheduled",
};

/** A driver isn't late with a trip: only its report is missing. */
export const driverGroupLabel: Readonly<Record<WorkGroup, string>> = {
  ...officeGroupLabel,
  overdue: "Earlier not reported",
};

export const uiManilaToday = (time: number): string => manilaDate(time);

/** Where a trip of this work date stands. Whether it is still open matters only once its day has passed. */
export function workGroup(date: string | null | undefined, open: boolean, today: string): WorkGroup {
  if (!date) return "unscheduled";
  if (date === today) return "today";
  if (date > today) return "upcoming";
  return open ? "overdue" : "earlier";
}

/** The rows by work date, the oldest first, without the groups that have none. */
export function groupWork<Row>(
  rows: readonly Row[],
  dateOf: (row: Row) => string | null | undefined,
  isOpen: (row: Row) => boolean,
  today: string,
): { group: WorkGroup; rows: readonly Row[] }[] {
  const inOrder = Array.from(rows).sort((a, b) => byCodeUnits(dateOf(a) ?? "", dateOf(b) ?? ""));
  const byGroup = groupedBy(inOrder, (row) => workGroup(dateOf(row), isOpen(row), today));
  return WORK_GROUPS.flatMap((group) => {
    const ofGroup = byGroup.get(group);
    return ofGroup ? [{ group, rows: ofGroup }] : [];
  });
}

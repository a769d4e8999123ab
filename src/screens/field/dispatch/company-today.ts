import type { SetupKind } from "../../../field-protocol/dispatch/setup-records";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { OfficeDirectory } from "../../../field/services/dispatch-service";
import { unplannedRest } from "../../../trips/other-quantity";
import { isOpenTrip } from "../../../trips/rules";
import type { Trip } from "../../../trips/trip";
import { groupWork, uiManilaToday, type WorkGroup } from "../../../ui/kit/work-dates";
import { useLeaseRead, type NoResult } from "../../../ui/use-lease-read";
import { deliverersOf, isSettled } from "../drivers-reports/changed-reports";
import { driverOf, lacksDriver } from "./trip-driver";

/** A trip with what people know it by. */
export interface TodayTrip extends Trip {
  workDate: string | null;
  /** A name, or why there is none. */
  driver: string;
  /** The trip has no driver who could set out. */
  lacksDriver: boolean;
}

/** The company's trips, as they stand today. */
export interface CompanyToday {
  kind: "ready";
  company: string;
  /** The day in Manila on which this was read. */
  today: string;
  /** How many trips are in each group. */
  counts: Readonly<Record<WorkGroup, number>>;
  /** The overdue trips, then those of today. */
  due: readonly TodayTrip[];
  /** Trips of which only a part was delivered, while nobody has planned the rest. */
  inPart: readonly TodayTrip[];
  /** In the order in which the company lists them. */
  trips: readonly TodayTrip[];
  /** A request of the reader's own is kept and not settled. */
  retained: boolean;
  /** The kinds of setup that have an active record to plan with. */
  kinds: readonly SetupKind[];
  /** How many drivers the company has. */
  drivers: number;
}

/** How many of the drivers' reports wait, and how many answer an assignment that has changed since. */
export interface ReportCounts {
  review: number;
  changed: number;
}

export type FieldTodayState<Today = CompanyToday> = Today | NoResult | undefined;

/** Reads the trips without the drivers' reports, which become megabytes over the years. */
export function useFieldToday(runtime: FieldRuntime | undefined, now = Date.now): FieldTodayState {
  return useLeaseRead(runtime, async ({ companyId }) => {
    const directory = await runtime!.today.directory();
    return summarizeToday(directory, companyId, uiManilaToday(now()));
  });
}

/** Reads the reports, too, for a screen that has no other way to know of them. */
export function useFieldTodayWithReports(
  runtime: FieldRuntime | undefined,
  now = Date.now,
): FieldTodayState<CompanyToday & ReportCounts> {
  return useLeaseRead(runtime, async ({ companyId, token }) => {
    const { today } = runtime!;
    const [directory, rows] = await Promise.all([today.directory(), today.inbox(companyId, token)]);
    return { ...summarizeToday(directory, companyId, uiManilaToday(now())), ...countReports(rows) };
  });
}

export function summarizeToday(directory: OfficeDirectory, company: string, today: string): CompanyToday {
  const { records, schedules, drivers, pending } = directory;
  const workDates = new Map(schedules.map(({ tripId, workDate }) => [tripId, workDate]));
  const trips = directory.trips.map((trip): TodayTrip => ({
    ...trip,
    workDate: workDates.get(trip.id) ?? null,
    driver: driverOf(trip, drivers),
    lacksDriver: lacksDriver(trip, drivers),
  }));

  const groups = groupWork(trips, ({ workDate }) => workDate, isOpenTrip, today);
  const rowsOf = (wanted: WorkGroup) => groups.find(({ group }) => group === wanted)?.rows ?? [];
  const active = records.filter(({ status, legacy }) => status === "active" && !legacy);
  return {
    kind: "ready",
    company,
    today,
    counts: {
      overdue: rowsOf("overdue").length,
      today: rowsOf("today").length,
      upcoming: rowsOf("upcoming").length,
      earlier: rowsOf("earlier").length,
      unscheduled: rowsOf("unscheduled").length,
    },
    due: [...rowsOf("overdue"), ...rowsOf("today")],
    inPart: trips.filter((trip) => unplannedRest(trip) !== ""),
    trips,
    retained: Object.values(pending).some((work) => work !== null),
    kinds: Array.from(new Set(active.map(({ kind }) => kind))),
    drivers: drivers.length,
  };
}

export const isUnreviewedDelivery = ({ claim, receipt }: FieldInboxRow) =>
  claim.kind === "delivery" && receipt.review === "needs_review";

export function countReports(rows: readonly FieldInboxRow[]): ReportCounts {
  const deliverers = deliverersOf(rows);
  const countOf = (isCounted: (row: FieldInboxRow) => boolean) => rows.filter(isCounted).length;
  return {
    review: countOf(isUnreviewedDelivery),
    changed: countOf((row) => row.receipt.review === "assignment_changed" && !isSettled(row, deliverers)),
  };
}

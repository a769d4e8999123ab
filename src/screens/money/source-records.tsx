import { use, useMemo, type ReactNode } from "react";
import type { ActionContext } from "../../money-book/messages/action-context";
import type { SourceDetail } from "../../money-book/messages/source-actions";
import {
  knownTrip,
  knownTrips,
  KnownRecordsContext,
  type KnownRecord,
  type KnownRecords,
} from "../../ui/kit/known-records";

export interface SourceRecordsProps {
  detail: SourceDetail | null | undefined;
  /** The choices in the form of an action on this record. */
  context?: ActionContext | undefined;
  children: ReactNode;
}

/** Lets the children show names for all trips, people and expenses that one record of money refers to. */
export function SourceRecords({ detail, context, children }: SourceRecordsProps) {
  const around = use(KnownRecordsContext);
  const records = useMemo(
    () => (detail ? recordsOf(detail, context, around) : around),
    [detail, context, around],
  );
  return <KnownRecordsContext value={records}>{children}</KnownRecordsContext>;
}

function recordsOf(
  detail: SourceDetail,
  context: ActionContext | undefined,
  around: KnownRecords,
): KnownRecords {
  const expenses = context?.cashExpenses ?? [];
  const trips = [...tripIdsOf(detail), ...expenses.map(({ tripId }) => tripId)];
  return new Map<string, KnownRecord>([
    // The record has only the ids of its trips, from which their numbers are known, but not their customers.
    ...trips.map((id) => knownTrip(id)),
    ...around,
    ...knownTrips(context?.trips ?? []),
    ...expenses.map(({ id, description }) => [id, { name: description }] as const),
    ...subjectsOf(detail).map(({ id, label }) => [id, { name: label }] as const),
  ]);
}

function tripIdsOf(detail: SourceDetail): readonly string[] {
  if ("trip" in detail) {
    return [detail.trip.id, ...(detail.expense?.fuel?.lines ?? []).map(({ tripId }) => tripId)];
  }
  return "tripId" in detail.source ? [detail.source.tripId] : [];
}

function subjectsOf(detail: SourceDetail): readonly { id: string; label: string }[] {
  if ("trip" in detail) {
    const { expense } = detail;
    return expense ? [{ id: expense.id, label: expense.description }] : [];
  }
  const { driver, source, view } = detail;
  if (view === "collection") return [driver, source.customer];
  return view === "reimbursement" ? [driver, { id: source.id, label: source.description }] : [driver];
}

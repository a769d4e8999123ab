import type { Trip } from "../trips/trip";
import { ensure } from "./field-error";
import { callerOf } from "./member-caller";
import type { FieldServer } from "./server-ports";
import { assignmentVersion, type FieldClaimRow, type FieldState } from "./state";

/**
 * What became of a trip after a driver reported on it. "assigned-anew": it was taken back, and given to the
 * same driver again.
 */
export type TripSince = "cancelled" | "unassigned" | "given-to-another" | "assigned-anew";

export function tripSince(
  trip: Trip | undefined,
  authorId: string,
  isSameAssignment: boolean,
): TripSince | undefined {
  if (trip?.state === "cancelled") return "cancelled";
  if (!trip || isSameAssignment) return undefined;
  if (trip.driverId === null) return "unassigned";
  return trip.driverId === authorId ? "assigned-anew" : "given-to-another";
}

/**
 * Notes that nothing is left to do for a report that can't be approved; the company would be reminded of it for
 * ever. Either its trip has changed, or the money book refuses it, for which the office's word is taken. Noting
 * it twice changes nothing.
 */
export function createSeeingTo(server: FieldServer) {
  return (companyId: string, token: string, sourceId: string): Promise<void> =>
    server.transaction(companyId, token, async (transaction) => {
      const { state } = transaction;
      const { actor, recheck } = await callerOf(transaction, companyId, "field");
      const row = state.claims.find(({ claim }) => claim.sourceId === sourceId);
      // Without their authenticator, office staff may not learn of reports of money.
      const isKnown = row && (actor.aal === "aal2" || row.claim.kind === "delivery");
      ensure(isKnown && (row.claim.kind === "collection" || isOfChangedTrip(state, row)), "conflict");
      await recheck();
      if (seenToTimes(state).has(sourceId)) return;
      const entry = {
        actorId: actor.userId,
        kind: "report-seen-to",
        sourceId,
        at: transaction.now(),
      } as const;
      await transaction.save({ ...state, revision: state.revision + 1, audit: [...state.audit, entry] });
      await recheck();
    });
}

/** When each report was noted as seen to, by the report's id. */
export const seenToTimes = ({ audit }: Pick<FieldState, "audit">): ReadonlyMap<string, string> =>
  new Map(audit.filter(({ kind }) => kind === "report-seen-to").map(({ sourceId, at }) => [sourceId, at]));

function isOfChangedTrip(state: FieldState, { claim, receipt, authorId }: FieldClaimRow): boolean {
  if (receipt.review !== "needs_review") return receipt.review === "assignment_changed";
  const download = state.downloads.find(({ receiptId }) => receiptId === claim.downloadId);
  const trip = state.trips.find(({ id }) => id === download?.tripId);
  const isSameAssignment = trip && assignmentVersion(state, trip.id) === download?.assignmentVersion;
  return tripSince(trip, authorId, isSameAssignment === true) !== undefined;
}

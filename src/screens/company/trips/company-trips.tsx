/*
 * Draws the trips a reader has loaded, the messages about them and the steps still owed for the
 * last save. The reader is the only source: buttons call its methods, and their results come back
 * through its snapshot. Until the flow is open, only the messages and the button that checks
 * access are shown; after that come the last save, the caller's children and the cards.
 */
import type { ReactNode } from "react";
import { ActivityIndicator } from "react-native-paper";
import { isOpen } from "../../../kept-saves/save-workflow";
import type { TripListRecord } from "../../../trips/list";
import { isOpenTrip } from "../../../trips/rules";
import { AlertText } from "../../../ui/frames/alert-text";
import { Card } from "../../../ui/frames/card";
import { LiveText } from "../../../ui/frames/live-text";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Words } from "../../../ui/frames/words";
import { openFirst } from "../../../ui/kit/choices/in-order";
import { useSnapshot } from "../../../ui/use-snapshot";
import type { TripReader } from "./trip-reader";
import { placeOf, standingOf, TripMaterials } from "./trip-words";

export interface CompanyTripsProps {
  reader: TripReader;
  /** Stands above the trips, and is hidden together with them. */
  children: ReactNode;
  /** What can be done with a trip. */
  renderActions?(trip: TripListRecord): ReactNode;
  /** Hides the list, so that only the children are shown. */
  hideRecords?: boolean;
}

/** The company's trips, and what has become of the last save. */
export function CompanyTrips({ reader, children, renderActions, hideRecords = false }: CompanyTripsProps) {
  const { flow, records, nextAfterId, status, message } = useSnapshot(reader);
  // Disables each button drawn by this component and by LastSave, so that a second request isn't
  // started from here while one runs. Buttons that come from the caller need their own check.
  const isBusy = flow.busy || status === "loading";
  // The two messages stand outside the open and closed branches, so the reason for a closed list
  // stays readable beside the button that opens it again. "No trips on this page." waits for the
  // loaded status, because an empty list during loading or after a failure proves nothing. Hiding
  // the records also hides paging and reloading, but neither the last save nor the children.
  return (
    <>
      <LiveText>{flow.message}</LiveText>
      <AlertText>{message}</AlertText>
      {!isOpen(flow) && (
        <ReceiptAction primary disabled={isBusy} onPress={() => void reader.open()}>
          Check access and open trips
        </ReceiptAction>
      )}
      {isOpen(flow) && (
        <>
          <LastSave reader={reader} isBusy={isBusy} />
          {status === "loading" && <ActivityIndicator accessibilityLabel="Loading company trips" />}
          {children}
          {!hideRecords && (
            <>
              {status === "loaded" && records.length === 0 && <Words>No trips on this page.</Words>}
              {openFirst(records, isOpenTrip).map((trip) => (
                <TripCard key={trip.id} trip={trip}>
                  {renderActions?.(trip)}
                </TripCard>
              ))}
              {nextAfterId !== null && (
                <ReceiptAction quiet disabled={isBusy} onPress={() => void reader.nextPage()}>
                  Next 50 trips
                </ReceiptAction>
              )}
              <ReceiptAction quiet disabled={isBusy} onPress={() => void reader.reload()}>
                Reload from first page
              </ReceiptAction>
            </>
          )}
        </>
      )}
    </>
  );
}

/** A save that is still kept, with what comes next. */
function LastSave({ reader, isBusy }: { reader: TripReader; isBusy: boolean }) {
  const { kind } = useSnapshot(reader).flow;
  // First of two steps: checking the kept request can turn the flow to confirmed, and the branch
  // below then takes over. Reopening goes through the same call as the access button.
  if (kind === "pending")
    return (
      <>
        <Words>
          A previous trip save needs checking. The original request is kept; checking does not send it again.
        </Words>
        <ReceiptAction primary disabled={isBusy} onPress={() => void reader.reconcile()}>
          Check previous trip save
        </ReceiptAction>
        <ReceiptAction quiet disabled={isBusy} onPress={() => void reader.open()}>
          Reopen saved request
        </ReceiptAction>
      </>
    );
  // The confirmed save stays on the screen until finish is called; that press also refreshes the
  // list.
  if (kind === "confirmed")
    return (
      <>
        <Words>Previous save confirmed. The trip list shows the current available records.</Words>
        <ReceiptAction primary disabled={isBusy} onPress={() => void reader.finish()}>
          Finish checking and refresh trips
        </ReceiptAction>
      </>
    );
  // Other kinds leave nothing to settle, so the list starts directly with the caller's children.
  return null;
}

/**
 * Any ownership other than "hired" is worded as a company truck. For the driver only the presence
 * of an id is told, since the card has no name to show. The caller's actions come last, below the
 * materials and the cancellation reason.
 */
function TripCard({ trip, children }: { trip: TripListRecord; children: ReactNode }) {
  const { truck, driverId, cancellationReason } = trip;
  return (
    <Card>
      <Heading small>{placeOf(trip)}</Heading>
      <Words>{`${truck.label} · ${truck.ownership === "hired" ? "Hired truck" : "Company truck"}`}</Words>
      <Words>{standingOf(trip)}</Words>
      <Words>{driverId === null ? "No named driver" : "Named driver assigned"}</Words>
      <TripMaterials trip={trip} />
      {cancellationReason !== null && <Words>{`Cancellation: ${cancellationReason}`}</Words>}
      {children}
    </Card>
  );
}

/*
 * Shows where the trip workflow stands, with the stored trips below it. The workflow's snapshot
 * decides what comes first: a button to open the trips, a submitted save to check, a confirmed
 * result, or the form for a new trip. New trips, assignments and cancellations all go through
 * send, which does nothing unless the workflow is ready and the list was read for its current
 * snapshot. When a step ends, the list is read again, so the cards carry the stored versions that
 * their next requests must name.
 */
import { useEffect, useState } from "react";
import { Divider } from "react-native-paper";
import { isOpen, isReady } from "../../../kept-saves/save-workflow";
import { appEvents } from "../../../platform/app-events";
import type { AppEvents } from "../../../platform/ports";
import type { TripListRecord } from "../../../trips/list";
import type { TripWorkflow, TripWorkflowSnapshot } from "../../../trips/workflow";
import { AlertText } from "../../../ui/frames/alert-text";
import { CheckRow } from "../../../ui/frames/check-row";
import { useNewStep } from "../../../ui/frames/held-presses";
import { LiveText } from "../../../ui/frames/live-text";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Screen } from "../../../ui/frames/screen";
import { useScrollToTop } from "../../../ui/frames/scrolling-page";
import { Heading, Words } from "../../../ui/frames/words";
import { useSnapshot } from "../../../ui/use-snapshot";
import { dispatchRuntime } from "../../../workspaces/lab/app-lab";
import type { DispatchRuntime } from "../../../workspaces/lab/lab-trips";
import { MOST_SAMPLE_TRIPS } from "../../../workspaces/lab/sample-dispatch";
import { useSavesWhileShown } from "../use-saves-while-shown";
import { DispatchCard } from "./dispatch-card";
import { blankDispatch, buildDispatch, dispatchControls } from "./dispatch-draft";
import { DispatchForm } from "./dispatch-form";

export interface TripDispatchScreenProps {
  runtime?: DispatchRuntime;
  app?: Pick<AppEvents, "onStateChange">;
}

/** Where people practise to plan trips, and to settle a save whose reply was lost. */
export function TripDispatchScreen({
  runtime = dispatchRuntime(),
  app = appEvents,
}: TripDispatchScreenProps) {
  // Without the prop, dispatchRuntime() is called on every render. It has to hand out the same
  // runtime each time, or the screen would change to another controller midway.
  const { controller } = runtime;
  const flow = useSnapshot(controller);

  useSavesWhileShown(controller, app);

  // The message stands outside the choice below, so it can be read both while the trips are open
  // and while they are closed.
  return (
    <Screen title="Trip dispatch" subtitle="Sample trips · Saved on this phone only">
      <Words>
        Practice creating, assigning and cancelling sample trips. Nothing is uploaded, billed or sent to a
        driver.
      </Words>
      <LiveText>{flow.message}</LiveText>
      {isOpen(flow) ? (
        <OpenDispatch runtime={runtime} flow={flow} />
      ) : (
        <ReceiptAction primary disabled={flow.busy} onPress={() => void controller.restore()}>
          Open saved sample trips
        </ReceiptAction>
      )}
    </Screen>
  );
}

interface OpenDispatchProps {
  runtime: DispatchRuntime;
  flow: TripWorkflowSnapshot;
}

/** Taken off the screen by a lock, with all that was entered or read here. */
function OpenDispatch({ runtime, flow }: OpenDispatchProps) {
  // These are called apart from the runtime and so can't rely on it as their `this`.
  const { controller, list, loseNextResponse, newId } = runtime;
  const { trips, wasRead, isCurrent, error } = useListedTrips(list, flow);
  const [losesNextReply, setLosesNextReply] = useState(false);
  const scrollToTop = useScrollToTop();
  // The card that was pressed may stand far below the words that answer it.
  useEffect(scrollToTop, [flow.kind, scrollToTop]);
  // Being ready is not enough. Until the list has been read for this very snapshot, a card may
  // show an old version, and the number of trips may be out of date.
  const isWaiting = !isReady(flow) || !isCurrent;
  useNewStep(flow.kind);
  const { assign, cancel } = dispatchControls(controller, newId);

  // Takes a function and not a promise, so that a save held back here is never started.
  function send(save: () => Promise<void>) {
    if (isWaiting) return;
    // Must come before the save, because it is the next reply that gets lost.
    if (losesNextReply) loseNextResponse();
    void save();
  }

  async function goOn() {
    await controller.next();
    // Asks the controller and not flow, which is still the snapshot of the render in which the
    // button was pressed. If the workflow did not get to ready, the tick stays.
    if (controller.getSnapshot().kind === "ready") setLosesNextReply(false);
  }

  // The list below is drawn at each of these steps. Its cards stay visible but disabled while a
  // save is pending or confirmed.
  return (
    <>
      {flow.kind === "pending" && <PendingSave controller={controller} busy={flow.busy} />}
      {flow.kind === "confirmed" && (
        <>
          <Words>{`Local sample save confirmed · ${flow.entry?.result?.state ?? ""}`}</Words>
          <ReceiptAction primary disabled={flow.busy} onPress={() => void goOn()}>
            Continue to next action
          </ReceiptAction>
        </>
      )}
      {flow.kind === "ready" && (
        <>
          <CheckRow
            label="Test recovery: lose the next sample save reply"
            checked={losesNextReply}
            onChange={setLosesNextReply}
            disabled={isWaiting}
          />
          <NewTrip
            isFull={trips.length >= MOST_SAMPLE_TRIPS}
            isWaiting={isWaiting}
            newId={newId}
            onSave={(request) => send(() => controller.save(request))}
          />
        </>
      )}
      <Divider />
      <Heading>{`Saved sample trips (${trips.length})`}</Heading>
      {error !== "" && (
        <>
          <AlertText>{error}</AlertText>
          <ReceiptAction quiet disabled={flow.busy} onPress={() => void controller.restore()}>
            Reload sample trips
          </ReceiptAction>
        </>
      )}
      {wasRead && trips.length === 0 && <Words>No sample trips yet. Create one above.</Words>}
      {trips.map((trip) => (
        <DispatchCard
          // The key empties a card when its trip has changed: the entries were made for the trip as it was.
          key={`${trip.id}/${trip.version}/${flow.kind}`}
          trip={trip}
          disabled={isWaiting}
          onAssign={(driverId) => send(() => assign(trip, driverId))}
          onCancel={(reason) => send(() => cancel(trip, reason))}
        />
      ))}
      <Words>
        Up to 50 local sample trips. The delivery-proof walkthrough remains separate. Real company trips are
        not connected here.
      </Words>
    </>
  );
}

/**
 * Neither button sends the request again as a new one. The first asks for the result of the save
 * that is kept, the second loads the kept request anew.
 */
function PendingSave({ controller, busy }: { controller: TripWorkflow; busy: boolean }) {
  return (
    <>
      <Words>
        A submitted request is stored on this phone. Its result is not yet confirmed. Do not create it again
        or clear app data.
      </Words>
      <ReceiptAction primary disabled={busy} onPress={() => void controller.reconcile()}>
        Check saved result
      </ReceiptAction>
      <ReceiptAction quiet disabled={busy} onPress={() => void controller.restore()}>
        Reopen saved request
      </ReceiptAction>
    </>
  );
}

interface NewTripProps {
  /** No further trip can be saved. */
  isFull: boolean;
  isWaiting: boolean;
  newId(): string;
  onSave(request: ReturnType<typeof buildDispatch>): void;
}

/** Taken off the screen while a save is open, so that the next one begins with an empty form. */
function NewTrip({ isFull, isWaiting, newId, onSave }: NewTripProps) {
  // Passed as a function, so the blank draft is made only on the first render.
  const [draft, setDraft] = useState(blankDispatch);
  const [error, setError] = useState("");

  function submit() {
    try {
      // Makes new ids on each attempt. Those of a refused draft are dropped with it, and the draft
      // itself stays as entered.
      const request = buildDispatch(draft, newId);
      setError("");
      // Inside the try, so an error thrown at once is shown in the form. A promise that fails
      // later is not caught here, because send doesn't wait for it.
      onSave(request);
    } catch (failure) {
      setError(failure instanceof Error ? failure.message : "Check the trip fields.");
    }
  }

  return (
    <>
      <AlertText>
        {isFull
          ? "The 50 sample trips limit is reached. Existing trips can still be assigned or cancelled."
          : ""}
      </AlertText>
      <DispatchForm
        draft={draft}
        onChange={setDraft}
        disabled={isWaiting || isFull}
        onSubmit={submit}
        error={error}
      />
    </>
  );
}

interface Listing {
  /**
   * Empty also before the first reading and after a failed one, so an empty list alone doesn't
   * mean that there are no trips.
   */
  trips: readonly TripListRecord[];
  /** The workflow's snapshot at the time of this reading. */
  flow?: TripWorkflowSnapshot;
  error: string;
}

/** The trips as they are stored, read anew after every step of the workflow. */
function useListedTrips(list: DispatchRuntime["list"], flow: TripWorkflowSnapshot) {
  // Starts without a flow, which marks that nothing has been read yet.
  const [listing, setListing] = useState<Listing>({ trips: [], error: "" });

  useEffect(() => {
    // A step that is under way may be writing the trips. When it ends, another snapshot comes, and they are read.
    if (flow.busy) return undefined;
    // Turns false when a newer snapshot comes or the screen goes. A slow reading that ends
    // afterwards is then dropped and can't overwrite a later one.
    let isLast = true;
    const show = (read: Listing) => isLast && setListing(read);
    const error = "Unable to read saved sample trips. Keep this installation and reopen.";
    list().then(
      (trips) => show({ trips, flow, error: "" }),
      () => show({ trips: [], error }),
    );
    return () => void (isLast = false);
  }, [list, flow]);

  const { trips, error } = listing;
  // Snapshots are compared by identity. Say the list was read for snapshot A and the workflow
  // moves to B: the old trips stay on show with wasRead true, but isCurrent is false until the
  // reading for B ends. A failed reading has no flow, so both are false: the controls stay locked,
  // and the screen doesn't claim that there are no trips.
  return { trips, error, wasRead: listing.flow !== undefined, isCurrent: listing.flow === flow };
}

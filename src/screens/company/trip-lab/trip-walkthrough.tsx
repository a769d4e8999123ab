/*
 * Lets a user play both the office and the driver of one sample trip. The walkthrough lives in a
 * reducer: a button or the report form sends a step, walk applies it or refuses it with a message,
 * and the screen is drawn anew from the result. The trip's state decides which steps are offered
 * next. A remainder trip is displayed below its parent but gets no buttons of its own.
 */
import { useEffect, useReducer } from "react";
import { Divider } from "react-native-paper";
import { isOpenTrip, remaining } from "../../../trips/rules";
import type { Trip } from "../../../trips/trip";
import { AlertText } from "../../../ui/frames/alert-text";
import { useNewStep } from "../../../ui/frames/held-presses";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Screen } from "../../../ui/frames/screen";
import { useScrollToTop } from "../../../ui/frames/scrolling-page";
import { Heading, Words } from "../../../ui/frames/words";
import { displayQuantity } from "./display-quantity";
import { ReportForm } from "./report-form";
import { startWalkthrough, walk, type WalkthroughStep } from "./walkthrough";
import { WalkthroughTripSummary } from "./walkthrough-trip-summary";

/** One made-up trip, from its plan to the office's word. It is forgotten as soon as the screen is left. */
export function TripWalkthrough() {
  return (
    <Screen title="Trip walkthrough" subtitle="Sample workflow · Not saved or sent">
      <SampleTrip />
    </Screen>
  );
}

function SampleTrip() {
  // walk returns a new object for every step, refused ones too. So the effect below scrolls up
  // again even when the same message comes back twice, and the user sees why nothing moved on.
  const [walkthrough, take] = useReducer(walk, undefined, startWalkthrough);
  const { trip, child, message } = walkthrough;
  const scrollToTop = useScrollToTop();
  useNewStep(walkthrough);
  // What came of a step stands above its button.
  useEffect(scrollToTop, [walkthrough, scrollToTop]);
  return (
    <>
      <Words>
        Sample only · Try the office and driver steps. Changes last only while this screen stays open; nothing
        is uploaded or billed.
      </Words>
      <WalkthroughTripSummary trip={trip} />
      <AlertText>{message}</AlertText>
      <NextSteps trip={trip} take={take} />
      {child && <WalkthroughTripSummary trip={child} />}
      {isOpenTrip(trip) && (
        <ReceiptAction quiet onPress={() => take({ kind: "cancel" })}>
          Cancel sample trip
        </ReceiptAction>
      )}
      <Divider />
      <ReceiptAction onPress={() => take({ kind: "restart" })}>Start sample again</ReceiptAction>
      <Words>Your saved field-lab reports and photos are not changed by this walkthrough.</Words>
    </>
  );
}

/**
 * The trip to act on and the reducer's dispatch, which NextSteps hands on unchanged to Remainder.
 */
interface NextStepsProps {
  trip: Trip;
  take(step: WalkthroughStep): void;
}

/**
 * Offers what can follow from the trip's state. Failed and cancelled trips fall through to null,
 * as nothing follows them here but a restart.
 */
function NextSteps({ trip, take }: NextStepsProps) {
  const { state, report, exception } = trip;
  if (state === "draft") {
    return (
      <ReceiptAction primary onPress={() => take({ kind: "assign" })}>
        Assign sample driver
      </ReceiptAction>
    );
  }
  // A refused report leaves the state at "assigned", so this same form stays mounted and keeps
  // what was typed.
  if (state === "assigned") return <ReportForm onReport={(entries) => take({ kind: "report", entries })} />;
  if (state === "reported") {
    // One missing piece is enough: a report with a receiver but no photo still needs the owner.
    const lacksProof = report?.receiver === "" || report?.photoIds.length === 0;
    // Confirming stays possible while the owner's word is missing, so that the refusal can be
    // seen. It merely gives up its primary look to the owner's button, and gets it back once the
    // exception is on the trip.
    const needsOwner = lacksProof && !exception;
    return (
      <>
        <Heading>Office review</Heading>
        <Words>
          Check the actual quantity, receiver and proof before confirming. A driver report is not a charge or
          payment.
        </Words>
        <ReceiptAction primary={!needsOwner} onPress={() => take({ kind: "confirm" })}>
          Confirm sample delivery
        </ReceiptAction>
        {needsOwner && (
          <ReceiptAction primary onPress={() => take({ kind: "approve" })}>
            Owner: approve exception
          </ReceiptAction>
        )}
      </>
    );
  }
  return state === "confirmed" ? <Remainder trip={trip} take={take} /> : null;
}

/** What was not delivered, and what was delivered beyond the plan. */
function Remainder({ trip, take }: NextStepsProps) {
  // Each line tells separately what is left and what went beyond the plan. After 4 of 6 m³, 2 are
  // left and a split is offered; after 8 of 6, none is left and 2 are over. Once the trip has a
  // remainderId the offer disappears, so the same shortfall isn't split twice.
  const lines = remaining(trip);
  return (
    <>
      {lines.map(({ lineId, quantity, overDelivered }) => {
        // The part about the surplus is left out when there is none, so a short delivery reads
        // just "2 m³ remaining".
        const over = overDelivered > 0 ? ` · ${displayQuantity(overDelivered)} m³ over planned quantity` : "";
        return <Words key={lineId}>{`${displayQuantity(quantity)} m³ remaining${over}`}</Words>;
      })}
      {trip.remainderId === null && lines.some(({ quantity }) => quantity > 0) && (
        <ReceiptAction primary onPress={() => take({ kind: "split" })}>
          Create remainder trip
        </ReceiptAction>
      )}
    </>
  );
}

/*
 * Shows the trip that is about to be cancelled, takes the reason and hands the confirmation to the
 * cancellation object. That object holds the trip, the reason and the error, and this form reads
 * them through its snapshot. The state of the saving workflow comes in separately: it locks the
 * form and supplies the words about a pending or confirmed cancellation.
 */
import { isReady } from "../../../kept-saves/save-workflow";
import { LONGEST_REASON } from "../../../trips/rules";
import type { TripWorkflowSnapshot } from "../../../trips/workflow";
import { AlertText } from "../../../ui/frames/alert-text";
import { LiveText } from "../../../ui/frames/live-text";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { TextField } from "../../../ui/frames/text-field";
import { Words } from "../../../ui/frames/words";
import { FormCard } from "../../../ui/kit/form-card";
import { useSnapshot } from "../../../ui/use-snapshot";
import type { TripCancellation } from "./trip-cancellation";
import { placeOf, standingOf, TripMaterials } from "./trip-words";

/**
 * The cancellation holds what is entered; the flow tells how far its saving has come.
 */
export interface CompanyTripCancellationFormProps {
  cancellation: TripCancellation;
  /** The state of the workflow that saves trips. */
  flow: TripWorkflowSnapshot;
}

/** Takes the reason for which one trip is cancelled. */
export function CompanyTripCancellationForm(props: CompanyTripCancellationFormProps) {
  const { cancellation, flow } = props;
  // The reason is kept in the cancellation rather than in this component, so it isn't lost when
  // the form is unmounted. The object's setReason and close are handed over as bare functions and
  // must work without being called on it.
  const { trip, reason, error } = useSnapshot(cancellation);
  if (!trip) return null;
  // Locks the reason together with both buttons, so the text on the screen stays the one that was
  // sent. The field's length limit comes from the trip rules, which keeps the two from drifting
  // apart.
  const disabled = !isReady(flow);
  return (
    <FormCard title="Cancel selected trip">
      <Words>{placeOf(trip)}</Words>
      <Words>{`${trip.truck.label} · ${standingOf(trip)}`}</Words>
      <TripMaterials trip={trip} />
      <Words>
        Check this trip before confirming. Cancellation keeps its history and does not record a charge or
        refund.
      </Words>
      <TextField
        label="Reason for cancellation"
        multiline
        maxLength={LONGEST_REASON}
        // To be read while it is confirmed: a disabled field would be pale.
        editable={!disabled}
        value={reason}
        onChangeText={cancellation.setReason}
      />
      <AlertText>{error}</AlertText>
      <LiveText>{TOLD[flow.kind] ?? ""}</LiveText>
      <ReceiptAction primary disabled={disabled} onPress={() => void cancellation.save()}>
        Confirm trip cancellation
      </ReceiptAction>
      <ReceiptAction quiet disabled={disabled} onPress={cancellation.close}>
        Keep this trip
      </ReceiptAction>
    </FormCard>
  );
}

/**
 * A state without an entry gives undefined, which the form turns into an empty text. A new kind of
 * workflow state therefore compiles without words here, so add them if the user should be told.
 */
const TOLD: Readonly<Partial<Record<TripWorkflowSnapshot["kind"], string>>> = {
  pending: "Cancellation needs checking. The original request is kept; do not submit it again.",
  confirmed: "Cancellation confirmed. Finish checking to refresh the trip list.",
};

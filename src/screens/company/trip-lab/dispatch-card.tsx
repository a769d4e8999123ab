/*
 * Shows one trip as a card and, while the trip is open, lets its driver be changed or the trip be
 * cancelled. A choice or a typed reason stays in the part that asks for it until its button is
 * pressed; then onAssign or onCancel hands it to the parent. Nothing here changes the trip itself.
 */
import { useState } from "react";
import { View } from "react-native";
import { text } from "../../../trips/checks";
import type { TripListRecord } from "../../../trips/list";
import { isOpenTrip, LONGEST_REASON } from "../../../trips/rules";
import { AlertText } from "../../../ui/frames/alert-text";
import { Card } from "../../../ui/frames/card";
import { RadioRow } from "../../../ui/frames/check-row";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { TextField } from "../../../ui/frames/text-field";
import { Heading, Words } from "../../../ui/frames/words";
import { dispatchSamples } from "../../../workspaces/lab/dispatch-samples";
import { placeOf, standingOf, TripMaterials } from "../trips/trip-words";
import { sampleDriverLabel } from "./trip-overview";

export interface DispatchCardProps {
  trip: TripListRecord;
  disabled: boolean;
  /** Null names nobody. */
  onAssign(driverId: string | null): void;
  /**
   * Called only with a reason that passed the check in Cancellation.
   */
  onCancel(reason: string): void;
}

/** One planned trip of the lab, and what can still be changed on it. */
export function DispatchCard({ trip, disabled, onAssign, onCancel }: DispatchCardProps) {
  const { truck, driverId, cancellationReason } = trip;
  // Three cases: null has no driver, a known sample id gives its label, and an id without a label
  // still shows that somebody is assigned.
  const driver = driverId === null ? "No named driver" : (sampleDriverLabel(driverId) ?? "Assigned driver");
  return (
    <Card title={placeOf(trip)}>
      <Words>{`${truck.label} · ${standingOf(trip)}`}</Words>
      <TripMaterials trip={trip} />
      <Words>{driver}</Words>
      {cancellationReason !== null && <Words>{`Cancellation: ${cancellationReason}`}</Words>}
      {isOpenTrip(trip) && (
        <TripChanges driverId={driverId} disabled={disabled} onAssign={onAssign} onCancel={onCancel} />
      )}
    </Card>
  );
}

/**
 * The first row stands for null, so that naming nobody is an ordinary choice. Rows are keyed by
 * label because that one has no id.
 */
const DRIVERS: readonly { userId: string | null; label: string }[] = [
  { userId: null, label: "Office-assisted · No named driver" },
  ...dispatchSamples.drivers,
];

function TripChanges({ driverId, disabled, onAssign, onCancel }: Omit<DispatchCardProps, "trip"> & Driver) {
  // Starts from the saved driver and then follows the taps alone: a driverId that changes later
  // does not move the choice while this stays mounted.
  const [chosenId, setChosenId] = useState(driverId);
  // While a reason is asked for, the assignment can't be saved, though another driver can still be
  // chosen.
  const [isCancelling, setIsCancelling] = useState(false);
  return (
    <>
      <Heading small>Assignment</Heading>
      <View role="radiogroup" aria-label="Assignment">
        {DRIVERS.map(({ userId, label }) => (
          <RadioRow
            key={label}
            label={label}
            checked={userId === chosenId}
            disabled={disabled}
            onChoose={() => setChosenId(userId)}
          />
        ))}
      </View>
      <ReceiptAction disabled={disabled || isCancelling} onPress={() => onAssign(chosenId)}>
        Save assignment
      </ReceiptAction>
      {isCancelling ? (
        <Cancellation disabled={disabled} onCancel={onCancel} onKeep={() => setIsCancelling(false)} />
      ) : (
        <ReceiptAction quiet disabled={disabled} onPress={() => setIsCancelling(true)}>
          Cancel this trip…
        </ReceiptAction>
      )}
    </>
  );
}

interface Driver {
  driverId: string | null;
}

interface CancellationProps extends Pick<DispatchCardProps, "disabled" | "onCancel"> {
  onKeep(): void;
}

function Cancellation({ disabled, onCancel, onKeep }: CancellationProps) {
  // Lives as long as the question is shown: after "Keep this trip", the next try begins with an
  // empty reason.
  const [reason, setReason] = useState("");
  const [error, setError] = useState("");

  function confirm() {
    try {
      // Called for its throw alone. The limit is the same one the field below sets on typing.
      text(reason, LONGEST_REASON);
    } catch {
      setError("Enter a reason before cancelling this trip.");
      return;
    }
    setError("");
    onCancel(reason);
  }

  return (
    <>
      <TextField
        label="Reason for cancellation"
        value={reason}
        onChangeText={setReason}
        maxLength={LONGEST_REASON}
        multiline
        editable={!disabled}
      />
      <AlertText>{error}</AlertText>
      <ReceiptAction primary disabled={disabled} onPress={confirm}>
        Confirm cancellation
      </ReceiptAction>
      <ReceiptAction quiet disabled={disabled} onPress={onKeep}>
        Keep this trip
      </ReceiptAction>
    </>
  );
}

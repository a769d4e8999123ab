/*
 * Collects what a driver would report of a delivery and hands it to onReport when the button is
 * pressed. The entries live in this component alone, so the parent learns nothing of them before
 * that press. Nothing is checked here, and the quantity goes up as text.
 */
import { useState } from "react";
import { LONGEST_REASON } from "../../../trips/rules";
import { CheckRow } from "../../../ui/frames/check-row";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { TextField } from "../../../ui/frames/text-field";
import { Heading, Words } from "../../../ui/frames/words";
import type { DeliveryEntries } from "./walkthrough";

/** What a driver reports of a delivery. Its first entries are those of a part delivered, with all proof. */
export function ReportForm({ onReport }: { onReport(entries: DeliveryEntries): void }) {
  // The form can be submitted untouched: it starts as a delivery of 4 m³ with a receiver and a
  // photo, and not as a failed one.
  const [entries, setEntries] = useState<DeliveryEntries>({
    quantity: "4",
    receiver: "Sample Receiver",
    hasPhoto: true,
    hasFailed: false,
    reason: "",
  });
  // Replaces one field and keeps the others as they were in this render.
  const change = (changes: Partial<DeliveryEntries>) => setEntries({ ...entries, ...changes });
  // The reason is shown only while the failed box is ticked, but unticking doesn't clear it.
  // onReport may therefore get a reason along with hasFailed false.
  return (
    <>
      <Heading>Driver report</Heading>
      <TextField
        label="Actual delivered (m³)"
        value={entries.quantity}
        onChangeText={(quantity) => change({ quantity })}
        keyboardType="decimal-pad"
      />
      <TextField
        label="Receiver name"
        value={entries.receiver}
        onChangeText={(receiver) => change({ receiver })}
        maxLength={160}
      />
      <CheckRow
        label="Include sample photo proof"
        checked={entries.hasPhoto}
        onChange={(hasPhoto) => change({ hasPhoto })}
      />
      <CheckRow
        label="Delivery failed"
        checked={entries.hasFailed}
        onChange={(hasFailed) => change({ hasFailed })}
      />
      {entries.hasFailed && (
        <TextField
          label="What happened?"
          value={entries.reason}
          onChangeText={(reason) => change({ reason })}
          maxLength={LONGEST_REASON}
          multiline
        />
      )}
      <Words>This uses a sample proof reference. No camera, photo upload or real delivery record.</Words>
      <ReceiptAction primary onPress={() => onReport(entries)}>
        Submit sample report
      </ReceiptAction>
    </>
  );
}

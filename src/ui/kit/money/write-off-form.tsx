/*
 * Serves two adjustments of a charge with one form: writing off what is due, and taking a
 * write-off back. The reversing flag changes the title and the explanation and decides whether a
 * total is asked for, while reference, reason and tick stay the same. For a write-off the user
 * enters the active total, and the total field shows what it adds to the earlier one. The caller
 * owns the entries and goes on from review.
 */
import { emptyBillingEntries, type BillingFields } from "../../../field-protocol/billing-draft";
import type { SettledCharge } from "../../../money-book/views/customer-settlement";
import { ReceiptAction } from "../../frames/receipt-action";
import { Words } from "../../frames/words";
import { useSnapshotPart } from "../../use-snapshot";
import type { Entries } from "../entries";
import { EntryCheck, EntryText } from "../entry-fields";
import { FormCard } from "../form-card";
import { NOTE, REFERENCE } from "./entry-kinds";
import { TotalEntry } from "./total-entry";

export type WriteOffDraft = Readonly<BillingFields["record-writeoff"]>;

export const emptyWriteOffDraft = (): WriteOffDraft => emptyBillingEntries("record-writeoff");

export interface WriteOffFormProps {
  /**
   * Also holds a total while reversing, but that isn't shown then, so the handler of review
   * shouldn't expect the user to have seen it.
   */
  entries: Entries<WriteOffDraft>;
  /** Whether the form takes a write-off back, which is always the whole of it. */
  reversing: boolean;
  /** The charge as it stands. */
  charge?: Pick<SettledCharge, "writtenOff" | "due"> | undefined;
  review(): void;
}

/** Gives up what a customer owes, or asks for it again. The screen decides whether an edit clears the tick. */
export function WriteOffForm({ entries, reversing, charge, review }: WriteOffFormProps) {
  // The tick is the only condition for the button in both cases; a blank total or reason doesn't
  // hold it back.
  const isVerified = useSnapshotPart(entries, ({ verified }) => verified);
  // With 20_000 centavos written off before, a total of 500 pesos is 50_000, and the field shows
  // 30_000 as this write-off. Without a charge it counts from 0 and shows no amounts beside the
  // entry.
  return (
    <FormCard title={reversing ? "Reverse an incorrect write-off" : "Approve receivable write-off"}>
      <Words>
        {reversing
          ? "This restores the full original write-off amount to receivables. To correct the amount, reverse first, then review a new write-off."
          : "Enter the total active write-off for this charge, including earlier amounts that have not been reversed. Only the increase will be recorded."}
      </Words>
      {!reversing && (
        <TotalEntry
          entries={entries}
          label="Total active write-off (PHP)"
          soFar={charge?.writtenOff}
          newLabel="This write-off"
          beside={charge && { "Written off so far": charge.writtenOff, "Still due": charge.due }}
        />
      )}
      <EntryText entries={entries} entry="reference" label="Adjustment reference" {...REFERENCE} />
      <EntryText entries={entries} entry="reason" label="Adjustment reason" {...NOTE} />
      <EntryCheck
        entries={entries}
        entry="verified"
        label="I verified the original charge and approve this adjustment"
      />
      <ReceiptAction primary disabled={!isVerified} onPress={review}>
        Review adjustment
      </ReceiptAction>
    </FormCard>
  );
}

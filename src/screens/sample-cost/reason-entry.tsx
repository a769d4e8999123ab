/*
 * Ends a form with a reason field and the button that starts its review. Both work on the entries
 * that the form passes in, and the button stays disabled while the form is disabled or the reason
 * is blank.
 */
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { EntryText } from "../../ui/kit/entry-fields";
import { NOTE } from "../../ui/kit/money/entry-kinds";
import { useSnapshotPart } from "../../ui/use-snapshot";
import type { SampleForm } from "../sample-workspace/use-sample-workspace";

export interface ReasonEntryProps extends Pick<SampleForm<{ reason: string }>, "entries" | "disabled"> {
  label: string;
  accessibilityLabel: string;
  /** What the button says. */
  reviewLabel: string;
  review(): void;
}

/** The end of a form that is reviewed only with a reason. */
export function ReasonEntry({ entries, disabled, reviewLabel, review, ...labels }: ReasonEntryProps) {
  // A reason of spaces alone counts as blank. The trimming serves this test only and leaves the
  // entry as typed.
  const isBlank = useSnapshotPart(entries, ({ reason }) => reason.trim() === "");
  return (
    <>
      <EntryText {...labels} entries={entries} entry="reason" disabled={disabled} {...NOTE} />
      <ReceiptAction primary disabled={disabled || isBlank} onPress={review}>
        {reviewLabel}
      </ReceiptAction>
    </>
  );
}

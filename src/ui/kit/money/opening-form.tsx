/*
 * Takes the balances that a customer or a driver had at the cutover. The caller owns the entries;
 * the form wraps them, draws the amounts that suit the target and calls review once the tick is
 * set. Date, reference, note and tick are shared by both targets. The amounts aren't checked here:
 * each names the refusal that it answers to, so that one handed down by the screen is told at that
 * field.
 */
import { emptyBillingEntries, type BillingFields } from "../../../field-protocol/billing-draft";
import { ReceiptAction } from "../../frames/receipt-action";
import { Words } from "../../frames/words";
import { useSnapshotPart } from "../../use-snapshot";
import { resetting, type Entries } from "../entries";
import { EntryCheck, EntryText } from "../entry-fields";
import { FormCard } from "../form-card";
import { AMOUNT, DATE, NOTE, REFERENCE } from "./entry-kinds";

export type OpeningDraft = Readonly<BillingFields["record-opening"]>;

export const emptyOpeningDraft = (): OpeningDraft => emptyBillingEntries("record-opening");

export interface OpeningFormProps {
  entries: Entries<OpeningDraft>;
  /** Whose balances are entered. Entries for the other one are kept, but not shown. */
  target: "customer" | "driver";
  review(): void;
}

/** Records what was owed on the day on which the company began to keep its money here. */
export function OpeningForm({ target, review, ...props }: OpeningFormProps) {
  // An edit sets verified back to false, because the tick vouches for the values that stood there
  // when it was set. The fields below must get these wrapped entries; one that got props.entries
  // would leave an old tick standing.
  const entries = resetting(props.entries, { verified: false });
  // The tick alone enables the button. An empty amount doesn't disable it, so whoever handles
  // review has to cope with unfinished entries.
  const isVerified = useSnapshotPart(entries, ({ verified }) => verified);
  return (
    <FormCard title="Verified opening records">
      <EntryText entries={entries} entry="date" label="Cutover date (YYYY-MM-DD)" {...DATE} />
      <Words>
        Use the agreed company cutover date. Enter 0 explicitly where there is no balance. No automatic
        offset.
      </Words>
      {target === "customer" ? (
        <>
          <EntryText entries={entries} entry="debt" label="Opening debt (PHP)" {...AMOUNT} refusedAs="debt" />
          <EntryText
            entries={entries}
            entry="deposit"
            label="Historical cash deposit (PHP)"
            {...AMOUNT}
            refusedAs="deposit"
          />
          <EntryText
            entries={entries}
            entry="credit"
            label="Noncash credit (PHP)"
            {...AMOUNT}
            refusedAs="credit"
          />
        </>
      ) : (
        <EntryText
          entries={entries}
          entry="custody"
          label="Opening driver custody (PHP)"
          {...AMOUNT}
          refusedAs="custody"
        />
      )}
      <EntryText entries={entries} entry="reference" label="Opening reference" {...REFERENCE} />
      <EntryText entries={entries} entry="note" label="Opening evidence note" {...NOTE} />
      <EntryCheck
        entries={entries}
        entry="verified"
        label="I verified these original balances and approve the cutover"
      />
      <ReceiptAction primary disabled={!isVerified} onPress={review}>
        Review opening balances
      </ReceiptAction>
    </FormCard>
  );
}

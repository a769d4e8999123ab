/*
 * Renders the form that settles one charge out of one receipt. The draft lives in the `entries`
 * store that the caller passes in, and the form reads just the parts it needs from it, so a change
 * goes to the store first and comes back through the snapshots. The draft holds ids, which are
 * looked up in the current settlement at each render. Review opens once both ids are found there
 * and the check is ticked, and the caller then takes over.
 */
import { emptyBillingEntries, type BillingFields } from "../../../field-protocol/billing-draft";
import type { ChargeState } from "../../../money-book/model/records";
import { formatPesos, sumCentavos } from "../../../money-book/money";
import type { CustomerSettlement } from "../../../money-book/views/customer-settlement";
import { AlertText } from "../../frames/alert-text";
import { ReceiptAction } from "../../frames/receipt-action";
import { Words } from "../../frames/words";
import { useSnapshotPart } from "../../use-snapshot";
import type { ChoiceRequest } from "../choices/expense-choices";
import { openFirst } from "../choices/in-order";
import { SelectionField } from "../choices/selection-field";
import { resetting, type Entries } from "../entries";
import { EntryCheck, EntryText } from "../entry-fields";
import { FormCard } from "../form-card";
import { AmountLine } from "./amount-line";
import { NOTE } from "./entry-kinds";
import { TotalEntry } from "./total-entry";

export type AllocationDraft = Readonly<BillingFields["allocate-receipt"]>;

export const emptyAllocationDraft = (): AllocationDraft => emptyBillingEntries("allocate-receipt");

export interface AllocationFormProps {
  entries: Entries<AllocationDraft>;
  /** The customer's receipts and charges as they are now. */
  value: Pick<CustomerSettlement, "receipts" | "charges" | "applications">;
  /** Each receipt's reference, under the id of the receipt. */
  references: Readonly<Record<string, string>>;
  disabled?: boolean;
  /** Why the entries were refused; empty for no reason. */
  error?: string;
  /**
   * Opens a list of choices for the caller to show. The answer comes back later through the
   * request's own `choose`, which writes it into the entries.
   */
  choose(request: ChoiceRequest): void;
  /**
   * Gets no values, because the draft is in the `entries` that the caller handed over.
   */
  review(): void;
}

/** Settles a charge with what a customer has paid already. */
export function AllocationForm(props: AllocationFormProps) {
  const { value, references, disabled = false, error = "", choose, review } = props;
  // Edits made through this wrapper also take back the tick, so that it stands for the values on
  // the screen. The fields and both choices below must use this one: with `props.entries` a
  // changed total would keep an old confirmation.
  const entries = resetting(props.entries, { reviewed: false });
  // An id that the settlement doesn't hold gives undefined. The field then shows its placeholder
  // and the review stays disabled, even when the draft still carries the id.
  const receipt = useSnapshotPart(entries, ({ receiptId }) => byId(value.receipts, receiptId));
  const charge = useSnapshotPart(entries, ({ chargeId }) => byId(value.charges, chargeId));
  const isReviewed = useSnapshotPart(entries, ({ reviewed }) => reviewed);
  // One receipt can have several applications to the same charge, so this keeps a list and not a
  // single record. While either choice is missing its id is undefined, no application matches, and
  // the sum below is ₱0.00.
  const applied = value.applications.filter(
    ({ receiptId, chargeId }) => receiptId === receipt?.id && chargeId === charge?.id,
  );
  // Falls back to the id, so that a receipt without a reference can still be told from the others.
  const referenceOf = ({ id }: { id: string }) => references[id] ?? id;

  // A total was entered for one receipt and one charge: choosing another clears it.
  const chooseReceipt = () =>
    choose({
      title: "Choose receipt to apply",
      options: openFirst(value.receipts, ({ unapplied }) => unapplied > 0).map((each) => ({
        value: each.id,
        label: `${referenceOf(each)} · Available ${formatPesos(each.unapplied)}`,
      })),
      choose: (receiptId) => entries.change({ receiptId, total: "" }),
    });
  const chooseCharge = () =>
    choose({
      title: "Choose matching customer charge",
      options: openFirst(value.charges, ({ due }) => due > 0).map((each) => ({
        value: each.id,
        label: `${chargeName(each)} · Due ${formatPesos(each.due)}`,
      })),
      choose: (chargeId) => entries.change({ chargeId, total: "" }),
    });

  // The entered total is measured against this sum. Two applications of 30,000 and 10,050 centavos
  // make ₱400.50, so a total of 900 asks for ₱499.50 more.
  const alreadyApplied = sumCentavos(applied.map(({ activeCentavos }) => activeCentavos));
  const field = { entries, disabled };
  return (
    <FormCard>
      <SelectionField
        label="Payment receipt"
        value={receipt && referenceOf(receipt)}
        placeholder="Choose receipt"
        icon="cash"
        disabled={disabled}
        onPress={chooseReceipt}
      />
      <SelectionField
        label="Trip charge"
        value={charge && chargeName(charge)}
        placeholder="Choose customer charge"
        icon="truck-outline"
        disabled={disabled}
        onPress={chooseCharge}
      />
      {receipt && <AmountLine label="Available from receipt: ">{formatPesos(receipt.unapplied)}</AmountLine>}
      {charge && <AmountLine label="Remaining charge due: ">{formatPesos(charge.due)}</AmountLine>}
      <AmountLine label="Already applied from this receipt to this charge: ">
        {formatPesos(alreadyApplied)}
      </AmountLine>
      <TotalEntry
        {...field}
        label="Total applied to this charge (PHP)"
        soFar={alreadyApplied}
        newLabel="Newly applied"
      />
      <Words>
        Enter the new total for this receipt and charge, including any amount already applied. Only the
        increase will use the selected cash or noncash balance.
      </Words>
      <EntryText {...field} entry="note" label="Application note" {...NOTE} />
      <EntryCheck {...field} entry="reviewed" label="I checked the receipt, charge and total" />
      <AlertText>{error}</AlertText>
      <ReceiptAction primary disabled={disabled || !receipt || !charge || !isReviewed} onPress={review}>
        Review payment application
      </ReceiptAction>
    </FormCard>
  );
}

/**
 * Gives undefined when nothing has the id. It can stand below the component that uses it, since it
 * is called at render, after the module has loaded.
 */
const byId = <Item extends { id: string }>(items: readonly Item[], wanted: string) =>
  items.find(({ id }) => id === wanted);

/** The words by which people know a charge. */
export const chargeName = ({ opening, tripId }: Pick<ChargeState, "opening" | "tripId">) =>
  opening ? "Opening debt" : tripId;

/*
 * Draws the form in which a driver enters an expense, and defines the draft behind it. The draft
 * lives in entries, outside the form: each field works on the one key named by its entry prop, and
 * the trip's site and truck are looked up from the same snapshot. Pressing the button only calls
 * submit, without looking at the draft first, and a refusal comes back as the error text. The
 * photo section is passed in as children, though its attachments are part of the same draft.
 */
import type { ReactNode } from "react";
import { manilaDate } from "../../basics/dates";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import type { PaymentClaim } from "../../money-book/model/commands";
import type { CostCategory } from "../../money-book/money";
import { AlertText } from "../../ui/frames/alert-text";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Words } from "../../ui/frames/words";
import { optionsOf } from "../../ui/kit/choices/options";
import { EntrySelection, EntryText } from "../../ui/kit/entry-fields";
import { FormSection } from "../../ui/kit/form-section";
import { costCategoryLabels } from "../../ui/kit/money-words";
import { AMOUNT, DATE, NOTE } from "../../ui/kit/money/entry-kinds";
import { useSnapshotPart } from "../../ui/use-snapshot";
import { assignmentOf } from "../../workspaces/lab/assignments";
import { tripOptions } from "../sample-workspace/trip-options";
import type { SampleForm } from "../sample-workspace/use-sample-workspace";
import { fundingLabels } from "./expense-summary";

export interface ExpenseDraft {
  tripId: string;
  category: CostCategory | null;
  /**
   * Kept as the text that was typed, so a half-written amount can stand here. "250.5" is later
   * shown as ₱250.50.
   */
  amountPesos: string;
  /**
   * A calendar day in Manila, written YYYY-MM-DD.
   */
  incurredDate: string;
  description: string;
  paymentClaim: PaymentClaim | null;
  attachments: readonly ExpenseAttachment[];
}

/** The one empty list: a draft whose photos were all taken out again is as empty as before. */
export const NO_PHOTOS: ExpenseDraft["attachments"] = [];

/**
 * Must be called afresh for each new draft, because the date is read from the clock at the call.
 * At 20:00 UTC on 1 March it is already 2 March in Manila, and the draft starts with the 2nd. The
 * attachments are the shared NO_PHOTOS array, where a literal [] would be a different array each
 * time.
 */
export const emptyExpenseDraft = (): ExpenseDraft => ({
  tripId: "",
  category: null,
  amountPesos: "",
  incurredDate: manilaDate(Date.now()),
  description: "",
  paymentClaim: null,
  attachments: NO_PHOTOS,
});

export interface ExpenseFormProps extends SampleForm<ExpenseDraft> {
  submit(): void;
  /** The section of the photos. */
  children: ReactNode;
}

/** What a driver says of an expense. */
export function ExpenseForm({ entries, choose, disabled, error, submit, children }: ExpenseFormProps) {
  // Gives nothing to show until the chosen id has an assignment; the line with site and truck is
  // then left out.
  const trip = useSnapshotPart(entries, ({ tripId }) => assignmentOf(tripId));
  // Spread into each field, so that all of them edit the same draft and are locked together.
  const field = { entries, disabled };
  return (
    <>
      <FormSection number="01" title="Trip & expense">
        <EntrySelection
          {...field}
          entry="tripId"
          label="Sample trip"
          placeholder="Choose assigned trip"
          icon="truck-outline"
          title="Choose sample trip"
          options={tripOptions}
          choose={choose}
        />
        {trip && <Words>{`${trip.site} · ${trip.truck}`}</Words>}
        <EntrySelection
          {...field}
          entry="category"
          label="Category"
          placeholder="Choose expense category"
          icon="tag-outline"
          title="Choose category"
          options={CATEGORIES}
          choose={choose}
        />
        <EntryText
          {...field}
          entry="amountPesos"
          label="Amount (PHP)"
          accessibilityLabel="Expense amount in pesos"
          {...AMOUNT}
          maxLength={LONGEST_AMOUNT}
        />
        <EntryText
          {...field}
          entry="incurredDate"
          label="Incurred date"
          accessibilityLabel="Expense incurred date YYYY-MM-DD"
          placeholder="YYYY-MM-DD"
          {...DATE}
        />
      </FormSection>
      <FormSection number="02" title="Payment source & details">
        <EntrySelection
          {...field}
          entry="paymentClaim"
          label="Payment source"
          placeholder="Choose payment source"
          icon="wallet-outline"
          title="Choose payment source"
          options={FUNDING}
          choose={choose}
        />
        <Words>
          Your payment-source claim still needs checking. Approval does not record a handover, payment or
          reimbursement.
        </Words>
        <EntryText
          {...field}
          entry="description"
          label="Description"
          accessibilityLabel="Expense description"
          {...NOTE}
        />
        <Words>Use sample details only.</Words>
      </FormSection>
      {children}
      <AlertText>{error}</AlertText>
      <ReceiptAction primary disabled={disabled} onPress={submit}>
        Submit sample expense
      </ReceiptAction>
    </>
  );
}

/**
 * Counts characters, not pesos: 90000000000000.00 just fits. The size of the amount is judged on
 * submitting, so 1000000000.01 can be typed here and is still refused there.
 */
const LONGEST_AMOUNT = 17;
const CATEGORIES = optionsOf(costCategoryLabels);
const FUNDING = optionsOf(fundingLabels);

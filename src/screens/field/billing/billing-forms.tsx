import type { ReactNode } from "react";
import type { BillingContext } from "../../../field-protocol/billing-context";
import type { BillingDraft, BillingFields } from "../../../field-protocol/billing-draft";
import type { FieldBillingAction } from "../../../field/office/billing-action";
import type { FinancialKind } from "../../../money-book/messages/financial-request";
import type { ChoiceRequest } from "../../../ui/kit/choices/expense-choices";
import { entriesOf, type Entries } from "../../../ui/kit/entries";
import { AllocationForm } from "../../../ui/kit/money/allocation-form";
import { ChargeForm } from "../../../ui/kit/money/charge-form";
import { OpeningForm } from "../../../ui/kit/money/opening-form";
import { ReceiptForm } from "../../../ui/kit/money/receipt-form";
import { RefundForm } from "../../../ui/kit/money/refund-form";
import { WriteOffForm } from "../../../ui/kit/money/write-off-form";

interface FormProps<Kind extends FinancialKind> {
  entries: Entries<Readonly<BillingFields[Kind]>>;
  choose(request: ChoiceRequest): void;
  review(): void;
}

/** A form shows nothing if the server sent no record that it is about. */
const FORMS: {
  readonly [Kind in FinancialKind]: (form: FormProps<Kind>, context: BillingContext) => ReactNode;
} = {
  "record-charges": (form, { source }) => source && <ChargeForm {...form} source={source} />,
  "correct-charges": (form, { source, charge }) =>
    source && (
      <ChargeForm
        {...form}
        source={source}
        current={charge?.current}
        noteLabel="Correction reason"
        reviewLabel="Review charge correction"
      />
    ),
  "record-customer-receipt": (form) => <ReceiptForm {...form} />,
  "allocate-receipt": (form, { settlement, references }) =>
    settlement && <AllocationForm {...form} value={settlement} references={references} />,
  "record-refund": (form, { receipt }) => <RefundForm {...form} refunded={receipt?.refunded} />,
  "record-opening": (form, { intent }) => (
    <OpeningForm {...form} target={"target" in intent ? intent.target : "customer"} />
  ),
  "record-writeoff": (form, { settlement, charge }) => (
    <WriteOffForm
      {...form}
      reversing={false}
      charge={settlement?.charges.find(({ id }) => id === charge?.id)}
    />
  ),
  "reverse-writeoff": (form) => <WriteOffForm {...form} reversing />,
};

export interface BillingFormsProps extends Pick<FormProps<FinancialKind>, "choose" | "review"> {
  controller: FieldBillingAction;
  context: BillingContext;
  draft: BillingDraft;
}

/** The form for the kind of billing that is under way. */
export function BillingForms({ controller, context, draft, choose, review }: BillingFormsProps) {
  const show = FORMS[draft.kind] as (form: FormProps<FinancialKind>, context: BillingContext) => ReactNode;
  return show({ entries: entriesOf(controller, draft), choose, review }, context);
}

/*
 * Lets the office enter a customer's payment, confirm it and see the balance that results. The
 * shared workspace hook owns the draft, the review and the saving; this component adds the chosen
 * customer, the command built from the draft and the balance computed from the book. A draft
 * becomes a reviewed event, which replaces the form with a confirmation, and a saved event selects
 * its customer. The balance follows from the free book and the customer, so it is derived again
 * when either changes.
 */
import { useMemo, useState } from "react";
import { customerReceiptBalance } from "../../money-book/views/receipts";
import { Words } from "../../ui/frames/words";
import { emptyReceiptDraft, ReceiptForm } from "../../ui/kit/money/receipt-form";
import { sampleExpenseOffice } from "../../workspaces/sample-money/fixtures";
import { ClearAction, Confirmation, SampleScreen } from "../sample-workspace/sample-screen";
import { workedOut } from "../sample-workspace/use-sample-book";
import { useSampleWorkspace } from "../sample-workspace/use-sample-workspace";
import { CustomerField, customerOf } from "./customer-field";
import { ReceiptBalancePanel, ReceiptCommandSummary } from "./receipt-summaries";

/** The office records what a customer has paid, and sees what of it is still unapplied. */
export function ReceiptWorkspace() {
  // No id is chosen at first; customerOf still yields a customer for the empty id, so the code
  // below can use it without a check.
  const [customerId, selectCustomer] = useState("");
  const customer = customerOf(customerId);
  const workspace = useSampleWorkspace({
    emptyDraft: emptyReceiptDraft,
    kinds: ["record-customer-receipt"],
    reviewFailed: "Check the receipt details.",
    // A retained receipt may belong to another customer than the one on screen, as after
    // reopening. Selecting its customer puts the saved receipt in view.
    onSaved: ({ command }) => selectCustomer(command.customerId),
  });
  const { book, freeBook, original, reviewed, form } = workspace;
  // Without a free book there are no figures and the panel stays away, which differs from a
  // failure: that one sets failed and shows the unreadable message.
  const { figures: balance, failed } = useMemo(
    () => workedOut(() => freeBook && customerReceiptBalance(freeBook, sampleExpenseOffice, customer)),
    [freeBook, customer],
  );

  const review = () =>
    workspace.review(({ amount, date, method, ...evidence }, request) => {
      // A receipt can't be built until a payment method is chosen, so the review gets null instead
      // of an event.
      if (!method) return null;
      // The form's names are mapped to those of the command here. The amount stays the entered
      // text, and the remaining draft fields pass through as evidence.
      const payment = { customerId: customer.id, amountPesos: amount, receivedDate: date, method };
      return {
        actor: sampleExpenseOffice,
        receiptCustomer: customer,
        command: { kind: "record-customer-receipt", ...request, ...payment, ...evidence },
      };
    });
  // The form and the confirmation exclude each other, while the balance panel stands outside that
  // choice and depends on the figures alone. A retained original is summarised with the customer
  // stored in its own event, not the one selected now.
  return (
    <SampleScreen
      workspace={workspace}
      words={WORDS}
      original={
        original && <ReceiptCommandSummary command={original.command} customer={original.receiptCustomer!} />
      }
      unreadable={failed ? WORDS.unreadable : ""}
    >
      {book && (
        <>
          <CustomerField
            {...{ workspace, customer }}
            words={WORDS.customer}
            showsIds
            select={selectCustomer}
          />
          <Words>{`Customer ID: ${customer.id}`}</Words>
          {reviewed ? (
            <Confirmation workspace={workspace} words={WORDS.confirmation}>
              <ReceiptCommandSummary command={reviewed.command} customer={reviewed.receiptCustomer!} />
            </Confirmation>
          ) : (
            <ReceiptForm {...form} review={review} />
          )}
          <ClearAction workspace={workspace}>Clear unsaved receipt</ClearAction>
        </>
      )}
      {balance && <ReceiptBalancePanel balance={balance} />}
    </SampleScreen>
  );
}

const WORDS = {
  title: "Customer receipts",
  subtitle: "Record verified payments and keep unapplied money visible",
  notice: {
    title: "Local office sample",
    text: "Synthetic payments only. No upload, bank connection, cash transfer or live financial posting. This is not an official tax receipt.",
  },
  reading: "Reading customer receipts…",
  saving: "Saving original receipt…",
  unreadable: "Receipts could not be safely read. Preserve this installation and read local records.",
  customer: { label: "Receipt customer", title: "Choose sample customer" },
  confirmation: {
    title: "Confirm customer receipt?",
    confirm: "Confirm customer receipt",
    back: "Back to receipt",
  },
  retained: {
    elsewhere: "Resolve the retained request in its original workspace first.",
    readback: "Readback did not resend anything. Continue only this original receipt.",
    continue: "Continue original customer receipt",
  },
  leave: {
    title: "Leave customer receipts?",
    text: "Unsaved entries will be lost. Saved receipts and retained requests stay on this phone.",
    busyText: "Wait for the original receipt result.",
  },
};

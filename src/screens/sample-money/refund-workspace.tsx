/*
 * Runs the refund screen in two modes: the owner records refunds, the office reads the totals and
 * the history. The mode sets the actor and the kinds of request that the shared workspace may
 * handle, and the rest follows from these. The free book and the customer give the refund figures,
 * those give the receipts that can be refunded, and a chosen receipt opens the entry form. The
 * review joins the draft with that receipt into an event, which is previewed for confirmation
 * before it is saved.
 */
import { useMemo, useState } from "react";
import { formatPesos } from "../../money-book/money";
import { customerRefunds } from "../../money-book/views/refunds";
import { officeStyles } from "../../ui/frames/office-styles";
import { Words } from "../../ui/frames/words";
import { emptyRefundDraft, RefundForm } from "../../ui/kit/money/refund-form";
import { useScheme } from "../../ui/theme/scheme";
import { sampleExpenseOffice, sampleExpenseOwner } from "../../workspaces/sample-money/fixtures";
import { ClearAction, Confirmation, SampleScreen } from "../sample-workspace/sample-screen";
import { SubjectField } from "../sample-workspace/subject-field";
import { workedOut } from "../sample-workspace/use-sample-book";
import { useSampleWorkspace } from "../sample-workspace/use-sample-workspace";
import { CustomerField, customerOf } from "./customer-field";
import { RefundConfirmation } from "./refund-confirmation";
import { RefundHistory, RefundTotals } from "./refund-summaries";

/** The owner records what was paid back to customers. The office reads it. */
export function RefundWorkspace({ mode }: { mode: "owner" | "office" }) {
  useScheme();
  const isOwner = mode === "owner";
  const actor = isOwner ? sampleExpenseOwner : sampleExpenseOffice;
  const [customerId, selectCustomer] = useState("");
  const customer = customerOf(customerId);
  const [receiptId, selectReceipt] = useState("");
  // The office passes no kinds, so this workspace can't settle a refund request that the owner
  // left behind; the screen then refers to the original workspace.
  const workspace = useSampleWorkspace({
    emptyDraft: emptyRefundDraft,
    kinds: isOwner ? ["record-refund"] : [],
    actor,
    reviewFailed: "Check the refund details.",
    // The receipt is held outside the draft, so clearing the draft has to drop it here too.
    // Otherwise a cleared screen would still show the old receipt and its form.
    onCleared: () => selectReceipt(""),
  });
  const { book, freeBook, original, reviewed, form } = workspace;
  // While there is no free book, no figures exist, and everything that depends on them below stays
  // hidden, including balances that a pending request may change.
  const { figures: refunds, failed } = useMemo(
    () => workedOut(() => freeBook && customerRefunds(freeBook, actor, customer)),
    [freeBook, actor, customer],
  );
  // Only money received in cash terms with something left can be refunded. A receipt with ₱600
  // unapplied is offered, while a noncash credit of ₱50 or a fully used receipt is not.
  const refundable =
    refunds?.receipts.filter(({ origin, unapplied }) => origin === "cash" && unapplied > 0) ?? [];
  // The choice is kept as an id and looked up in the current list, so a receipt that is no longer
  // refundable counts as not chosen and the form closes.
  const receipt = refundable.find(({ id }) => id === receiptId);

  const review = () =>
    workspace.review(({ method, total, date, note, ...entered }, request) => {
      // Both the receipt and the method are needed for a command; without either, the review gets
      // null.
      if (!receipt || !method) return null;
      // The total is what has been refunded to date, including earlier refunds: entering 600 after
      // ₱400 records ₱200 more. The note becomes the reason, and the remaining entries keep their
      // names.
      const refund = { totalRefundedPesos: total, paidDate: date, method, reason: note, ...entered };
      // The receipt comes from the list of this very customer, which keeps the two ids in
      // agreement.
      const source = { customerId: customer.id, receiptId: receipt.id };
      return {
        actor,
        receiptCustomer: customer,
        command: { kind: "record-refund", ...request, ...source, ...refund },
      };
    });
  // The preview of a retained refund needs a book to be applied to, so it waits for one. Receipt
  // field and form give way to the confirmation during review. Keying the history by customer
  // builds it anew on a change, so it doesn't carry a page position from one customer to the next.
  return (
    <SampleScreen
      workspace={workspace}
      words={isOwner ? WORDS : { ...WORDS, title: "Refund history" }}
      messageStyle={officeStyles.body}
      original={book && original && <RefundConfirmation book={book} event={original} />}
      unreadable={failed ? "Refund records could not be safely read. Preserve this installation." : ""}
      refusal={form.error}
    >
      {refunds && (
        <>
          <CustomerField
            {...{ workspace, customer }}
            words={WORDS.customer}
            select={(chosen) => {
              // A receipt belongs to one customer, so changing the customer also clears the
              // receipt.
              selectCustomer(chosen);
              selectReceipt("");
            }}
          />
          <RefundTotals value={refunds} />
        </>
      )}
      {refunds && !isOwner && <Words>Office read-only history. Only the Owner can record a refund.</Words>}
      {refunds && isOwner && !reviewed && (
        <>
          <SubjectField
            workspace={workspace}
            label="Refund receipt"
            icon="receipt-text-outline"
            value={receipt?.reference}
            placeholder="Choose original receipt"
            title="Choose original receipt"
            options={refundable.map(({ id, reference, unapplied }) => ({
              value: id,
              label: `${reference} · ${formatPesos(unapplied)} available`,
            }))}
            select={selectReceipt}
          />
          {receipt ? (
            <>
              <Words>
                {`Already refunded: ${formatPesos(receipt.refunded)} · Available: ${formatPesos(receipt.unapplied)}`}
              </Words>
              <RefundForm entries={form.entries} choose={form.choose} review={review} />
            </>
          ) : (
            <Words>Choose an original receipt with available unapplied money to record a refund.</Words>
          )}
        </>
      )}
      {book && refunds && reviewed && (
        <Confirmation workspace={workspace} words={WORDS.confirmation}>
          <RefundConfirmation book={book} event={reviewed} />
        </Confirmation>
      )}
      {refunds && <ClearAction workspace={workspace}>Clear unsaved refund</ClearAction>}
      {refunds && !reviewed && <RefundHistory key={customer.id} value={refunds} />}
    </SampleScreen>
  );
}

/**
 * Both modes share these texts; the office replaces just the title. The hidden and elsewhere texts
 * cover a request that has to be resolved in the owner's workspace.
 */
const WORDS = {
  title: "Customer refunds",
  subtitle: "Original receipts, verified refunds and available customer money",
  notice: {
    title: "Local refund sample",
    text: "Synthetic records only. No upload, live financial posting or money transfer. Only the Owner records verified external refunds. Driver company cash and trip charges stay separate.",
  },
  reading: "Reading refunds…",
  saving: "Recording original refund…",
  records: "refund",
  customer: { label: "Refund customer", title: "Choose refund customer" },
  confirmation: {
    title: "Confirm refund?",
    confirm: "Confirm refund",
    back: "Back to refund entry",
  },
  retained: {
    hidden: "A retained request needs recovery in its original owner workspace. Refund details are hidden.",
    elsewhere: "Open the original workspace to resolve the request. No payment is resent here.",
    continue: "Continue original refund",
  },
  leave: {
    title: "Leave refunds?",
    text: "Unsaved details will be lost. Saved payments and retained requests remain.",
    busyText: "Wait for the original refund result.",
  },
};

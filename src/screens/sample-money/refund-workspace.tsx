import { useMemo, useState } from "react";
import { formatPesos } from "../../money-book/money";
import { customerRefunds } from "../../money-book/views/refunds";
import { officeStyles } from "../../ui/frames/office-styles";
import { Words } from "../../ui/frames/words";
import { emptyRefundDraft, RefundForm } from "../../ui/kit/money/refund-form";
import { recordOptions } from "../../ui/kit/options";
import { SelectionField } from "../../ui/kit/selection-field";
import { useScheme } from "../../ui/theme/scheme";
import {
  receiptCustomers,
  sampleExpenseOffice,
  sampleExpenseOwner,
} from "../../workspaces/sample-money/fixtures";
import { ClearAction, Confirmation, SampleScreen } from "../sample-workspace/sample-screen";
import { workedOut } from "../sample-workspace/use-sample-book";
import { useSampleWorkspace } from "../sample-workspace/use-sample-workspace";
import { customerOf } from "./customer-field";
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
  const workspace = useSampleWorkspace({
    emptyDraft: emptyRefundDraft,
    kinds: isOwner ? ["record-refund"] : [],
    actor,
    reviewFailed: "Check the refund details.",
    onCleared: () => selectReceipt(""),
  });
  const { book, freeBook, original, reviewed, hasEntries, form, choose } = workspace;
  const { figures: refunds, failed } = useMemo(
    () => workedOut(() => freeBook && customerRefunds(freeBook, actor, customer)),
    [freeBook, actor, customer],
  );
  const refundable = refunds?.receipts.filter(({ origin, unapplied }) => origin === "cash" && unapplied > 0);
  const receipt = refundable?.find(({ id }) => id === receiptId);

  const chooseCustomer = () =>
    choose({
      title: "Choose refund customer",
      options: recordOptions(receiptCustomers),
      choose(chosen) {
        workspace.clear();
        selectCustomer(chosen);
      },
    });
  const chooseReceipt = () =>
    choose({
      title: "Choose original receipt",
      options: (refundable ?? []).map(({ id, reference, unapplied }) => ({
        value: id,
        label: `${reference} · ${formatPesos(unapplied)} available`,
      })),
      choose: selectReceipt,
    });
  const review = () =>
    workspace.review(({ method, total, date, note, ...entered }, request) => {
      if (!receipt || !method) return null;
      const refund = { totalRefundedPesos: total, paidDate: date, method, reason: note, ...entered };
      const source = { customerId: customer.id, receiptId: receipt.id };
      return {
        actor,
        receiptCustomer: customer,
        command: { kind: "record-refund", ...request, ...source, ...refund },
      };
    });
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
          <SelectionField
            label="Refund customer"
            icon="account-outline"
            value={customer.label}
            placeholder="Choose customer"
            disabled={hasEntries || reviewed !== null}
            onPress={chooseCustomer}
          />
          <RefundTotals value={refunds} />
        </>
      )}
      {refunds && !isOwner && <Words>Office read-only history. Only the Owner can record a refund.</Words>}
      {refunds && isOwner && !reviewed && (
        <>
          <SelectionField
            label="Refund receipt"
            icon="receipt-text-outline"
            value={receipt?.reference}
            placeholder="Choose original receipt"
            disabled={hasEntries}
            onPress={chooseReceipt}
          />
          {receipt ? (
            <>
              <Words>
                {`Already refunded: ${formatPesos(receipt.refunded)} · Available: ${formatPesos(receipt.unapplied)}`}
              </Words>
              <RefundForm entries={form.entries} choose={choose} review={review} />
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

/*
 * Lets the office apply a customer's saved receipts to that customer's charges. The settlement
 * worked out from freeBook fills the form, review turns the entries into a command, and the
 * confirmation shows that command beside the balances it would lead to. The workspace hook holds
 * the draft, the reviewed request and a retained original; the component itself keeps only the
 * chosen customer. Both sets of figures need freeBook, so balances vanish together when it is
 * withheld.
 */
import { useMemo, useState } from "react";
import { formatPesos, subtractCentavos } from "../../money-book/money";
import { customerSettlement, type CustomerSettlement } from "../../money-book/views/customer-settlement";
import { Words } from "../../ui/frames/words";
import { AllocationForm, emptyAllocationDraft } from "../../ui/kit/money/allocation-form";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { sampleExpenseOffice } from "../../workspaces/sample-money/fixtures";
import { bookAfter } from "../sample-workspace/book-after";
import { ClearAction, Confirmation, SampleScreen } from "../sample-workspace/sample-screen";
import { workedOut } from "../sample-workspace/use-sample-book";
import { useSampleWorkspace } from "../sample-workspace/use-sample-workspace";
import { AllocationCommandSummary } from "./allocation-command-summary";
import { CustomerField, customerOf } from "./customer-field";
import { referenceOf, SettlementSummary } from "./settlement-summary";

/** The office settles a customer's charges with what the customer has paid already. */
export function AllocationWorkspace() {
  const [customerId, selectCustomer] = useState("");
  const customer = customerOf(customerId);
  const workspace = useSampleWorkspace({
    emptyDraft: emptyAllocationDraft,
    kinds: ["allocate-receipt"],
    reviewFailed: "Check the application details.",
    // Turns to the customer of the saved command. After a retained request is continued, that may
    // not be the customer on display.
    onSaved: ({ command }) => selectCustomer(command.customerId),
  });
  const { book, freeBook, original, reviewed, isStale, form } = workspace;
  // The settlement and the receipt names are worked out in one go, so they belong to the same
  // book. The names are keyed by receipt id for the form.
  const { figures, failed } = useMemo(
    () =>
      workedOut(() => {
        // Null means that there is nothing to show yet, which is not the same as failed.
        if (!freeBook) return null;
        const settlement = customerSettlement(freeBook, sampleExpenseOffice, customer);
        const references = settlement.receipts.map(({ id }) => [id, referenceOf(freeBook, id)]);
        return { settlement, references: Object.fromEntries(references) };
      }),
    [freeBook, customer],
  );
  // Previews the save by settling the book anew with the reviewed request added, so the preview
  // follows the same rules as the real balances. A stale review gives no preview, and the screen
  // then falls back to the form.
  const { figures: after } = useMemo(
    () =>
      workedOut(() =>
        freeBook && reviewed && !isStale
          ? customerSettlement(bookAfter(freeBook, reviewed), sampleExpenseOffice, customer)
          : null,
      ),
    [freeBook, reviewed, isStale, customer],
  );

  // Builds the request from the draft and the figures on display. It has to run while freeBook is
  // there, as the charge and its trip are looked up anew, not taken from the draft.
  const review = () =>
    workspace.review(({ receiptId, chargeId, total, note, reviewed: isChecked }, request) => {
      if (!freeBook || !figures) return null;
      // The settlement knows the charge's version and whether it is an opening debt; the book's
      // own charge knows the trip it came from. The book may hold no charges at all, hence the
      // optional call.
      const charge = figures.settlement.charges.find(({ id }) => id === chargeId);
      const sheet = freeBook.charges?.find(({ id }) => id === chargeId);
      // An opening debt passes without a charge in the book. For other charges both lookups must
      // succeed, since the request would otherwise lack its trip.
      if (!charge || (!charge.opening && !sheet)) throw new Error("Choose a saved charge.");
      // The expected version records which state of the charge these entries were reviewed
      // against.
      const pair = { receiptId, chargeId, customerId: customer.id, expectedChargeVersion: charge.version };
      return {
        actor: sampleExpenseOffice,
        receiptCustomer: customer,
        // An opening debt comes from no trip.
        ...(sheet && { chargeTrip: sheet.source }),
        command: {
          kind: "allocate-receipt",
          ...request,
          ...pair,
          totalAppliedPesos: total,
          note,
          reviewed: isChecked,
        },
      };
    });
  // The original is described from book, because it must be readable while freeBook is withheld.
  // Below, the confirmation needs both reviewed and after; if only after is missing, the form
  // returns with its entries and a notice says why.
  return (
    <SampleScreen
      workspace={workspace}
      words={WORDS}
      original={book && original && <AllocationCommandSummary book={book} command={original.command} />}
      unreadable={
        failed
          ? "Balances could not be safely calculated. Preserve this installation and read local records."
          : ""
      }
    >
      {freeBook && reviewed && !after && (
        <Words>Balances changed. Review the application again before saving.</Words>
      )}
      {freeBook && figures && (
        <>
          <CustomerField
            {...{ workspace, customer }}
            words={WORDS.customer}
            showsIds
            select={selectCustomer}
          />
          {!canApply(figures.settlement) ? (
            <Words>
              Save a verified receipt and a charge for this same customer before applying payment.
            </Words>
          ) : reviewed && after ? (
            <Confirmation workspace={workspace} words={WORDS.confirmation}>
              <AllocationCommandSummary book={freeBook} command={reviewed.command} />
              <AfterSave before={figures.settlement} after={after} />
            </Confirmation>
          ) : (
            <AllocationForm
              {...form}
              value={figures.settlement}
              references={figures.references}
              review={review}
            />
          )}
          <ClearAction workspace={workspace}>Clear unsaved application</ClearAction>
          <SettlementSummary book={freeBook} settlement={figures.settlement} />
        </>
      )}
    </SampleScreen>
  );
}

/**
 * Needs both sides: a customer with a receipt but no charge gets the hint instead of the form, and
 * so does the reverse.
 */
const canApply = ({ receipts, charges }: CustomerSettlement) => receipts.length > 0 && charges.length > 0;

/**
 * What is applied is a sum for the whole customer, so the addition is a difference: 500 after less
 * 300 before gives ₱200. The other two lines are the customer's balances as they would stand.
 */
function AfterSave({ before, after }: { before: CustomerSettlement; after: CustomerSettlement }) {
  return (
    <>
      <AmountLine label="Additional payment applied: ">
        {formatPesos(subtractCentavos(after.applied, before.applied))}
      </AmountLine>
      <AmountLine label="Outstanding after: ">{formatPesos(after.outstanding)}</AmountLine>
      <AmountLine label="Unapplied after: ">{formatPesos(after.unapplied)}</AmountLine>
    </>
  );
}

/**
 * Declared below the component but read only when it renders, by which time the module has loaded.
 * The customer and confirmation parts are also handed on separately.
 */
const WORDS = {
  title: "Payment allocation",
  subtitle: "Match existing payments to customer trip charges",
  notice: {
    title: "Local office sample",
    text: "Synthetic saved receipts and charges only. No bank access, refund, new collection or live financial posting.",
  },
  customer: { label: "Balance customer", title: "Choose sample balance customer" },
  confirmation: {
    title: "Confirm payment application?",
    confirm: "Confirm payment application",
    back: "Back to application",
  },
  retained: {
    elsewhere: "Resolve the retained request in its original workspace first.",
    continue: "Continue original payment application",
  },
  leave: {
    title: "Leave payment allocation?",
    text: "Unsaved entries will be lost. Retained requests and saved history remain.",
    busyText: "Wait for the original application result.",
  },
};

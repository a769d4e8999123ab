/*
 * Lets the owner write off part of a customer's charge or reverse an earlier write-off, and shows
 * the office the same history read-only. Customer, action, charge and write-off are held as ids
 * and looked up again in the current view on each render. Review turns the selection and the
 * form's entries into an event, the confirmation previews it, and the shared sample workspace
 * handles submission and unresolved requests. The choices depend on each other in that order, so
 * changing an earlier one clears the later ones.
 */
import { useMemo, useState } from "react";
import { formatPesos } from "../../money-book/money";
import { customerWriteOffs } from "../../money-book/views/write-offs";
import { Card } from "../../ui/frames/card";
import { officeStyles } from "../../ui/frames/office-styles";
import { Words } from "../../ui/frames/words";
import { optionsOf } from "../../ui/kit/choices/options";
import { chargeName } from "../../ui/kit/money/allocation-form";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { emptyWriteOffDraft, WriteOffForm } from "../../ui/kit/money/write-off-form";
import { useScheme } from "../../ui/theme/scheme";
import { sampleExpenseOffice, sampleExpenseOwner } from "../../workspaces/sample-money/fixtures";
import { SourceAmount } from "../money/source-amount";
import { ClearAction, Confirmation, SampleScreen } from "../sample-workspace/sample-screen";
import { SubjectField } from "../sample-workspace/subject-field";
import { workedOut } from "../sample-workspace/use-sample-book";
import { useSampleWorkspace } from "../sample-workspace/use-sample-workspace";
import { CustomerField, customerOf } from "./customer-field";
import { WriteOffConfirmation, WriteOffHistory } from "./write-off-summaries";

/** The owner gives up what customers won't pay, and takes that back. The office reads it. */
export function WriteOffWorkspace({ owner }: { owner: boolean }) {
  useScheme();
  // One actor serves for both reading the view and signing the event, so what is shown and what is
  // submitted come from the same person.
  const actor = owner ? sampleExpenseOwner : sampleExpenseOffice;
  const [customerId, selectCustomer] = useState("");
  const customer = customerOf(customerId);
  const [action, selectAction] = useState<keyof typeof ACTIONS>("writeoff");
  const [chargeId, selectCharge] = useState("");
  const [writeOffId, selectWriteOff] = useState("");
  // The office passes no kinds, so this screen has no request of its own to settle there; a
  // retained one is left to the owner's workspace.
  const workspace = useSampleWorkspace({
    emptyDraft: emptyWriteOffDraft,
    kinds: owner ? ["record-writeoff", "reverse-writeoff"] : [],
    actor,
    reviewFailed: "Check the adjustment details.",
    // A write-off that was just reversed is no longer active and can't stay selected. The charge
    // is kept, so its new balance shows at once.
    onSaved: () => selectWriteOff(""),
  });
  // The retained original is previewed against book, while the view, the review and the
  // confirmation need freeBook.
  const { book, freeBook, original, reviewed, form } = workspace;
  // Without a free book the view is empty and the fields, balances and history are hidden. A
  // failed calculation hides them too, but also raises the unreadable message.
  const { figures: view, failed } = useMemo(
    () => workedOut(() => freeBook && customerWriteOffs(freeBook, actor, customer)),
    [freeBook, actor, customer],
  );
  const reversing = action === "reverse";
  // Looked up again instead of stored, so its due amount and version are current after each save.
  // An id that isn't in the view gives undefined, which hides the form.
  const charge = view?.charges.find(({ id }) => id === chargeId);
  // Only write-offs of the chosen charge with something still active can be reversed; a fully
  // reversed one drops out.
  const active =
    view?.writeOffs.filter((each) => each.chargeId === chargeId && each.activeCentavos > 0) ?? [];
  // Searching the active list means that a stale id counts as no choice.
  const writeOff = active.find(({ id }) => id === writeOffId);

  // A write-off belongs to one charge, so it can't outlive a change of charge. Called with an
  // empty id, this clears both.
  function chooseCharge(chosen: string) {
    selectCharge(chosen);
    selectWriteOff("");
  }
  // Total is split off from the other entries because only a new write-off carries it; a reversal
  // names a write-off instead.
  const review = () =>
    workspace.review(({ total, ...entered }, request) => {
      // Without a complete selection there is no event to build. A reversal needs both the charge
      // and one of its active write-offs.
      if (!charge || (reversing && !writeOff)) return null;
      // Searches the book's own charges and not the view's, because the view also lists the
      // opening debt, which finds no match here.
      const sheet = freeBook?.charges?.find(({ id }) => id === chargeId);
      // Ties the request to the version of the charge that the owner was looking at.
      const source = { customerId: customer.id, chargeId, expectedChargeVersion: charge.version };
      const adjustment = { ...request, ...source, ...entered };
      // The command gets the new running total, not the increase: to write off another ₱7,000 on
      // top of ₱1,000, the owner enters 8000.
      return {
        actor,
        receiptCustomer: customer,
        // An opening debt comes from no trip.
        ...(sheet && { chargeTrip: sheet.source }),
        command: reversing
          ? { kind: "reverse-writeoff", ...adjustment, writeOffId }
          : { kind: "record-writeoff", ...adjustment, totalWrittenOffPesos: total },
      };
    });
  // Entry fields and history give way to the confirmation while an event is under review, so the
  // selection can't change beneath it. The history is keyed by customer: another customer mounts a
  // new list, which starts at its first page instead of keeping the old page number.
  return (
    <SampleScreen
      workspace={workspace}
      words={owner ? WORDS : { ...WORDS, title: "Write-off history" }}
      messageStyle={officeStyles.body}
      original={book && original && <WriteOffConfirmation book={book} event={original} />}
      unreadable={failed ? "Adjustment history could not be safely read. Preserve this installation." : ""}
      refusal={form.error}
    >
      {view && (
        <>
          <CustomerField
            {...{ workspace, customer }}
            words={WORDS.customer}
            select={(chosen) => {
              // Charges belong to a customer, so the old charge and write-off are dropped together
              // with the old customer.
              selectCustomer(chosen);
              chooseCharge("");
            }}
          />
          <Card>
            <SourceAmount label="Outstanding: ">{formatPesos(view.outstanding)}</SourceAmount>
            <AmountLine label="Active written-off: ">{formatPesos(view.writtenOff)}</AmountLine>
            <AmountLine label="Unapplied funds unchanged: ">{formatPesos(view.unapplied)}</AmountLine>
          </Card>
        </>
      )}
      {view && !owner && <Words>Office read-only history. Only the Owner approves adjustments.</Words>}
      {view && owner && !reviewed && (
        <>
          <SubjectField
            workspace={workspace}
            label="Adjustment action"
            icon="book-open-outline"
            value={ACTIONS[action]}
            placeholder="Choose action"
            title="Choose adjustment action"
            options={optionsOf(ACTIONS)}
            select={(chosen) => {
              // The cast holds because the options are made from the keys of ACTIONS.
              selectAction(chosen as keyof typeof ACTIONS);
              // The two actions offer different charges: recording needs an amount due, reversing
              // needs an amount written off. A ₱12,000 charge with ₱4,000 applied and ₱8,000
              // written off has nothing due, so it is offered only for reversal.
              chooseCharge("");
            }}
          />
          <SubjectField
            workspace={workspace}
            label="Adjustment charge"
            icon="receipt-text-outline"
            value={charge && chargeName(charge)}
            placeholder="Choose original charge"
            title="Choose adjustment charge"
            options={view.charges
              .filter(({ writtenOff, due }) => (reversing ? writtenOff : due) > 0)
              .map((each) => ({
                value: each.id,
                label: `${chargeName(each)} · Due ${formatPesos(each.due)}`,
              }))}
            select={chooseCharge}
          />
          {charge ? (
            <Words>
              {`This charge: ${formatPesos(charge.total)} · Applied: ${formatPesos(charge.applied)} · Written off: ${formatPesos(charge.writtenOff)}`}
            </Words>
          ) : (
            <Words>
              Choose an original charge with an outstanding balance, or reverse an active write-off.
            </Words>
          )}
          {charge && reversing && (
            <SubjectField
              workspace={workspace}
              label="Original write-off"
              icon="undo"
              value={writeOff?.reference}
              placeholder="Choose active write-off"
              title="Choose active write-off"
              options={active.map(({ id, reference, activeCentavos }) => ({
                value: id,
                label: `${reference} · ${formatPesos(activeCentavos)}`,
              }))}
              select={selectWriteOff}
            />
          )}
          {charge && (!reversing || writeOff) && (
            <WriteOffForm entries={form.entries} reversing={reversing} review={review} />
          )}
        </>
      )}
      {freeBook && view && reviewed && (
        <Confirmation workspace={workspace} words={WORDS.confirmation}>
          <WriteOffConfirmation book={freeBook} event={reviewed} />
        </Confirmation>
      )}
      {view && <ClearAction workspace={workspace}>Clear unsaved adjustment</ClearAction>}
      {view && !reviewed && <WriteOffHistory key={customer.id} value={view} />}
    </SampleScreen>
  );
}

/**
 * The keys are the values held in the action state, and the texts serve as both the option labels
 * and the field's value. Renaming the reverse key also means changing the comparison that sets
 * reversing.
 */
const ACTIONS = { writeoff: "Record a write-off", reverse: "Reverse a write-off" };

/**
 * The office view reuses all of these words and replaces only the title, so any other change here
 * shows on both screens.
 */
const WORDS = {
  title: "Customer write-offs",
  subtitle: "Owner decisions, original evidence and linked corrections",
  notice: {
    title: "Local adjustment sample",
    text: "Synthetic records only. No live posting, money transfer or tax treatment. Write-offs change receivables; they do not change trip revenue, collections, cash or expenses.",
  },
  customer: { label: "Adjustment customer", title: "Choose adjustment customer" },
  confirmation: {
    title: "Approve adjustment?",
    confirm: "Approve adjustment",
    back: "Back to adjustment entry",
  },
  retained: {
    hidden: "A retained request needs its original workspace. Details are hidden here.",
    elsewhere: "Resolve this request in its original workspace.",
    continue: "Continue original adjustment",
  },
  leave: {
    title: "Leave adjustments?",
    text: "Unsaved details will be lost. Saved and retained records remain.",
    busyText: "Wait for the original adjustment result.",
  },
};

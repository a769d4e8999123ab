/*
 * Runs the reimbursement screen for two roles: the office chooses a driver and an expense, enters
 * a payment, reviews and confirms it, while a driver only reads. `useSampleWorkspace` supplies the
 * book, the draft, and the reviewed and retained requests. The choices are kept here as ids, and
 * the payables are derived again whenever the book, actor or driver changes. A payment goes from
 * the form to `review`, which builds its command, and from there to the confirmation card.
 */
import { useMemo, useState } from "react";
import { formatPesos } from "../../money-book/money";
import { driverReimbursements } from "../../money-book/views/reimbursements";
import { AlertText } from "../../ui/frames/alert-text";
import { officeStyles } from "../../ui/frames/office-styles";
import { Heading, Words } from "../../ui/frames/words";
import { emptyReimbursementDraft, ReimbursementForm } from "../../ui/kit/money/reimbursement-form";
import { useScheme } from "../../ui/theme/scheme";
import { sampleExpenseDriver, sampleExpenseOffice } from "../../workspaces/sample-money/fixtures";
import { ClearAction, Confirmation, SampleScreen } from "../sample-workspace/sample-screen";
import { SubjectField } from "../sample-workspace/subject-field";
import { workedOut } from "../sample-workspace/use-sample-book";
import { useSampleWorkspace } from "../sample-workspace/use-sample-workspace";
import { ReimbursementConfirmation } from "./reimbursement-confirmation";
import { ReimbursementHistory, ReimbursementTotals } from "./reimbursement-summaries";
import { driverOptions, useMoneyDriver } from "./use-money-driver";

export interface ReimbursementWorkspaceProps {
  mode: "office" | "driver";
  /** The personal expense that the office opens first. */
  initialSourceId?: string | undefined;
}

/** The office records what it paid back to drivers for their own expenses. Drivers read their part. */
export function ReimbursementWorkspace({ mode, initialSourceId }: ReimbursementWorkspaceProps) {
  useScheme();
  const isOffice = mode === "office";
  const actor = isOffice ? sampleExpenseOffice : sampleExpenseDriver;
  const [chosenId, selectDriver] = useState("");
  // The link only sets the starting value: React ignores it on later renders, so a changed
  // `initialSourceId` doesn't move the choice.
  const [expenseId, selectExpense] = useState(initialSourceId ?? "");
  // Drivers pass no kinds of request, as their screen has no form to submit one from.
  const workspace = useSampleWorkspace({
    emptyDraft: emptyReimbursementDraft,
    kinds: isOffice ? ["record-reimbursement"] : [],
    actor,
    reviewFailed: "Check the reimbursement details.",
    // The chosen expense lives outside the draft, so it has to be dropped here when the draft is
    // cleared. Otherwise the form would stay open on it.
    onCleared: () => selectExpense(""),
  });
  // Balances are drawn from `freeBook` and the retained request's own card from `book`. While a
  // request is unresolved, the card can thus be shown without payables that the request may
  // change.
  const { book, freeBook, original, reviewed, form } = workspace;
  const { driver, isMissing } = useMoneyDriver({
    book: freeBook,
    view: "reimbursement",
    sourceId: initialSourceId,
    chosenId,
  });
  // The payables are `null` without a free book or a driver, and the parts of the screen that need
  // them then disappear. A failure to work them out arrives as `failed` and becomes the unreadable
  // message below. Both possible actors are fixed objects from the fixtures, so `actor` doesn't
  // cause needless work as a dependency.
  const { figures: payables, failed } = useMemo(
    () => workedOut(() => (freeBook && driver ? driverReimbursements(freeBook, actor, driver) : null)),
    [freeBook, actor, driver],
  );
  // Searches every approved expense, not just those with something remaining. A link to a paid-off
  // expense therefore still finds it, and the screen can say that it is fully reimbursed. Looking
  // it up on each render also gives the figures of the present book after a save.
  const expense = payables?.expenses.find(({ id }) => id === expenseId);

  // Turns the draft into the event to be confirmed. The form's `total` and `date` get the names
  // that the command uses, and its other fields pass through unchanged in `entered`.
  const review = () =>
    workspace.review(({ method, total, date, ...entered }, request) => {
      // All three are needed for a complete command, so a missing one gives `null` instead of a
      // partial request.
      if (!driver || !expense || !method) return null;
      // The version is that of the expense as reviewed. It ties the request to the state that the
      // office saw, even if other payments are saved before it is confirmed.
      const source = { driverId: driver.id, expenseId, expectedExpenseVersion: expense.version };
      // The command carries the total to date and not the new amount. With ₱400.00 already paid
      // back, another ₱600.00 is sent as a total of 1000.
      const payment = { totalReimbursedPesos: total, paidDate: date, method, ...entered };
      return {
        actor,
        cashDriver: driver,
        command: { kind: "record-reimbursement", ...request, ...source, ...payment },
      };
    });
  // During a review the expense field, the form and the history give way to the confirmation,
  // while the totals stay. The history is keyed by driver, so another driver's lists are mounted
  // afresh and don't open on the page reached in the former's.
  return (
    <SampleScreen
      workspace={workspace}
      words={isOffice ? WORDS : { ...WORDS, title: "Your reimbursements" }}
      messageStyle={officeStyles.body}
      original={book && original && <ReimbursementConfirmation book={book} event={original} />}
      unreadable={failed ? "Reimbursement records could not be safely read. Preserve this installation." : ""}
      refusal={form.error}
    >
      {isMissing && (
        <AlertText style={officeStyles.body}>
          The selected personal expense is unavailable. Return to current money records.
        </AlertText>
      )}
      {payables && driver && !isOffice && <Heading>{driver.label}</Heading>}
      {payables && driver && isOffice && (
        <SubjectField
          workspace={workspace}
          label="Reimbursement driver"
          icon="account-outline"
          value={driver.label}
          placeholder="Choose driver"
          title="Choose reimbursement driver"
          options={driverOptions}
          select={(chosen) => {
            selectDriver(chosen);
            // The expense belongs to the former driver. Its id would match nothing in the new
            // driver's list, but would bring the old choice back on a return to the former.
            selectExpense("");
          }}
        />
      )}
      {payables && <ReimbursementTotals value={payables} />}
      {payables && isOffice && !reviewed && (
        <>
          <SubjectField
            workspace={workspace}
            label="Personal expense"
            icon="receipt-text-outline"
            value={expense?.description}
            placeholder="Choose approved expense"
            title="Choose approved personal expense"
            options={payables.expenses
              .filter(({ remaining }) => remaining > 0)
              .map(({ id, tripId, description, remaining }) => ({
                value: id,
                label: `${tripId} · ${description} · ${formatPesos(remaining)} payable`,
              }))}
            select={selectExpense}
          />
          {!expense && (
            <Words>Choose an approved personal expense with a remaining payable to record a payment.</Words>
          )}
          {expense && (
            <Words>
              {`Already reimbursed: ${formatPesos(expense.paid)} · Remaining: ${formatPesos(expense.remaining)}`}
            </Words>
          )}
          {expense?.remaining === 0 && (
            <Words>This expense is fully reimbursed. No remaining payment to record.</Words>
          )}
          {expense && expense.remaining > 0 && (
            <ReimbursementForm entries={form.entries} choose={form.choose} review={review} />
          )}
        </>
      )}
      {freeBook && payables && reviewed && (
        <Confirmation workspace={workspace} words={WORDS.confirmation}>
          <ReimbursementConfirmation book={freeBook} event={reviewed} />
        </Confirmation>
      )}
      {payables && <ClearAction workspace={workspace}>Clear unsaved reimbursement</ClearAction>}
      {payables && !reviewed && <ReimbursementHistory key={driver?.id} value={payables} />}
    </SampleScreen>
  );
}

/**
 * Both modes share these words, except that drivers get a title of their own. The constant can
 * stand below the component because it is only read on rendering, after the module has been
 * evaluated.
 */
const WORDS = {
  title: "Driver reimbursements",
  subtitle: "Personal expenses, verified payments and what remains payable",
  notice: {
    title: "Local reimbursement sample",
    text: "Synthetic records only. No upload, live financial posting or money transfer. Personal reimbursements remain separate from company cash held by the driver.",
  },
  reading: "Reading reimbursements…",
  saving: "Recording original reimbursement…",
  records: "reimbursement",
  confirmation: {
    title: "Confirm reimbursement?",
    confirm: "Confirm reimbursement",
    back: "Back to payment entry",
  },
  retained: {
    hidden: "A retained request needs recovery in its original workspace. Reimbursement details are hidden.",
    elsewhere: "Open the original workspace to resolve the request. No payment is resent here.",
    continue: "Continue original reimbursement",
  },
  leave: {
    title: "Leave reimbursements?",
    text: "Unsaved details will be lost. Saved payments and retained requests remain.",
    busyText: "Wait for the original reimbursement result.",
  },
};

/*
 * Shows the company cash held by one driver, and lets the office record advances, handovers,
 * counts and paid expenses. useMoneyDriver settles whose cash it is, driverCashBalance works out
 * the position from freeBook, and review turns the draft into a command. The confirmation then
 * shows the position with that command added. In driver mode the same parts only display, with
 * other words and no form.
 */
import { useMemo, useState } from "react";
import { formatPesos, plainPesos } from "../../money-book/money";
import { driverCashBalance, type DriverCashPosition } from "../../money-book/views/driver-cash";
import { AlertText } from "../../ui/frames/alert-text";
import { Heading, Words } from "../../ui/frames/words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { CashCommandSummary } from "../../ui/kit/money/cash-command-summary";
import { CashForm, emptyCashDraft } from "../../ui/kit/money/cash-form";
import { CashSummary } from "../../ui/kit/money/cash-summary";
import { sampleExpenseDriver, sampleExpenseOffice } from "../../workspaces/sample-money/fixtures";
import { bookAfter } from "../sample-workspace/book-after";
import { ClearAction, Confirmation, SampleScreen } from "../sample-workspace/sample-screen";
import { SubjectField } from "../sample-workspace/subject-field";
import { workedOut } from "../sample-workspace/use-sample-book";
import { useSampleWorkspace } from "../sample-workspace/use-sample-workspace";
import { driverOptions, useMoneyDriver } from "./use-money-driver";

export interface CashWorkspaceProps {
  /**
   * Decides who reads the cash, which commands can be made, which words appear and whether there
   * is a form.
   */
  mode: "office" | "driver";
  /** The cash record whose driver is shown first. */
  initialSourceId?: string | undefined;
}

/** The office records what happened to the company's cash with a driver. Drivers read their own. */
export function CashWorkspace({ mode, initialSourceId }: CashWorkspaceProps) {
  const isOffice = mode === "office";
  // The same actor reads the balances and signs the commands, so both are judged by one role.
  const actor = isOffice ? sampleExpenseOffice : sampleExpenseDriver;
  const [chosenId, selectDriver] = useState("");
  const workspace = useSampleWorkspace({
    emptyDraft: emptyCashDraft,
    kinds: isOffice ? ["record-driver-cash"] : [],
    reviewFailed: "Check the cash details.",
    // After a save the screen turns to the driver of that record, which matters when a retained
    // one is continued after the screen opened on someone else.
    onSaved: ({ command }) => selectDriver(command.driverId),
  });
  const { book, freeBook, original, reviewed, isStale, form } = workspace;
  // The driver can be absent, as when a link names an unknown record. No position is worked out
  // then, and the alert stands alone.
  const { driver, isMissing } = useMoneyDriver({
    book: freeBook,
    view: "cash",
    sourceId: initialSourceId,
    chosenId,
  });
  // Null without a book or a driver; failed is kept for a calculation that went wrong.
  const { figures: cash, failed } = useMemo(
    () => workedOut(() => (freeBook && driver ? driverCashBalance(freeBook, actor, driver) : null)),
    [freeBook, actor, driver],
  );
  // Adds the reviewed record to the book and works out the position again. A stale review gives
  // null, which brings the form back in place of the confirmation.
  const { figures: after } = useMemo(
    () =>
      workedOut(() =>
        freeBook && driver && reviewed && !isStale
          ? driverCashBalance(bookAfter(freeBook, reviewed), actor, driver)
          : null,
      ),
    [freeBook, actor, driver, reviewed, isStale],
  );

  const review = () =>
    workspace.review(({ action, amount, date, reference, note, verified, expenseId }, request) => {
      // No request is made before a kind of record is chosen or while there is no position to
      // check it against.
      if (!cash || !driver || !action) return null;
      const evidence = { occurredDate: date, reference, note, verified };
      // The shared part of each command. The const assertion keeps kind a literal, as the
      // command's type requires.
      const command = { kind: "record-driver-cash", ...request, driverId: driver.id, ...evidence } as const;
      // Advances, handovers and counts take the amount as typed.
      if (action !== "expense") {
        return {
          actor,
          cashDriver: driver,
          command: { ...command, action, amountPesos: amount },
        };
      }
      // Searched among the expenses that still wait for payment, so one that was paid meanwhile is
      // not found and the review fails.
      const expense = cash.unverifiedExpenses.find(({ id }) => id === expenseId);
      if (!expense) throw new Error("Choose an approved company-cash expense.");
      // The version ties the payment to the expense as it was read. The amount below is the
      // expense's own, so ₱150 is paid whole as "150.00".
      const paid = { expenseId, expectedExpenseVersion: expense.version };
      return {
        actor,
        cashDriver: driver,
        command: { ...command, action, amountPesos: plainPesos(expense.amountCentavos), ...paid },
      };
    });
  // The retained original is described from book, which can be there while freeBook is not.
  // Confirmation and form exclude each other through after. If a review has gone stale, the office
  // sees the form again, entries kept, with a notice beneath.
  return (
    <SampleScreen
      workspace={workspace}
      words={isOffice ? WORDS : { ...WORDS, ...DRIVER_WORDS }}
      original={
        book &&
        original && (
          <CashCommandSummary command={original.command} driver={original.cashDriver!} book={book} />
        )
      }
      unreadable={
        failed
          ? "Cash history could not be safely read. Preserve this installation and read local records."
          : ""
      }
    >
      {isMissing && (
        <AlertText>The selected cash source is unavailable. Return to current money records.</AlertText>
      )}
      {cash && driver && !isOffice && <Heading>{driver.label}</Heading>}
      {cash && driver && isOffice && (
        <SubjectField
          workspace={workspace}
          label="Cash driver"
          icon="account-outline"
          value={driver.label}
          placeholder="Choose driver"
          title="Choose sample driver"
          options={driverOptions}
          select={selectDriver}
        />
      )}
      {book && driver && reviewed && after && (
        <Confirmation workspace={workspace} words={WORDS.confirmation}>
          <CashCommandSummary command={reviewed.command} driver={driver} book={book} />
          <CashAfter cash={after} isCount={reviewed.command.action === "count"} />
        </Confirmation>
      )}
      {cash && isOffice && !after && (
        <>
          <CashForm {...form} expenses={cash.unverifiedExpenses} review={review} />
          {reviewed && <Words>Records changed. Review the cash entry again before saving.</Words>}
        </>
      )}
      {cash && <ClearAction workspace={workspace}>Clear unsaved cash entry</ClearAction>}
      {cash && book && <CashSummary value={cash} book={book} />}
    </SampleScreen>
  );
}

/**
 * Describes the position as it would stand after the save. For a count it reads the last entry of
 * counts: 960 counted against 1,000 tracked shows -₱40.00. Without a count the difference falls
 * back to 0. A balance below zero is still shown, with a warning, and doesn't block the
 * confirmation.
 */
function CashAfter({ cash, isCount }: { cash: DriverCashPosition; isCount: boolean }) {
  return (
    <>
      <AmountLine label="Tracked balance after: ">{formatPesos(cash.balance)}</AmountLine>
      {isCount && (
        <AmountLine label="Count difference: ">
          {formatPesos(cash.counts.at(-1)?.discrepancyCentavos ?? 0)}
        </AmountLine>
      )}
      {cash.balance < 0 && <AlertText>Negative recorded balance · Needs review.</AlertText>}
    </>
  );
}

/**
 * Kept apart because both sets of words need it. Spreading one set over the other replaces
 * retained as a whole, so the driver's version has to repeat these lines.
 */
const RETAINED = {
  elsewhere: "Office must resolve the retained request in its original workspace.",
  continue: "Continue original cash record",
};

/**
 * The office's words, and the base for the driver's. A key that DRIVER_WORDS lacks, such as the
 * notice or the leave text, shows the same in both modes.
 */
const WORDS = {
  title: "Driver cash review",
  subtitle: "Verify actual cash, preserve every record",
  notice: {
    title: "Local cash sample",
    text: "Synthetic records only. No upload, money transfer or live financial posting. Personal expenses and customer bank receipts do not change driver cash here.",
  },
  reading: "Reading cash records…",
  saving: "Saving original cash record…",
  confirmation: {
    title: "Confirm cash record?",
    confirm: "Confirm cash record",
    back: "Back to cash entry",
  },
  retained: RETAINED,
  leave: {
    title: "Leave driver cash?",
    text: "Unsaved entries will be lost. Saved records and retained requests remain.",
    busyText: "Wait for the original cash record result.",
  },
};

/**
 * Laid over WORDS in driver mode. Only these keys differ, and hidden, which the office has no use
 * for, explains why the balances are gone. It must stay below RETAINED, which is read as soon as
 * the module loads.
 */
const DRIVER_WORDS = {
  title: "Your cash",
  subtitle: "Your recorded sample cash and count differences",
  retained: { ...RETAINED, hidden: "Office recovery is pending. Cash balances are hidden." },
};

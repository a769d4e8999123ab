/*
 * Divides an approved fuel expense among trips with one command. The chosen expense is kept in
 * state and the lines and note in the draft; review turns them into a command, and the
 * confirmation shows it together with the balance that would remain. The form and the confirmation
 * take turns, and both need room: money that is not yet allocated and a trip without an active
 * line. The source can't be changed while there are entries or a review, because the lines were
 * written for that one expense.
 */
import { useState } from "react";
import type { CommandKind } from "../../money-book/model/commands";
import type { ExpenseRecord } from "../../money-book/model/records";
import { formatPesos, parsePesos, subtractCentavos, sumCentavos } from "../../money-book/money";
import { fuelSplitAction, type FuelSplitFields } from "../../requests/source-actions/fuel";
import { AlertText } from "../../ui/frames/alert-text";
import { Card } from "../../ui/frames/card";
import { Line, Note, Words } from "../../ui/frames/words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { FuelForm } from "../../ui/kit/money/fuel-form";
import { expenseTrip, sampleExpenseOffice } from "../../workspaces/sample-money/fixtures";
import { ClearAction, Confirmation, SampleScreen } from "../sample-workspace/sample-screen";
import { tripOptions } from "../sample-workspace/trip-options";
import { workedOut } from "../sample-workspace/use-sample-book";
import { useSampleWorkspace } from "../sample-workspace/use-sample-workspace";
import { ExpenseSummary } from "./expense-summary";
import { FuelSourceField, MissingSource, useFuelSources } from "./fuel-source";
import { FuelCommandSummary, FuelHistory, FuelSummary } from "./fuel-summaries";

/** The office gives each trip its part of an approved fuel expense. */
export function FuelWorkspace({ initialSourceId = "" }: { initialSourceId?: string | undefined }) {
  const [sourceId, selectSource] = useState(initialSourceId);
  const workspace = useSampleWorkspace({
    emptyDraft: () => fuelSplitAction.empty,
    kinds: ["allocate-fuel"],
    reviewFailed: "Check the allocation details.",
    // A row with both fields blank doesn't count as an entry. A draft with one blank row and no
    // note leaves the source field open, while a single typed digit or a chosen trip locks it.
    hasEntries: ({ lines, note }: FuelSplitFields) =>
      note !== "" || lines.some(({ tripId, amountPesos }) => tripId !== "" || amountPesos !== ""),
    // Continuing a retained allocation can save a split of another expense than the one on the
    // screen, so the selection moves to the expense of the command.
    onSaved: ({ command }) => selectSource(command.expenseId),
  });
  const { book, original, reviewed, isOpen, hasEntries, form, choose } = workspace;
  const { entries } = form;
  const { sources, source, split, unreadable } = useFuelSources(book, sourceId);
  // A trip with an active line from this expense isn't offered again, and it comes back once that
  // line is reversed. Without a split all trips pass the filter, but then hasRoom is false and the
  // form isn't shown.
  const freeTrips = tripOptions.filter(
    ({ value }) => !split?.activeLines.some(({ tripId }) => tripId === value),
  );
  // Both limits matter, and the words shown in place of the form depend on which one was reached.
  // With 0 centavos left the expense is fully allocated; with 40000 left and no free trip, the
  // balance stays visible but can't be given out here.
  const hasRoom = split !== null && split.remainingCentavos > 0 && freeTrips.length > 0;

  // Prepares the command for the confirmation without saving it.
  const review = () =>
    workspace.review(({ lines, note }, { requestId }) => {
      if (!source) return null;
      // The command names the version that this split was based on, and the summary shows it to
      // the user.
      const { id: expenseId, version: expectedVersion } = source;
      // The trips are looked up from the same lines that go into the command, so there is one for
      // each line, in the same order.
      return {
        actor: sampleExpenseOffice,
        allocationTrips: lines.map(({ tripId }) => expenseTrip(tripId)),
        command: { kind: "allocate-fuel", requestId, expenseId, expectedVersion, lines, note },
      };
    });
  return (
    <SampleScreen
      workspace={workspace}
      words={WORDS}
      head={<MissingSource isMissing={initialSourceId !== "" && book !== null && !source} />}
      original={original && <FuelCommandSummary command={original.command} />}
      unreadable={unreadable}
    >
      {book && (
        <FuelSourceField
          {...{ sources, source, choose }}
          words={WORDS.source}
          disabled={!isOpen || hasEntries || reviewed !== null}
          select={(id) => {
            // Even without entries there can be a refusal, which was about the expense before.
            workspace.clear();
            selectSource(id);
          }}
        />
      )}
      {source && (
        <Card>
          <ExpenseSummary record={source} />
        </Card>
      )}
      {source && split && (
        <>
          <FuelSummary record={source} />
          {!hasRoom && (
            <Words>
              {split.remainingCentavos === 0
                ? "Fully allocated · No remaining balance"
                : "No unused sample trips remain for this source. Keep the remaining balance visible; corrections are not available here."}
            </Words>
          )}
          {hasRoom && reviewed && (
            <Confirmation workspace={workspace} words={WORDS.confirmation}>
              <FuelCommandSummary command={reviewed.command} />
              <AfterSave source={source} split={split} lines={reviewed.command.lines} />
            </Confirmation>
          )}
          {hasRoom && !reviewed && (
            <FuelForm
              entries={entries}
              trips={freeTrips}
              allocated={split.activeLines.length}
              disabled={form.disabled}
              choose={choose}
              review={review}
            />
          )}
          <AlertText>{form.error}</AlertText>
          {/* If the room for a reviewed split was used up meanwhile, only this button clears it. */}
          {!(hasRoom && reviewed) && (
            <ClearAction workspace={workspace}>Clear unsaved allocation</ClearAction>
          )}
          <FuelHistory record={source} />
        </>
      )}
    </SampleScreen>
  );
}

/**
 * What the confirmation needs to show the effect of a split that isn't saved yet.
 */
interface AfterSaveProps {
  source: ExpenseRecord;
  /**
   * The inner flag tells whether the expense was ever split before; the number is the balance
   * before this command.
   */
  split: { remainingCentavos: number; split: boolean };
  /**
   * The amounts are still text in pesos, as they were typed.
   */
  lines: FuelSplitFields["lines"];
}

function AfterSave({ source, split, lines }: AfterSaveProps) {
  // Turns each amount into centavos, adds them up and takes the sum from the balance. With 100000
  // left and lines of "600" and "150.50", that is 100000 - (60000 + 15050) = 24950, shown as
  // 249.50 pesos. If a step fails, there is no figure and the row is left out.
  const { figures: remaining } = workedOut(() =>
    subtractCentavos(
      split.remainingCentavos,
      sumCentavos(lines.map(({ amountPesos }) => parsePesos(amountPesos))),
    ),
  );
  // The extra line appears only for a first split, because until then the whole expense counts for
  // its own trip. If 1,000 pesos were entered for trip A and the first split gives 600 to trip B,
  // A keeps nothing unless it has a line of its own.
  return (
    <>
      {remaining !== null && <AmountLine label="Remaining after save: ">{formatPesos(remaining)}</AmountLine>}
      {!split.split && (
        <Line>
          {`This replaces the full expense attribution to ${source.tripId}. Include that trip above if part of this fuel belongs there.`}
        </Line>
      )}
      <Note>Saved trip allocations are immutable here. Nothing moves money.</Note>
    </>
  );
}

/**
 * The map is partial on purpose of its type: a kind that isn't listed gives undefined and takes
 * the general text in WORDS.
 */
const ELSEWHERE: Partial<Record<CommandKind, string>> = {
  "record-customer-receipt": "An office receipt needs recovery. Open Customer receipts.",
  "correct-charges": "An owner charge correction needs recovery. Open Charge corrections.",
  "record-charges": "A charge review needs recovery. Open Trip charges.",
  "set-coverage": "A cost checklist needs recovery. Open Cost checklist.",
  "reverse-fuel": "An owner correction needs recovery. Open Fuel corrections.",
};

const WORDS = {
  title: "Split fuel expense",
  subtitle: "Share an approved fuel cost across trips, with the balance always visible",
  notice: {
    title: "Local office sample",
    text: "Uses saved synthetic expenses on this phone. No upload, payment, reimbursement or financial posting. Office role is simulated.",
  },
  reading: "Reading local fuel sources…",
  saving: "Saving original allocation…",
  source: {
    label: "Approved fuel source",
    placeholder: "Choose saved expense",
    title: "Choose approved fuel source",
    none: "No approved fuel source yet. Submit and review a sample fuel expense first.",
  },
  confirmation: {
    title: "Confirm fuel allocation?",
    confirm: "Confirm fuel allocation",
    back: "Back to allocation",
  },
  retained: {
    readback: "Readback has not resent anything. Continue only this exact retained allocation.",
    continue: "Continue original allocation",
    // The fallback sends the user to the expense screen, which shows submits and reviews itself
    // and has a text for each of the other kinds.
    elsewhere: (kind: CommandKind) =>
      ELSEWHERE[kind] ?? "Open Sample expenses to resolve the existing expense request first.",
  },
  leave: {
    title: "Leave fuel allocation?",
    text: "Unsaved entries will be lost. Saved allocations and retained requests stay on this phone.",
    busyText: "Wait for the original local save result.",
  },
};

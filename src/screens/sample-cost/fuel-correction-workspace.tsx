/*
 * Lets the owner choose a fuel expense that was split, choose one of its active lines, give a
 * reason and confirm the reversal of that line. Each step locks the ones before it: the source
 * can't change once the draft has entries, nor the line once a reason is typed. The draft holds
 * only the key of the line and the reason, while the expense and the line are found again in the
 * current book on each render. The review step builds the command, and the confirmation shows it
 * before it is saved. The same summary serves a command under review and one that was retained.
 */
import { useState } from "react";
import { fuelAllocationBalance, fuelLineKey } from "../../money-book/costs/fuel-history";
import type { ReverseFuel } from "../../money-book/model/commands";
import type { ExpenseRecord, FuelAllocationLine } from "../../money-book/model/records";
import { formatPesos, sumCentavos } from "../../money-book/money";
import { AlertText } from "../../ui/frames/alert-text";
import { Line, Note, Words } from "../../ui/frames/words";
import { SelectionField } from "../../ui/kit/choices/selection-field";
import { FormCard } from "../../ui/kit/form-card";
import { KnownLine } from "../../ui/kit/known-records";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { useSnapshotPart } from "../../ui/use-snapshot";
import { expenseTrip, sampleExpenseOwner } from "../../workspaces/sample-money/fixtures";
import { ClearAction, Confirmation, SampleScreen } from "../sample-workspace/sample-screen";
import { workedOut } from "../sample-workspace/use-sample-book";
import { useSampleWorkspace } from "../sample-workspace/use-sample-workspace";
import { FuelSourceField, MissingSource, useFuelSources } from "./fuel-source";
import { FuelHistory, FuelSummary } from "./fuel-summaries";
import { ReasonEntry } from "./reason-entry";

/**
 * The chosen expense isn't part of the draft but has a state of its own, so clearing the entries
 * leaves it selected.
 */
interface CorrectionDraft {
  /** The `fuelLineKey` of the line that is taken back. */
  line: string;
  /**
   * While this isn't empty, the allocation field is disabled, so a reason written for one line
   * can't end up on another.
   */
  reason: string;
}

const emptyCorrectionDraft = (): CorrectionDraft => ({ line: "", reason: "" });

/** The owner takes back one line of a fuel split. It stays in the history. */
export function FuelCorrectionWorkspace({ initialSourceId = "" }: { initialSourceId?: string | undefined }) {
  // The prop only gives the first value. If it changes while the screen is mounted, the selection
  // stays.
  const [sourceId, selectSource] = useState(initialSourceId);
  const workspace = useSampleWorkspace({
    emptyDraft: emptyCorrectionDraft,
    kinds: ["reverse-fuel"],
    reviewFailed: "Check the correction details.",
    // The saved command can be a retained one for another expense than the one selected. The
    // selection follows it, so that the history on the screen is the one that has just changed.
    onSaved: ({ command }) => selectSource(command.expenseId),
  });
  const { book, original, reviewed, isOpen, hasEntries, form, choose } = workspace;
  const { entries } = form;
  const chosen = useSnapshotPart(entries, (draft) => draft.line);
  const hasReason = useSnapshotPart(entries, ({ reason }) => reason !== "");
  // The filter asks whether the expense has a list of allocations, not whether any of them is
  // active. An expense whose lines were all taken back can therefore still be chosen and its
  // history read.
  const { sources, source, split, unreadable } = useFuelSources(book, sourceId, { onlySplit: true });
  const lines = split?.activeLines ?? [];
  // Only active lines are searched. If the chosen line was reversed meanwhile, this is undefined
  // while the key stays in the draft, and that pair of conditions brings up the words about an
  // allocation that is no longer active.
  const line = lines.find((each) => keyOf(each) === chosen);
  // Searched among all sources, because the retained request may be about another expense than the
  // selected one. If it isn't found, no summary is given.
  const retainedSource = original && sources.find(({ id }) => id === original.command.expenseId);

  const chooseLine = () =>
    choose({
      title: "Choose allocation to reverse",
      options: lines.map((each) => ({ value: keyOf(each), label: nameOf(each) })),
      choose: (key) => entries.change({ line: key }),
    });
  // Builds the command for the confirmation; nothing is saved at this step.
  const review = () =>
    workspace.review(({ reason }, { requestId }) => {
      if (!source || !line) return null;
      // The version is fixed at the time of review. If the command was built on version 4 and the
      // expense has since moved to 5, the comparison further down marks the confirmation as stale.
      const { id: expenseId, version: expectedVersion } = source;
      // The line's requestId belongs to the split that created it. It is renamed because the
      // reversal has a requestId of its own, and the command carries both.
      const { requestId: allocationRequestId, tripId } = line;
      // No amount is sent. The split's request id and the trip together name the line, which is
      // taken back whole.
      const reversal = { expenseId, expectedVersion, allocationRequestId, tripId, reason };
      return {
        actor: sampleExpenseOwner,
        trip: expenseTrip(tripId),
        command: { kind: "reverse-fuel", requestId, ...reversal },
      };
    });
  return (
    <SampleScreen
      workspace={workspace}
      words={WORDS}
      head={<MissingSource isMissing={initialSourceId !== "" && book !== null && !source} />}
      original={
        original &&
        retainedSource && <FuelCorrectionSummary record={retainedSource} command={original.command} />
      }
      unreadable={unreadable}
    >
      {book && (
        <FuelSourceField
          {...{ sources, source, choose }}
          words={WORDS.source}
          disabled={!isOpen || hasEntries}
          select={(id) => {
            // The field is disabled while there are entries, so this loses nothing typed, but it
            // does remove what was left over from the expense before.
            workspace.clear();
            selectSource(id);
          }}
        />
      )}
      {source && split && (
        <>
          <FuelSummary record={source} />
          {lines.length > 0 ? (
            <SelectionField
              label="Original allocation"
              icon="history"
              value={line && nameOf(line)}
              placeholder="Choose active allocation"
              hasAmount
              disabled={!isOpen || reviewed !== null || hasReason}
              onPress={chooseLine}
            />
          ) : (
            <Words>No active allocations to reverse</Words>
          )}
          {line && !reviewed && (
            <FormCard title={`Reverse ${formatPesos(line.amountCentavos)} from ${line.tripId}`}>
              <ReasonEntry
                entries={entries}
                label="Correction reason"
                accessibilityLabel="Fuel correction reason"
                disabled={form.disabled}
                reviewLabel="Review fuel correction"
                review={review}
              />
            </FormCard>
          )}
          {line && reviewed && (
            <Confirmation
              workspace={workspace}
              words={WORDS.confirmation}
              isStale={reviewed.command.expectedVersion !== source.version}
            >
              <FuelCorrectionSummary record={source} command={reviewed.command} />
            </Confirmation>
          )}
          {chosen !== "" && !line && (
            <Words>
              Selected allocation is no longer active. Clear the unsaved correction and check its history.
            </Words>
          )}
          <AlertText>{form.error}</AlertText>
          <ClearAction workspace={workspace}>Clear unsaved correction</ClearAction>
          <FuelHistory record={source} />
        </>
      )}
    </SampleScreen>
  );
}

/**
 * The trip alone isn't enough. Once a line is reversed, the fuel split offers its trip again, so
 * the history can hold two lines for one trip under different requests.
 */
const keyOf = ({ requestId, tripId }: FuelAllocationLine) => fuelLineKey(requestId, tripId);
const nameOf = ({ tripId, amountCentavos }: FuelAllocationLine) =>
  `${tripId} · ${formatPesos(amountCentavos)}`;

/** What one reversal does to the expense as it is. */
export function FuelCorrectionSummary(props: { record: ExpenseRecord; command: ReverseFuel }) {
  const { record, command } = props;
  // Both parts must match, since the lines of one split share a request id: with that alone, a
  // split across three trips would give its first line for any of them.
  const line = record.fuelAllocations?.find(
    ({ requestId, tripId }) => requestId === command.allocationRequestId && tripId === command.tripId,
  );
  // Adds the line back to what remains now. With an expense of 1,000 pesos split into 600 and 300,
  // 10000 centavos remain; reversing the 300 line gives 10000 + 30000 = 40000, shown as 400 pesos.
  const { figures: remaining } = workedOut(
    () => line && sumCentavos([fuelAllocationBalance(record).remainingCentavos, line.amountCentavos]),
  );
  // The loose comparison covers both null and undefined, so a missing line and a sum that couldn't
  // be worked out end in the same message, and no doubtful figure is shown.
  if (!line || remaining == null) {
    return <Line>Original allocation unavailable. Read local records; do not create a replacement.</Line>;
  }
  return (
    <>
      <KnownLine strong>{`${line.tripId} · Reverse ${formatPesos(line.amountCentavos)}`}</KnownLine>
      <Line>{`Reason: ${command.reason}`}</Line>
      <AmountLine label="Remaining after reversal: ">{formatPesos(remaining)}</AmountLine>
      <Note>
        The original allocation stays in history. Its full amount returns to the source balance; this trip
        cost is removed. No cash or reimbursement changes. Allocate a corrected amount separately.
      </Note>
      <Note selectable>{`Original allocation: ${line.requestId}`}</Note>
    </>
  );
}

/**
 * The text for a request that belongs elsewhere is the same for all kinds here, unlike on the
 * expense and fuel split screens, which choose it by kind.
 */
const WORDS = {
  title: "Correct fuel allocation",
  subtitle: "Reverse the wrong allocation and preserve the original history",
  notice: {
    title: "Local owner sample",
    text: "Sensitive corrections require the owner. This screen simulates that role using saved sample data only. No upload, cash movement or live financial posting.",
  },
  reading: "Reading local correction history…",
  saving: "Saving original correction…",
  source: {
    label: "Correction fuel source",
    placeholder: "Choose allocated expense",
    title: "Choose fuel source to correct",
    none: "No fuel allocations to correct yet.",
  },
  confirmation: {
    title: "Confirm fuel reversal?",
    confirm: "Confirm fuel reversal",
    back: "Back to correction",
  },
  retained: {
    readback: "Readback did not resend anything. Continue only this original owner correction.",
    continue: "Continue original correction",
    elsewhere:
      "Resolve the existing request in its original expense, allocation, checklist or charge workspace first.",
  },
  leave: {
    title: "Leave fuel correction?",
    text: "Unsaved entries will be lost. Saved history and retained requests stay on this phone.",
    busyText: "Wait for the original correction result.",
  },
};

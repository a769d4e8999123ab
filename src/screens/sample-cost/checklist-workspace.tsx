/*
 * Lets the office choose a trip and a cost category, give the category a status with a reason, and
 * confirm it. The entries live in the shared sample workspace, which turns them into a
 * "set-coverage" command on review, holds that for confirmation and saves it. The trip is kept
 * apart from the entries, as state of the screen. The book and the trip together give the
 * checklist, from which the chosen category's costs are taken. Those costs decide whether the form
 * or the confirmation can be shown at all.
 */
import { useMemo, useState } from "react";
import type { CoverageState } from "../../money-book/model/commands";
import { formatPesos, type CostCategory } from "../../money-book/money";
import { tripCostChecklist } from "../../money-book/views/cost-checklist";
import { AlertText } from "../../ui/frames/alert-text";
import { Card } from "../../ui/frames/card";
import { Words } from "../../ui/frames/words";
import { optionsOf } from "../../ui/kit/choices/options";
import { EntrySelection } from "../../ui/kit/entry-fields";
import { FormCard } from "../../ui/kit/form-card";
import { costCategoryLabels, coverageLabels } from "../../ui/kit/money-words";
import { useSnapshotPart } from "../../ui/use-snapshot";
import { assignmentOf, assignments } from "../../workspaces/lab/assignments";
import { expenseTrip, sampleExpenseOffice } from "../../workspaces/sample-money/fixtures";
import { ClearAction, Confirmation, SampleScreen } from "../sample-workspace/sample-screen";
import { SubjectField } from "../sample-workspace/subject-field";
import { tripOptions } from "../sample-workspace/trip-options";
import { workedOut } from "../sample-workspace/use-sample-book";
import { useSampleWorkspace } from "../sample-workspace/use-sample-workspace";
import { ChecklistCommandSummary, ChecklistSummary } from "./checklist-summary";
import { ReasonEntry } from "./reason-entry";
import { SUMMARY_UNAVAILABLE } from "./summary-unavailable";

/**
 * What the user enters for one review. The trip isn't part of it, so clearing the entries leaves
 * the selected trip as it is.
 */
interface ChecklistDraft {
  category: CostCategory | null;
  state: CoverageState;
  reason: string;
}

/**
 * A new draft has no category and the state "unknown", which the status picker shows as Missing.
 */
const emptyChecklistDraft = (): ChecklistDraft => ({ category: null, state: "unknown", reason: "" });

/** The office says of each category of a trip's costs whether they are all there. */
export function ChecklistWorkspace({ initialSourceId }: { initialSourceId?: string | undefined }) {
  // The id from the route counts only at the first render; later the user or a saved review
  // changes the trip. Without an id the first assignment is taken, so the list must not be empty.
  const [tripId, selectTrip] = useState(initialSourceId ?? assignments[0]!.id);
  // The id can come from a link and may name no assignment. Such a trip closes the workspace, gets
  // no checklist and brings up the message at the head of the screen.
  const isSampleTrip = assignmentOf(tripId) !== undefined;
  const workspace = useSampleWorkspace({
    emptyDraft: emptyChecklistDraft,
    kinds: ["set-coverage"],
    reviewFailed: "Check the category review.",
    isClosed: !isSampleTrip,
    // The saved command may be a retained one, made for another trip than the one now selected.
    // The screen turns to the command's own trip, so the user sees the result of what was saved.
    onSaved: ({ command }) => selectTrip(command.tripId),
  });
  const { book, original, reviewed, isOpen, form, choose } = workspace;
  const { entries } = form;
  // Whether there is a reason matters here, not its text. The value changes with the first letter
  // and when the field is emptied, not with the letters between.
  const hasReason = useSnapshotPart(entries, ({ reason }) => reason !== "");
  const category = useSnapshotPart(entries, (draft) => draft.category);
  // Adding up can fail, for instance when the approved costs are too large. workedOut turns this
  // into a flag, so the screen shows a message in place of figures and the trip picker stays
  // usable. Without a book or a known trip there is nothing to calculate, which isn't a failure.
  const { figures: checklist, failed } = useMemo(
    () =>
      workedOut(() => (book && isSampleTrip ? tripCostChecklist(book, sampleExpenseOffice, tripId) : null)),
    [book, isSampleTrip, tripId],
  );
  // Undefined while no category is chosen or no checklist could be made. The cost card, the form
  // and the confirmation all depend on it, so none of them appears without figures behind it.
  const costs = checklist?.categories.find((each) => each.category === category);

  // Hands the workspace a function that makes the event from the current entries. The fields in
  // request come from the workspace and are spread first, so the trip, category, state and reason
  // set here can't be overwritten by them.
  const review = () =>
    workspace.review(({ category: chosen, state, reason }, request) => {
      // The draft allows an empty category but the command doesn't. Null means that there is
      // nothing to review.
      if (!chosen) return null;
      return {
        actor: sampleExpenseOffice,
        trip: expenseTrip(tripId),
        command: { kind: "set-coverage", ...request, tripId, category: chosen, state, reason },
      };
    });
  // The category picker is locked once a reason is written or a review is held, so a reason given
  // for Fuel can't end up with Toll. Choosing a category also sets the status back to "unknown".
  // The form and the confirmation take turns, depending on whether there is a review. The summary
  // below needs only the book and the checklist, so it stays in sight in both cases.
  return (
    <SampleScreen
      workspace={workspace}
      words={WORDS}
      head={
        <AlertText>
          {isSampleTrip ? "" : "The selected trip is unavailable. Return to current cost records."}
        </AlertText>
      }
      original={original && <ChecklistCommandSummary command={original.command} />}
      unreadable={failed ? SUMMARY_UNAVAILABLE : ""}
    >
      {book && (
        <>
          <SubjectField
            workspace={workspace}
            label="Checklist trip"
            icon="truck-outline"
            value={tripId}
            placeholder="Choose trip"
            title="Choose checklist trip"
            options={tripOptions}
            select={selectTrip}
          />
          <EntrySelection
            entries={entries}
            entry="category"
            label="Cost category"
            icon="clipboard-check-outline"
            placeholder="Choose category"
            title="Choose cost category"
            options={CATEGORIES}
            reset={{ state: "unknown" }}
            disabled={!isOpen || hasReason || reviewed !== null}
            choose={choose}
          />
        </>
      )}
      {costs && (
        <Card
          title={`${costCategoryLabels[costs.category]} · Approved ${formatPesos(costs.approvedCentavos)}`}
        >
          <Words>
            {`${costs.pendingCount} pending claims. Complete requires approved costs; Not applicable requires no approved or pending costs.`}
          </Words>
        </Card>
      )}
      {costs && !reviewed && (
        <FormCard>
          <EntrySelection
            entries={entries}
            entry="state"
            label="Checklist status"
            icon="check-circle-outline"
            placeholder="Choose status"
            title="Choose checklist status"
            options={STATES}
            disabled={form.disabled}
            choose={choose}
          />
          <ReasonEntry
            entries={entries}
            label="Review reason"
            accessibilityLabel="Checklist review reason"
            disabled={form.disabled}
            reviewLabel="Review cost status"
            review={review}
          />
          <AlertText>{form.error}</AlertText>
        </FormCard>
      )}
      {costs && reviewed && (
        <Confirmation workspace={workspace} words={WORDS.confirmation}>
          <ChecklistCommandSummary command={reviewed.command} />
        </Confirmation>
      )}
      {book && <ClearAction workspace={workspace}>Clear unsaved review</ClearAction>}
      {book && checklist && <ChecklistSummary book={book} checklist={checklist} />}
    </SampleScreen>
  );
}

/**
 * The options come from the same labels as the headings, so a category has one name in the picker
 * and on its card. The component reads these constants when it renders, after the module has
 * loaded, so they can stand below it.
 */
const CATEGORIES = optionsOf(costCategoryLabels);
const STATES = optionsOf(coverageLabels);

/**
 * The texts that the shared screen and confirmation show for this workspace. The tests find
 * buttons and messages by these exact words, so a change here has to be made there too.
 */
const WORDS = {
  title: "Trip cost checklist",
  subtitle: "Review every cost category before relying on trip results",
  notice: {
    title: "Local office sample",
    text: "This screen simulates office review using saved sample costs. No upload, real financial close or cash movement.",
  },
  reading: "Reading local cost reviews…",
  saving: "Saving original checklist review…",
  confirmation: {
    title: "Confirm category review?",
    confirm: "Confirm cost review",
    back: "Back to checklist",
  },
  retained: {
    readback: "Readback did not resend anything. Continue only this original review.",
    continue: "Continue original checklist",
    elsewhere: "Resolve the retained request in its original expense, fuel or charge workspace first.",
  },
  leave: {
    title: "Leave cost checklist?",
    text: "Unsaved entries will be lost. Saved reviews and retained requests stay on this phone.",
    busyText: "Wait for the original checklist result.",
  },
};

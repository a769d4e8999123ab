/*
 * Lets the owner pick a trip, enter new rates for its saved charge, review the effect and confirm
 * it. The margin worked out from the book decides what is shown: the form and history need one,
 * and a trip without one gets a hint or an error. Entries, the reviewed event and a request kept
 * after a lost answer all live in the shared sample workspace, while this screen holds only the
 * chosen trip. A correction is tied to the charge version on view, so it has to be reviewed before
 * it can be confirmed.
 */
import { useMemo, useState } from "react";
import { rateSheetOf } from "../../field-protocol/billing-draft";
import type { MoneyBook } from "../../money-book/book/money-book";
import { tripChargeMargin } from "../../money-book/views/trip-margin";
import { Words } from "../../ui/frames/words";
import { hasChargeEntries } from "../../ui/kit/money/charge-entries";
import { ChargeForm, emptyChargeDraft } from "../../ui/kit/money/charge-form";
import { ChargeMarginPanel } from "../../ui/kit/money/charge-margin-panel";
import { SavedChargeSummary } from "../../ui/kit/money/charge-summaries";
import { assignments } from "../../workspaces/lab/assignments";
import { sampleExpenseOwner } from "../../workspaces/sample-money/fixtures";
import { ClearAction, Confirmation, SampleScreen } from "../sample-workspace/sample-screen";
import { SubjectField } from "../sample-workspace/subject-field";
import { tripOptions } from "../sample-workspace/trip-options";
import { workedOut } from "../sample-workspace/use-sample-book";
import { useSampleWorkspace } from "../sample-workspace/use-sample-workspace";
import { ChargeCorrectionHistory } from "./charge-correction-history";
import { CorrectionReleasePreview, CorrectionSummary } from "./correction-summaries";
import { SUMMARY_UNAVAILABLE } from "./summary-unavailable";

/** The owner corrects what a trip was charged. Its review stays as it was saved. */
export function ChargeCorrectionWorkspace() {
  // Starts on the first sample trip; the assertion relies on the list not being empty.
  const [tripId, selectTrip] = useState(assignments[0]!.id);
  const workspace = useSampleWorkspace({
    emptyDraft: emptyChargeDraft,
    kinds: ["correct-charges"],
    reviewFailed: "Check the correction.",
    hasEntries: hasChargeEntries,
    // A continued request may belong to a trip other than the one on view, so the screen turns to
    // the trip that was corrected.
    onSaved: ({ command }) => selectTrip(command.tripId),
  });
  const { book, original, reviewed, form } = workspace;
  // No margin has two meanings, told apart by failed: either there is no saved charge to correct,
  // or its figures could not be worked out.
  const { figures: margin, failed } = useMemo(() => marginIn(book, tripId), [book, tripId]);
  const retainedTripId = original?.command.tripId;
  // The retained request gets a margin of its own, because its trip need not be the selected one.
  // After a reload, for instance, the screen is back on the first trip. Without a retained request
  // the trip id is undefined and the margin is null.
  const { figures: retainedMargin } = useMemo(() => marginIn(book, retainedTripId), [book, retainedTripId]);

  const review = () =>
    workspace.review((draft, { requestId, expectedRevision }) => {
      // A correction can't be built without a hauling mode, nor without a saved charge to point
      // at.
      if (!draft.mode || !margin) return null;
      // The trip facts come from the saved sheet, so the new rates apply to the quantities that
      // were charged. The command also carries the charge version on view: when it is 1, the
      // correction is meant to append version 2.
      const { id: chargeId, source } = margin.sheet;
      return {
        actor: sampleExpenseOwner,
        chargeTrip: source,
        command: {
          kind: "correct-charges",
          requestId,
          expectedRevision,
          ...rateSheetOf(draft, draft.mode, source),
          chargeId,
          expectedVersion: margin.chargeVersion,
          reason: draft.note,
        },
      };
    });
  // Form and confirmation exclude each other through reviewed, so the rates can't be edited
  // beneath a confirmation that describes them. History and the saved review stay below both,
  // which keeps the original amounts in sight. The retained request is summarised only once the
  // book has been read and its own margin is known.
  return (
    <SampleScreen
      workspace={workspace}
      words={WORDS}
      original={
        book &&
        original &&
        retainedMargin && (
          <>
            <CorrectionSummary margin={retainedMargin} command={original.command} />
            <CorrectionReleasePreview book={book} event={original} />
          </>
        )
      }
      unreadable={failed ? SUMMARY_UNAVAILABLE : ""}
    >
      {book && (
        <SubjectField
          workspace={workspace}
          label="Correction trip"
          icon="truck-outline"
          value={tripId}
          placeholder="Choose sample trip"
          title="Choose charge review to correct"
          options={tripOptions}
          select={selectTrip}
        />
      )}
      {book && !margin && !failed && (
        <Words>No saved charge review for this trip. Create and review the original charges first.</Words>
      )}
      {margin && <ChargeMarginPanel margin={margin} />}
      {book && margin && reviewed && (
        <Confirmation workspace={workspace} words={WORDS.confirmation}>
          <CorrectionSummary margin={margin} command={reviewed.command} />
          <CorrectionReleasePreview book={book} event={reviewed} />
        </Confirmation>
      )}
      {margin && !reviewed && (
        <ChargeForm
          source={margin.sheet.source}
          noteLabel="Charge correction reason"
          reviewLabel="Review charge correction"
          {...form}
          review={review}
        />
      )}
      {book && <ClearAction workspace={workspace}>Clear unsaved correction</ClearAction>}
      {margin && (
        <>
          <ChargeCorrectionHistory margin={margin} />
          <SavedChargeSummary sheet={margin.sheet} />
        </>
      )}
    </SampleScreen>
  );
}

/**
 * Gives null figures while the book is unread or no trip is given. The work runs inside workedOut
 * so that costs too large to add come back as failed and the trip picker stays usable, instead of
 * the whole screen breaking.
 */
const marginIn = (book: MoneyBook | null, tripId: string | undefined) =>
  workedOut(() => (book && tripId !== undefined ? tripChargeMargin(book, sampleExpenseOwner, tripId) : null));

/**
 * The whole set goes to the screen frame, and its confirmation part also to the confirmation card.
 * The text under elsewhere is for a retained request of a kind this workspace does not handle.
 */
const WORDS = {
  title: "Correct trip charges",
  subtitle: "Review new rates while keeping the original history",
  notice: {
    title: "Local owner sample",
    text: "Only the owner may correct charges. This screen simulates that role on saved sample data. Quantities and delivery status stay unchanged. No collections, cash or live posting.",
  },
  reading: "Reading saved charge history…",
  saving: "Saving original owner correction…",
  confirmation: {
    title: "Confirm linked charge correction?",
    confirm: "Confirm charge correction",
    back: "Back to correction",
  },
  retained: {
    readback: "Readback did not resend anything. Continue only this original owner correction.",
    continue: "Continue original charge correction",
    elsewhere: "Resolve the retained request in its original workspace first.",
  },
  leave: {
    title: "Leave charge correction?",
    text: "Unsaved entries will be lost. Saved history and retained requests stay on this phone.",
    busyText: "Wait for the original correction result.",
  },
};

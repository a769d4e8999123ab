/*
 * Charges the office's chosen delivery: the rates are entered, reviewed and confirmed, and the
 * saved result then takes the form's place. Whether a trip is already charged is read from the
 * book through its margin, not kept as state here, so the view changes as soon as the book does.
 * The shared sample workspace holds the entries, the reviewed event and any request kept after a
 * lost answer. A failure to work out the margin counts as neither charged nor uncharged, and then
 * both views stay hidden.
 */
import { useMemo, useState } from "react";
import { rateSheetOf } from "../../field-protocol/billing-draft";
import { tripChargeMargin } from "../../money-book/views/trip-margin";
import { Heading, Words } from "../../ui/frames/words";
import { hasChargeEntries } from "../../ui/kit/money/charge-entries";
import { ChargeForm, emptyChargeDraft } from "../../ui/kit/money/charge-form";
import { ChargeMarginPanel } from "../../ui/kit/money/charge-margin-panel";
import { ChargeCommandSummary, SavedChargeSummary } from "../../ui/kit/money/charge-summaries";
import { assignments } from "../../workspaces/lab/assignments";
import { sampleChargeTrip, sampleExpenseOffice } from "../../workspaces/sample-money/fixtures";
import { ClearAction, Confirmation, SampleScreen } from "../sample-workspace/sample-screen";
import { SubjectField } from "../sample-workspace/subject-field";
import { tripOptions } from "../sample-workspace/trip-options";
import { workedOut } from "../sample-workspace/use-sample-book";
import { useSampleWorkspace } from "../sample-workspace/use-sample-workspace";
import { ChargeCorrectionHistory } from "./charge-correction-history";
import { SUMMARY_UNAVAILABLE } from "./summary-unavailable";

/** The office charges a delivery once. After that, its margin is shown in place of the form. */
export function ChargeWorkspace() {
  const [tripId, selectTrip] = useState(assignments[0]!.id);
  // Follows the selected trip on each render, so the customer, the site and the form's materials
  // belong to the same trip.
  const source = sampleChargeTrip(tripId);
  const workspace = useSampleWorkspace({
    emptyDraft: emptyChargeDraft,
    kinds: ["record-charges"],
    reviewFailed: "Check the charge review.",
    hasEntries: hasChargeEntries,
    // Continuing a retained request can save charges for a trip that is not on view, so the
    // selection moves to the one that was charged.
    onSaved: ({ command }) => selectTrip(command.tripId),
  });
  const { book, original, reviewed, form } = workspace;
  // Worked out again only when the book or the trip changes. A trip without a saved charge has no
  // figures, and sums that can't be done come back as failed.
  const { figures: margin, failed } = useMemo(
    () => workedOut(() => book && tripChargeMargin(book, sampleExpenseOffice, tripId)),
    [book, tripId],
  );
  // All three conditions are needed. Before the book is read nothing is known about the trip, and
  // after a failure a charge may well exist; offering the form in either case would invite a
  // second one.
  const isUncharged = book !== null && !margin && !failed;

  const review = () =>
    workspace.review((draft, { requestId, expectedRevision }) => {
      // The rate sheet depends on how hauling is treated, so there is nothing to review until a
      // mode is chosen.
      if (!draft.mode) return null;
      // The event carries the trip's facts along with the command, and its version as the one
      // expected. The summaries below read the trip from the event, so they describe what was
      // reviewed or retained even if another trip is selected by then.
      return {
        actor: sampleExpenseOffice,
        chargeTrip: source,
        command: {
          kind: "record-charges",
          requestId,
          expectedRevision,
          ...rateSheetOf(draft, draft.mode, source),
          expectedTripVersion: source.version,
          note: draft.note,
        },
      };
    });
  // For an uncharged trip, reviewed decides between confirmation and form, so the two are not
  // shown together. A charged trip shows its margin, corrections and saved review instead, whether
  // or not a reviewed event remains. The empty margin panel below the form tells that no margin
  // can be given yet: nothing has been charged.
  return (
    <SampleScreen
      workspace={workspace}
      words={WORDS}
      original={
        original?.chargeTrip && (
          <ChargeCommandSummary command={original.command} source={original.chargeTrip} />
        )
      }
      unreadable={failed ? SUMMARY_UNAVAILABLE : ""}
    >
      {book && (
        <>
          <SubjectField
            workspace={workspace}
            label="Charge trip"
            icon="truck-outline"
            value={tripId}
            placeholder="Choose sample trip"
            title="Choose sample charge trip"
            options={tripOptions}
            select={selectTrip}
          />
          <Heading>{source.customer.label}</Heading>
          <Words>{`${source.site.label} · Confirmed sample source`}</Words>
        </>
      )}
      {margin && (
        <>
          <Words>Charge review already saved for this trip. A second copy is blocked.</Words>
          <ChargeMarginPanel margin={margin} />
          <ChargeCorrectionHistory margin={margin} />
          <SavedChargeSummary sheet={margin.sheet} />
        </>
      )}
      {isUncharged && reviewed?.chargeTrip && (
        <Confirmation workspace={workspace} words={WORDS.confirmation}>
          <ChargeCommandSummary command={reviewed.command} source={reviewed.chargeTrip} />
        </Confirmation>
      )}
      {isUncharged && !reviewed && (
        <>
          <ChargeForm source={source} {...form} review={review} />
          <ChargeMarginPanel margin={null} />
        </>
      )}
      {book && <ClearAction workspace={workspace}>Clear unsaved charges</ClearAction>}
    </SampleScreen>
  );
}

/**
 * Both the screen frame and the confirmation card take their wording from here. The text under
 * elsewhere names other workspaces because a retained request of another kind, such as an owner's
 * correction, blocks this screen and can't be continued on it.
 */
const WORDS = {
  title: "Trip charges",
  subtitle: "Review material charges, hauling and recorded margin",
  notice: {
    title: "Local office sample",
    text: "Confirmed delivery scenarios below are synthetic. They do not confirm the saved driver reports or change dispatch status. No upload, customer collection or live financial posting.",
  },
  reading: "Reading local trip charges…",
  saving: "Saving original charge review…",
  confirmation: {
    title: "Confirm trip charges?",
    confirm: "Confirm trip charges",
    back: "Back to charges",
  },
  retained: {
    readback: "Readback did not resend anything. Continue only this original charge review.",
    continue: "Continue original charge review",
    elsewhere:
      "Resolve the retained request in its original expense, fuel, checklist or owner Charge corrections workspace first.",
  },
  leave: {
    title: "Leave trip charges?",
    text: "Unsaved entries will be lost. Saved reviews and retained requests stay on this phone.",
    busyText: "Wait for the original charge review result.",
  },
};

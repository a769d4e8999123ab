/*
 * Places the forms for planning, cancelling and assigning above the trip list and decides when one
 * may be opened. Each form keeps its own state; this component takes only yes-or-no answers from
 * them, so a keystroke that changes no answer need not redraw the list. New forms start through
 * the workspace, and the save flow is handed down to whichever form is open.
 */
import { useEffect } from "react";
import { isReady } from "../../../kept-saves/save-workflow";
import type { TripListRecord } from "../../../trips/list";
import { isOpenTrip } from "../../../trips/rules";
import { useNewStep } from "../../../ui/frames/held-presses";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { useScrollToTop } from "../../../ui/frames/scrolling-page";
import { useEntriesGuard } from "../../../ui/use-leave-guard";
import { useSnapshot, useSnapshotPart } from "../../../ui/use-snapshot";
import { CompanyTripAssignmentForm } from "./company-trip-assignment-form";
import { CompanyTripCancellationForm } from "./company-trip-cancellation-form";
import { CompanyTripDraftForm } from "./company-trip-draft-form";
import { CompanyTrips } from "./company-trips";
import { hasPlanEntries } from "./trip-draft-editor";
import { isUsable } from "./trip-reader";
import type { TripWorkspace } from "./trip-workspace";

export interface CompanyTripWorkspaceProps {
  workspace: TripWorkspace;
  /** Whether a new trip can be planned now. */
  allowDraft?: boolean;
  /** Shows an open form without the list below it. */
  polished?: boolean;
}

/** The company's trips, and one form at a time over them. */
export function CompanyTripWorkspace(props: CompanyTripWorkspaceProps) {
  const { workspace, allowDraft = true, polished = false } = props;
  const { editor, cancellation, assignment } = workspace;
  const { flow } = useSnapshot(workspace);
  const isPlanning = useSnapshotPart(editor, ({ draft }) => draft !== null);
  const isCancelling = useSnapshotPart(cancellation, ({ trip }) => trip !== null);
  const isAssigning = useSnapshotPart(assignment, ({ trip }) => trip !== null);
  // An open draft alone doesn't count: it must hold entries that would be lost on leaving.
  const isPlanned = useSnapshotPart(editor, ({ draft }) => draft !== null && hasPlanEntries(draft));
  const isExplained = useSnapshotPart(cancellation, ({ reason }) => reason !== "");
  const isChosen = useSnapshotPart(assignment, ({ selected }) => selected !== null);
  // The guard works only while the flow is ready. Once it isn't, leaving is not held up, even if
  // the form still shows its entries.
  useEntriesGuard(isReady(flow) && (isPlanned || isExplained || isChosen));
  const hasForm = isPlanning || isCancelling || isAssigning;
  // Both changes swap buttons under the finger: an open form removes the new-draft button, and
  // another flow kind changes the buttons for the last save.
  useNewStep(hasForm);
  useNewStep(flow.kind);

  // A form opens above the list, and what has become of a save is told above the form.
  const scrollToTop = useScrollToTop();
  // Runs when a form opens or closes and when the message changes. Typing in a form changes
  // neither, so the page doesn't jump while someone writes.
  useEffect(scrollToTop, [scrollToTop, hasForm, flow.message]);

  // Keeps the forms to one at a time: while one is open, the buttons that would begin another are
  // disabled or not drawn.
  const mayBegin = isUsable(workspace) && !hasForm;
  // A trip that is no longer open yields false, which React draws as nothing.
  const actionsOf = (trip: TripListRecord) =>
    isOpenTrip(trip) && <TripActions workspace={workspace} trip={trip} disabled={!mayBegin} />;
  // The forms are children of the list, so they leave the screen with it when the flow is no
  // longer open.
  return (
    <CompanyTrips reader={workspace} renderActions={actionsOf} hideRecords={polished && hasForm}>
      {isPlanning && <CompanyTripDraftForm editor={editor} flow={flow} />}
      {isCancelling && <CompanyTripCancellationForm cancellation={cancellation} flow={flow} />}
      {isAssigning && <CompanyTripAssignmentForm assignment={assignment} flow={flow} />}
      {!hasForm && (
        <ReceiptAction primary disabled={!mayBegin || !allowDraft} onPress={workspace.beginDraft}>
          New company trip draft
        </ReceiptAction>
      )}
    </CompanyTrips>
  );
}

interface TripActionsProps {
  workspace: TripWorkspace;
  trip: TripListRecord;
  disabled: boolean;
}

function TripActions({ workspace, trip, disabled }: TripActionsProps) {
  const { id, customer, site } = trip;
  // The visible button texts are the same on each card, so this goes into their accessible names,
  // as in "Cancel trip for North Builders at Gate 2".
  const name = `${customer.label} at ${site.label}`;
  return (
    <>
      {workspace.assignmentAvailable && (
        <ReceiptAction
          accessibilityLabel={`Choose driver for ${name}`}
          disabled={disabled}
          onPress={() => void workspace.beginAssignment(id)}
        >
          Choose driver
        </ReceiptAction>
      )}
      <ReceiptAction
        quiet
        accessibilityLabel={`Cancel trip for ${name}`}
        disabled={disabled}
        onPress={() => workspace.beginCancellation(id)}
      >
        Cancel this trip…
      </ReceiptAction>
    </>
  );
}

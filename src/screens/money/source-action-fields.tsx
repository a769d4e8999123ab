/*
 * Picks the form for one money action on one record. The action in the controller's intent decides
 * which form is drawn, and the bundle supplies the record's detail and what surrounds it, such as
 * photos, trips and cash expenses. Each form gets entries made from the controller and the empty
 * draft of its action. Lists and the step to the review go back to the caller through choose and
 * review.
 */
import type { ReactNode } from "react";
import type { SourceAction } from "../../money-book/messages/source-actions";
import { emptyActionDraft, type ActionDraftOf } from "../../requests/source-actions/action-draft";
import type { ActionBundle } from "../../requests/source-actions/action-form";
import type { SourceActionWorkflow } from "../../requests/source-actions/source-action";
import { RefusalText } from "../../ui/frames/refusal";
import type { ChoiceRequest } from "../../ui/kit/choices/expense-choices";
import { newestFirst } from "../../ui/kit/choices/in-order";
import { recordOptions } from "../../ui/kit/choices/options";
import { entriesOf, type Entries } from "../../ui/kit/entries";
import { EvidenceList } from "../../ui/kit/evidence-list";
import { CashForm } from "../../ui/kit/money/cash-form";
import { CostActionFields, type CostActionFieldsProps } from "../../ui/kit/money/cost-action-fields";
import { FuelForm } from "../../ui/kit/money/fuel-form";
import { ReimbursementForm } from "../../ui/kit/money/reimbursement-form";
import { ReviewFields } from "../../ui/kit/money/review-fields";
import type { VerifyPhoto } from "../../ui/kit/photo-opening";
import { useSnapshotPart } from "../../ui/use-snapshot";
import { CashToRecord } from "./cash-to-record";

/** How the photos of an expense are opened before it is approved. */
export type ActionPhotos =
  | { /** In place of the screen's own list of photos; null for none. */ evidence: ReactNode }
  | { /** Proves each photo that the list opens. */ verifyPhoto: VerifyPhoto };

/**
 * The caller gives evidence or verifyPhoto. The review form looks for the key verifyPhoto, which
 * wins if both are there.
 */
export type SourceActionFieldsProps = ActionPhotos & {
  controller: SourceActionWorkflow;
  bundle: ActionBundle;
  /** Shows a list. */
  choose(request: ChoiceRequest): void;
  review(): void;
};

/** The form of an action on one record. */
export function SourceActionFields(props: SourceActionFieldsProps) {
  const { controller, bundle, choose, review } = props;
  const { detail, context } = bundle;
  const { action } = controller.intent;
  // The switch has already narrowed the action when this is called, so each form gets entries
  // typed for its own draft and can't be handed those of another action.
  const entriesFor = <Action extends SourceAction>(kind: Action): Entries<ActionDraftOf<Action>> =>
    entriesOf(controller, emptyActionDraft(kind));

  switch (action) {
    case "review":
      return (
        <>
          <RefusalText refusedAs="photos" />
          {"verifyPhoto" in props ? (
            <ClaimPhotos controller={controller} bundle={bundle} verify={props.verifyPhoto} />
          ) : (
            props.evidence
          )}
          <ReviewFields entries={entriesFor(action)} review={review} />
        </>
      );
    case "review-collection":
      return <ReviewFields entries={entriesFor(action)} review={review} />;
    case "record-driver-cash":
      return (
        <>
          <CashToRecord entries={entriesFor(action)} bundle={bundle} />
          <CashForm
            entries={entriesFor(action)}
            expenses={context.cashExpenses}
            choose={choose}
            review={review}
          />
        </>
      );
    // What has been paid back so far is read from the reimbursement view alone. Under another view
    // the form gets undefined, which says "not known" rather than zero.
    case "record-reimbursement":
      return (
        <ReimbursementForm
          entries={entriesFor(action)}
          reimbursed={detail.view === "reimbursement" ? detail.source.reimbursedCentavos : undefined}
          choose={choose}
          review={review}
        />
      );
    case "allocate-fuel":
      return <FuelAllocation entries={entriesFor(action)} bundle={bundle} choose={choose} review={review} />;
    // The remaining actions, such as "set-coverage", share one form that works on a trip. A detail
    // without a trip draws nothing. The compiler can't tie the remaining actions to that form's
    // entries, hence the cast.
    default: {
      if (!("trip" in detail)) return null;
      const entries = entriesFor(action) as CostActionFieldsProps["entries"];
      return <CostActionFields detail={detail} entries={entries} choose={choose} review={review} />;
    }
  }
}

interface ClaimPhotosProps {
  controller: SourceActionWorkflow;
  bundle: ActionBundle;
  verify: VerifyPhoto;
}

/**
 * A component of its own because it calls a hook: the photos are drawn in one branch of the switch
 * only, and hooks must not be called conditionally. Good and bad photos are reported through the
 * same controller method, with false marking a bad one.
 */
function ClaimPhotos({ controller, bundle: { context }, verify }: ClaimPhotosProps) {
  return (
    <EvidenceList
      photos={context.attachments}
      viewedIds={useSnapshotPart(controller, ({ viewedIds }) => viewedIds)}
      verify={verify}
      viewed={(photoId) => void controller.viewed(photoId, context)}
      invalid={(photoId) => void controller.viewed(photoId, context, false)}
    />
  );
}

interface FuelAllocationProps extends Pick<SourceActionFieldsProps, "bundle" | "choose" | "review"> {
  entries: Entries<ActionDraftOf<"allocate-fuel">>;
}

/** A trip carries one part of a fuel expense at the most. */
function FuelAllocation({ entries, bundle, choose, review }: FuelAllocationProps) {
  const { detail, context } = bundle;
  // Empty when the detail is no expense, or when its fuel has not been split yet; then all trips
  // stay on offer.
  const allocated = (detail.view === "expense" && detail.expense.fuel?.lines) || [];
  // With trips A, B and C and an earlier line for A, only B and C are offered. Trips picked in
  // other rows of the current draft are not filtered here.
  const trips = recordOptions(
    newestFirst(context.trips).filter(({ id }) => !allocated.some(({ tripId }) => tripId === id)),
  );
  // The form gets the number of earlier lines, not the lines themselves.
  return (
    <FuelForm entries={entries} trips={trips} allocated={allocated.length} choose={choose} review={review} />
  );
}

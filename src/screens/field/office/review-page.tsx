import { useMemo, useState } from "react";
import { View } from "react-native";
import type { FieldDownload } from "../../../field-protocol/download";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import { otherQuantities } from "../../../field-protocol/other-quantities";
import { REFUSED } from "../../../field/office/kept-original";
import { NOT_CONFIRMED, type ReviewSnapshot } from "../../../field/office/review-controller";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { CompanySessionLease } from "../../../session/company-session";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { missingPart } from "../../../trips/other-quantity";
import { LiveText } from "../../../ui/frames/live-text";
import { LocalNotice } from "../../../ui/frames/local-notice";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { pageStyles } from "../../../ui/frames/scrolling-page";
import { Words } from "../../../ui/frames/words";
import { tripNo } from "../../../ui/kit/trip-words";
import { SavedStep, useSavedStep, type SavedWork } from "../../money/next-steps/saved-step";
import { isUnreviewedDelivery } from "../dispatch/company-today";
import type { DispatchView } from "../dispatch/dispatch-view";
import { needsReference, isUndecided, listedRows, type MoneyDecisions } from "../drivers-reports/review-rows";
import { OtherWork, useOpenWork } from "../open-requests/other-work";
import { ChangedReport } from "./changed-report";
import { nextStep, reportAnew, seenToQuestion } from "./changed-report-steps";
import { OfficePage } from "./office-page";
import { RetainedReview } from "./retained-review";
import { ReviewCard } from "./review-card";

export interface ReviewPageProps {
  runtime: FieldRuntime;
  lease: CompanySessionLease;
  reviews: ReviewSnapshot;
  decisions: MoneyDecisions;
  driverNames: ReadonlyMap<string, string>;
  isBusy: boolean;
  openDelivery(row: FieldInboxRow): void;
  /** Leads to the decision on reported money, where there is a screen for it. */
  openMoney: ((row: FieldInboxRow) => void) | undefined;
  /** Leads to the planning of trips, where there is a screen for it. */
  openTrips: ((start: DispatchView) => void) | undefined;
  refresh(): void;
  /** The user came for the reports of earlier assignments. */
  startsWithChanged: boolean;
  /** Leads back to "Today": for the owner, who has no tab for this page. */
  toToday: (() => void) | undefined;
  /** Asks office staff for the authenticator: before that, the company sends them no reported money. */
  verify: (() => void) | undefined;
}

/** The reports of the company's drivers: what waits for the office first, then what has become of the rest. */
export function ReviewPage(props: ReviewPageProps) {
  const { runtime, lease, reviews, decisions, driverNames, isBusy, openDelivery, openMoney } = props;
  const { startsWithChanged } = props;
  const { rows, original, message, busy, approved } = reviews;
  const [showsAll, setShowsAll] = useState(false);
  const { listed, heldBack, deliverers } = useMemo(
    () => listedRows(rows, decisions, showsAll, startsWithChanged),
    [rows, decisions, showsAll, startsWithChanged],
  );
  // What a delivery left out is named right after its approval. Later nobody thinks of it.
  const missing = approved ? missingOf(approved) : "";
  const copy = fieldCopy(!isSessionPreview);
  const saved = useMemo(() => approved && approvalOf(approved), [approved]);
  const step = useSavedStep(saved);
  // The user's open request is read anew with the reports. An unconfirmed approval is shown in place of the reports.
  const work = useOpenWork(runtime, rows);
  const head = (
    <>
      {work && work !== "review" && <OtherWork work={work} busy={isBusy} />}
      {copy.labControls && <LocalNotice title={copy.officeTitle}>{copy.officeBody}</LocalNotice>}
      <LiveText>{reviewMessage(reviews)}</LiveText>
      {approved && isFailed(approved) && (
        // No list names this load any more.
        <Words>{`Plan a new trip if ${approved.download.customerName} still wants the load.`}</Words>
      )}
      {approved && missing !== "" && props.openTrips && (
        <PlanRest {...{ missing, isBusy }} download={approved.download} openTrips={props.openTrips} />
      )}
      {props.verify && (
        <ReceiptAction disabled={isBusy} onPress={props.verify}>
          Verify authenticator to see money
        </ReceiptAction>
      )}
    </>
  );
  if (original) {
    return (
      <OfficePage>
        {head}
        <RetainedReview key={original.requestId} {...{ runtime, lease, original, reviews }} />
      </OfficePage>
    );
  }

  function reviewOf(row: FieldInboxRow): (() => void) | undefined {
    if (needsReference(row, decisions)) return undefined;
    if (openMoney && isUndecided(row, decisions)) return () => openMoney(row);
    return isUnreviewedDelivery(row) ? () => openDelivery(row) : undefined;
  }
  // No report is the next step while a request is open, or while the rest of the last delivery isn't planned.
  const next = work || missing !== "" ? undefined : listed.find(({ row }) => reviewOf(row));
  const nameOf = ({ authorId }: FieldInboxRow) => driverNames.get(authorId) ?? "the Driver";
  const cards = listed.map(({ row, status, isChanged }) => (
    <ReviewCard
      key={row.claim.sourceId}
      row={row}
      isNext={row === next?.row}
      status={status}
      driver={driverNames.get(row.authorId) ?? "Driver"}
      onReview={reviewOf(row)}
      disabled={isBusy || (row.claim.kind !== "delivery" && !decisions.isCurrent)}
    >
      {(isChanged || needsReference(row, decisions)) && (
        <ChangedReport
          number={tripNo(row.download.tripId)}
          next={isChanged ? nextStep(row, deliverers, nameOf(row), rows) : reportAnew(nameOf(row))}
          question={seenToQuestion(row)}
          openTrips={props.openTrips}
          onSeenTo={() => void runtime.review.seeTo(row, lease)}
          disabled={isBusy}
        />
      )}
    </ReviewCard>
  ));
  const { arm, finance } = runtime;
  const below = (
    <View key="below" style={pageStyles.column}>
      {heldBack > 0 && (
        <ReceiptAction quiet disabled={isBusy} onPress={() => setShowsAll(true)}>
          {`Show ${heldBack} older approved deliveries`}
        </ReceiptAction>
      )}
      <ReceiptAction quiet disabled={isBusy} onPress={props.refresh}>
        Refresh reviews
      </ReceiptAction>
      {props.toToday && (
        <ReceiptAction quiet disabled={isBusy} onPress={props.toToday}>
          Back to Today
        </ReceiptAction>
      )}
      {arm && (
        <ReceiptAction quiet disabled={isBusy} onPress={() => arm("lost-reply")}>
          Simulate missing reply for next upload or review
        </ReceiptAction>
      )}
      {openMoney && finance.arm && (
        <ReceiptAction quiet disabled={isBusy} onPress={() => finance.arm?.("lost-reply")}>
          Simulate missing financial reply
        </ReceiptAction>
      )}
    </View>
  );
  return (
    <OfficePage rows={[...cards, below]}>
      {head}
      {step && <SavedStep step={step} isFirst={!next && missing === ""} disabled={isBusy} />}
      {rows.length === 0 && message === "" && (
        <Words>{busy ? "Reading Driver reports…" : copy.officeEmpty}</Words>
      )}
    </OfficePage>
  );
}

/** How much less than planned the driver has delivered. */
const missingOf = ({ claim, download }: FieldInboxRow) =>
  claim.kind === "delivery" ? missingPart(otherQuantities(claim.payload, download.lines)) : "";

interface PlanRestProps extends Pick<ReviewPageProps, "isBusy"> {
  missing: string;
  download: FieldDownload;
  openTrips(view: DispatchView): void;
}

const PlanRest = ({ missing, download: { tripId, customerName }, isBusy, openTrips }: PlanRestProps) => (
  <ReceiptAction
    primary
    opens
    detail={`Missing: ${missing} · ${customerName}`}
    disabled={isBusy}
    onPress={() => openTrips({ kind: "trip", id: tripId })}
  >
    {`Plan the rest of trip ${tripNo(tripId)}`}
  </ReceiptAction>
);

const isFailed = ({ claim }: FieldInboxRow) =>
  claim.kind === "delivery" && claim.payload.outcome === "failed";

/** An approval that leads to the charge. A failed delivery has none. */
function approvalOf(row: FieldInboxRow): SavedWork | null {
  if (row.claim.kind !== "delivery" || isFailed(row)) return null;
  return { command: { kind: "approve-delivery", requestId: row.claim.sourceId }, row };
}

/** The same message is used for approvals. Without a kept approval, it means that the reports could not be read. */
export const isUnread = ({ message, original }: ReviewSnapshot) => !original && message === NOT_CONFIRMED;

function reviewMessage(reviews: ReviewSnapshot): string {
  const { message, refused } = reviews;
  // Beside a refused review stands what can be done with it, so the message is left out.
  if (refused && message === REFUSED) return "";
  return isUnread(reviews) ? "Driver reports could not be read. Refresh to try again." : message;
}

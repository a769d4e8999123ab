import { useState } from "react";
import { counted } from "../../../basics/texts";
import { isLeftAsPlanned, type DeliveryPayload } from "../../../field-protocol/claim";
import type { FieldDownload } from "../../../field-protocol/download";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import { otherQuantities } from "../../../field-protocol/other-quantities";
import { NOT_CONFIRMED } from "../../../field/office/review-controller";
import { companyLabel } from "../../../field/runtime/company-label";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { quantityLabel } from "../../../trips/quantity-label";
import { LONGEST_REASON } from "../../../trips/rules";
import { AlertText } from "../../../ui/frames/alert-text";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { LiveText } from "../../../ui/frames/live-text";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { TextField } from "../../../ui/frames/text-field";
import { Note } from "../../../ui/frames/words";
import { useHomeFlag } from "../../../ui/home-back";
import { Stamp } from "../../../ui/kit/stamp";
import { Ticket, TicketRow, type TicketRowProps } from "../../../ui/kit/ticket";
import { Timeline, type TimelineStep } from "../../../ui/kit/timeline";
import { tripNo } from "../../../ui/kit/trip-words";
import { useLeaveGuard } from "../../../ui/use-leave-guard";
import { useSnapshot } from "../../../ui/use-snapshot";
import { FieldProofs } from "../drivers-reports/field-proofs";
import { OtherWork, useOpenWork } from "../open-requests/other-work";
import { LastLook } from "./last-look";

export interface DeliveryReviewProps {
  runtime: FieldRuntime;
  /** The report as the review controller has it now, because an approval names what was seen. */
  row: FieldInboxRow;
  onBack(): void;
}

const UNSENT =
  "This approval was not sent. Try again. If another save of yours is not confirmed, check that first.";

/** One delivery report. It can be approved once all of its photos were opened. */
export function DeliveryReview({ runtime, row, onBack }: DeliveryReviewProps) {
  const { review, session } = runtime;
  const { claim, download } = row;
  const { busy, message, original } = useSnapshot(review);
  const lease = useSnapshot(session);
  const work = useOpenWork(runtime);
  const [viewedIds, setViewedIds] = useState<readonly string[]>([]);
  const [exception, setException] = useState("");
  const [isConfirming, setConfirming] = useState(false);
  // The controller's message is shown once this approval was asked for: before, it is about another report.
  const [isAsked, setAsked] = useState(false);
  const isUnsaved = isConfirming || exception !== "";
  useHomeFlag("busy", busy);
  useHomeFlag("unsaved", isUnsaved);
  const leave = useLeaveGuard({
    unsaved: isUnsaved,
    busy,
    title: "Leave delivery review?",
    text: "Unsaved review entries will be discarded. Uploaded Driver originals remain intact.",
    keepLabel: "Keep reviewing",
    leaveLabel: "Leave review",
  });
  if (!lease || claim.kind !== "delivery") return null;

  const { payload, evidence } = claim;
  const isOwner = lease.role === "owner";
  const lacksProof = payload.receiver.trim() === "" || evidence.length === 0;
  const isSeen = evidence.every(({ id }) => viewedIds.includes(id));
  const isUnsent = !original && message === NOT_CONFIRMED;
  const mayApprove = isSeen && (!lacksProof || (isOwner && exception.trim() !== ""));

  function approve() {
    setAsked(true);
    // Refused when the report has changed meanwhile: the workspace then shows it as it is now.
    review.confirm(row, lease!, viewedIds, exception).catch(() => {});
  }

  return (
    <DetailScreen
      title={isConfirming ? "Approve this delivery?" : `Trip ${tripNo(download.tripId)}`}
      subtitle={companyLabel(runtime, lease.companyId, "Trip ticket")}
      action={<Stamp tone="wait">For review</Stamp>}
      step={isConfirming}
    >
      {work && work !== "review" && <OtherWork work={work} busy={busy} />}
      <Ticket label={download.customerName} right={plannedLoad(download)}>
        {ticketRows(row, payload).map((line, place, all) => (
          <TicketRow key={place} {...line} last={place === all.length - 1} />
        ))}
      </Ticket>
      <Timeline steps={stepsOf(payload, evidence.length)} />
      <Note>
        Open each photo before you approve. Approving confirms the trip outcome only; no money is recorded.
      </Note>
      <FieldProofs runtime={runtime} row={row} busy={busy} onViewed={setViewedIds} />
      {lacksProof && (
        <AlertText>
          Receiver or supporting photo is missing. Only an Owner may record an explicit proof exception.
        </AlertText>
      )}
      {lacksProof && isOwner && (
        <TextField
          label="Owner proof exception reason"
          multiline
          maxLength={LONGEST_REASON}
          editable={!isConfirming && !busy}
          value={exception}
          onChangeText={setException}
        />
      )}
      <LiveText>{isAsked ? (isUnsent ? UNSENT : message) : ""}</LiveText>
      {isConfirming ? (
        <>
          <LastLook payload={payload} download={download} />
          <ReceiptAction primary disabled={busy || !mayApprove} onPress={approve}>
            Confirm approval
          </ReceiptAction>
          <ReceiptAction quiet disabled={busy} onPress={() => setConfirming(false)}>
            Back to delivery evidence
          </ReceiptAction>
        </>
      ) : (
        <ReceiptAction primary disabled={busy || !mayApprove} onPress={() => setConfirming(true)}>
          Approve delivery
        </ReceiptAction>
      )}
      <ReceiptAction quiet disabled={busy} onPress={() => leave(onBack)}>
        Back to Review
      </ReceiptAction>
    </DetailScreen>
  );
}

const plannedLoad = ({ lines }: FieldDownload) =>
  lines.map(({ quantityMilli, unit }) => `${quantityLabel(quantityMilli)} ${unit}`).join(" + ");

function ticketRows(row: FieldInboxRow, payload: DeliveryPayload): readonly TicketRowProps[] {
  const { download, currentWorkDate } = row;
  const { outcome, receiver, reason, actual } = payload;
  const isDelivered = outcome === "delivered";
  const isNamed = receiver !== "";
  const others = otherQuantities(payload, download.lines);
  const loads = actual.flatMap(({ lineId, quantity }): TicketRowProps[] => {
    const line = download.lines.find(({ id }) => id === lineId);
    const plannedMilli = line?.quantityMilli ?? 0;
    if (isLeftAsPlanned(payload, quantity, plannedMilli)) return [];
    const planned = `${quantityLabel(plannedMilli)} ${line?.unit ?? ""}`;
    const tone = others.some((other) => other.lineId === lineId && other.isStriking) ? "due" : undefined;
    return [{ label: line?.label ?? "Load", value: `${quantity} of ${planned}`.trim(), figure: true, tone }];
  });
  // If the trip has been moved to another day since, the day that the driver's phone showed is added.
  const seen = download.workDate ?? null;
  const isMoved = download.protocol === 2 && seen !== currentWorkDate;
  const workDate = `${currentWorkDate ?? "Not set"}${isMoved ? ` (Driver saw ${seen ?? "not set"})` : ""}`;
  return [
    { label: "Site", value: download.siteName },
    { label: "Truck", value: download.truckName },
    {
      label: "Outcome",
      value: isDelivered ? "Delivered" : "Delivery failed",
      tone: isDelivered ? undefined : "due",
    },
    { label: "Received by", value: isNamed ? receiver : "Missing", tone: isNamed ? undefined : "due" },
    ...loads,
    { label: "Work date", value: workDate },
    ...(reason === "" ? [] : [{ label: "Note", value: reason }]),
  ];
}

function stepsOf({ outcome }: DeliveryPayload, photos: number): readonly TimelineStep[] {
  const delivered = photos > 0 ? "Delivered · photo" : "Delivered";
  const delivery = outcome === "delivered" ? delivered : "Delivery failed";
  return [
    { label: "Dispatched", state: "done" },
    { label: delivery, state: "done", detail: counted(photos, "photo") },
    { label: "Office review", state: "current" },
    { label: "Billed", state: "todo" },
    { label: "Paid", state: "todo" },
  ];
}

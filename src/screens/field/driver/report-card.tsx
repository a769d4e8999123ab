import { View } from "react-native";
import type { DriverFinancialOutcomes, FinancialOutcome } from "../../../field-protocol/outcomes";
import type { FieldQueueRecord } from "../../../field-protocol/queue";
import { Card } from "../../../ui/frames/card";
import { officeStyles } from "../../../ui/frames/office-styles";
import { Heading, Line, Note, Words } from "../../../ui/frames/words";
import { Stamp } from "../../../ui/kit/stamp";
import { tripNo } from "../../../ui/kit/trip-words";
import { useRoles } from "../../../ui/theme/scheme";
import { reportedWords } from "../drivers-reports/report-words";
import {
  bookedReferences,
  claimOf,
  isSeenTo,
  isVainDelivery,
  moneyOf,
  queueLabel,
  queueStamp,
  referenceOf,
} from "./saved-reports";

const ON_WAY = { tone: "wait", word: "Sending" } as const;

/** What has become of a trip since a report that the company can't approve: the driver may have it again. */
export type Since = "changed" | "mine-again" | "reported-again";

const DELIVERY_SINCE: Readonly<Record<Since, string>> = {
  changed: "This report can't be approved. Call the Office.",
  "mine-again": "The trip is yours again. Report it again.",
  "reported-again": "You have reported it again since.",
};

export interface ReportCardProps {
  record: FieldQueueRecord;
  outcomes: DriverFinancialOutcomes | null;
  since: Since;
  /** The references of the payments in the company's book. */
  booked: ReturnType<typeof bookedReferences>;
  isOnWay: boolean;
}

/** One saved report: how far it has come, and what its driver still has to do for it. */
export function ReportCard({ record, outcomes, since, booked, isOnWay }: ReportCardProps) {
  const money = moneyOf(record, outcomes);
  const claim = claimOf(record);
  const isBlocked = record.transfer === "blocked";
  const trip = `Trip ${tripNo(record.download.tripId)}`;
  const { tone, word } = isOnWay ? ON_WAY : queueStamp(record);
  const isSettled = isSeenTo(record, outcomes);
  const deliveryStep = isVainDelivery(record) && !isSettled ? DELIVERY_SINCE[since] : undefined;
  return (
    <Card>
      <View style={officeStyles.between}>
        <Heading>{isBlocked ? "Report kept on phone" : trip}</Heading>
        <Stamp tone={tone}>{word}</Stamp>
      </View>
      <Line strong>{isOnWay ? "Saved on phone · On its way" : queueLabel(record, money)}</Line>
      {record.alreadyReported && (
        <Words>
          {`The Office already has a delivery report of trip ${tripNo(record.download.tripId)}. If this one says something else, tell the Office.`}
        </Words>
      )}
      {record.transfer === "uncertain" && !isOnWay && <Words>This phone checks it by itself.</Words>}
      {deliveryStep !== undefined && <Words>{deliveryStep}</Words>}
      {money && (
        <MoneyReview
          status={money.status}
          isAgainMine={since !== "changed"}
          isSettled={isSettled}
          needsReference={
            money.kind === "collection" && money.status === "needs_review" && booked.has(referenceOf(record))
          }
        />
      )}
      {isSettled && <Words>The Office has seen to it.</Words>}
      {claim && (
        <>
          {isBlocked && !record.alreadyReported && <Line>{trip}</Line>}
          {reportedWords(claim, record.download).map((words, place) => (
            <Line key={place}>{words}</Line>
          ))}
          <Note>{claim.kind}</Note>
          {!isBlocked && <Note selectable>{`Original: ${claim.requestId}`}</Note>}
        </>
      )}
    </Card>
  );
}

interface MoneyReviewProps extends Pick<FinancialOutcome, "status"> {
  isAgainMine: boolean;
  /** The office has nothing left to do for this report. */
  isSettled: boolean;
  /** Another payment in the company's book has the same reference. */
  needsReference: boolean;
}

/** What has become of reported money. If the driver has to do something for it, that stands out. */
function MoneyReview({ status, isAgainMine, isSettled, needsReference }: MoneyReviewProps) {
  const { due } = useRoles();
  const words = `Money review: ${status.replaceAll("_", " ")}`;
  const changed = status === "assignment_changed" && isAgainMine ? REPORT_AGAIN : MONEY_TO_SETTLE[status];
  const nextStep = needsReference ? OTHER_REFERENCE : changed;
  return nextStep === undefined || isSettled ? (
    <Note>{words}</Note>
  ) : (
    <>
      <Line strong color={due}>
        {words}
      </Line>
      <Words>{nextStep}</Words>
    </>
  );
}

const REPORT_AGAIN = "The trip is yours again. Report this money again from it, if you haven't yet.";
const OTHER_REFERENCE =
  "Another payment has this reference. Report this one again with its own, if you haven't yet.";
const MONEY_TO_SETTLE: Readonly<Partial<Record<FinancialOutcome["status"], string>>> = {
  rejected: "Ask the Office for the reason.",
  assignment_changed:
    "Report it again from another trip of this customer, with the same date, if you haven't yet, or ask the Office.",
};

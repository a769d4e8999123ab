import { useMemo } from "react";
import { View } from "react-native";
import type { DriverFinancialOutcomes, FinancialOutcome } from "../../../field-protocol/outcomes";
import type { FieldQueueRecord } from "../../../field-protocol/queue";
import { Card } from "../../../ui/frames/card";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Line, Note, Words } from "../../../ui/frames/words";
import { openFirst } from "../../../ui/kit/choices/in-order";
import { SectionLabel } from "../../../ui/kit/section-label";
import { Stamp } from "../../../ui/kit/stamp";
import { tripNo } from "../../../ui/kit/trip-words";
import { groupWork } from "../../../ui/kit/work-dates";
import { useRoles } from "../../../ui/theme/scheme";
import { useManilaToday } from "../../../ui/use-manila-today";
import { useSnapshot } from "../../../ui/use-snapshot";
import { DriverTabScreen, type DriverTabProps } from "./driver-tab";
import { reportedWords } from "./report-words";
import {
  bookedReferences,
  claimOf,
  isSeenTo,
  isVainDelivery,
  moneyOf,
  queueLabel,
  queueStamp,
  referenceOf,
  unsettledDeliveries,
} from "./saved-reports";
import { TripNewsBanner } from "./trip-news-banner";
import { workDay } from "./work-day";

/** What is still to be reported, and how far the saved reports have come. */
export function ReportTab(tab: DriverTabProps) {
  const { runtime, grant, work, isOnline, isReported, isChanged, isRefused, news } = tab;
  const { field, financialStatus, sync } = runtime;
  const { downloads, queue, busy, sending, photosOnWay } = work;
  const { value: outcomes } = useSnapshot(financialStatus);
  // The trips stand in the order of "My trips": today's come before next week's.
  const today = useManilaToday(downloads);
  const listed = groupWork(
    downloads.filter((download) => !isReported(download)),
    ({ workDate }) => workDate,
    () => true,
    today,
  ).flatMap(({ rows }) => rows);
  const open = openFirst(listed, (download) => !isChanged(download));
  const unsettled = unsettledDeliveries(queue);
  function sinceOf(record: FieldQueueRecord): Since {
    const { tripId, assignmentVersion } = record.download;
    if (isVainDelivery(record) && !unsettled.includes(record)) return "reported-again";
    const now = downloads.find((download) => download.tripId === tripId);
    if (!now || now.assignmentVersion === assignmentVersion || isRefused(now)) return "changed";
    // The company doesn't list a reported trip any more, either: so this is asked first.
    if (isReported(now)) return "reported-again";
    return isChanged(now) ? "changed" : "mine-again";
  }
  const booked = useMemo(() => bookedReferences(queue, outcomes), [queue, outcomes]);
  const newestFirst = queue.map((_, place) => queue.at(-1 - place)!);
  const reports = newestFirst.map((record) => (
    <SavedReport
      key={record.wire.sha256}
      record={record}
      outcomes={outcomes}
      since={sinceOf(record)}
      booked={booked}
      // While reports are sent, those that may have arrived are checked first: the driver has nothing to do for them.
      isOnWay={record.wire.sha256 === photosOnWay || (sending !== "" && record.transfer === "uncertain")}
    />
  ));
  /** What the phone holds, and with signal what the Office has decided since. */
  async function refresh() {
    if ((await field.refresh()) && isOnline) await sync.syncNow();
  }
  return (
    <DriverTabScreen tab={tab} rows={reports}>
      <TripNewsBanner runtime={runtime} news={news} />
      {open.map((download) => (
        <ReceiptAction
          key={download.tripId}
          primary={!isChanged(download)}
          opens
          detail={[
            ...(isChanged(download) ? ["Not assigned to you now"] : []),
            workDay(download, today),
            download.customerName,
            download.siteName,
          ].join(" · ")}
          disabled={busy}
          onPress={() => field.begin(download, "delivery", grant)}
        >
          {`Report delivery · ${tripNo(download.tripId)}`}
        </ReceiptAction>
      ))}
      {queue.length === 0 && downloads.length === 0 && (
        <Words>Nothing to report yet. Each trip on this phone gets a Report delivery button here.</Words>
      )}
      <ReceiptAction disabled={busy} onPress={() => void refresh()}>
        Refresh saved reports
      </ReceiptAction>
      <SectionLabel>{`Saved reports · ${queue.length}`}</SectionLabel>
    </DriverTabScreen>
  );
}

const ON_WAY = { tone: "wait", word: "Sending" } as const;

/** What has become of a trip since a report that the company can't approve: the driver may have it again. */
type Since = "changed" | "mine-again" | "reported-again";

const DELIVERY_SINCE: Readonly<Record<Since, string>> = {
  changed: "This report can't be approved. Call the Office.",
  "mine-again": "The trip is yours again. Report it again.",
  "reported-again": "You have reported it again since.",
};

interface SavedReportProps {
  record: FieldQueueRecord;
  outcomes: DriverFinancialOutcomes | null;
  since: Since;
  /** The references of the payments in the company's book. */
  booked: ReturnType<typeof bookedReferences>;
  isOnWay: boolean;
}

function SavedReport({ record, outcomes, since, booked, isOnWay }: SavedReportProps) {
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
    "Report it again from another trip of this customer, if you haven't yet, or ask the Office.",
};

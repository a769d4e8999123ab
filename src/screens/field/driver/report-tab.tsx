import { useMemo } from "react";
import type { FieldQueueRecord } from "../../../field-protocol/queue";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Words } from "../../../ui/frames/words";
import { openFirst } from "../../../ui/kit/choices/in-order";
import { SectionLabel } from "../../../ui/kit/section-label";
import { tripNo } from "../../../ui/kit/trip-words";
import { groupWork } from "../../../ui/kit/work-dates";
import { useManilaToday } from "../../../ui/use-manila-today";
import { useSnapshot } from "../../../ui/use-snapshot";
import { DriverTabScreen, type DriverTabProps } from "./driver-tab";
import { ReportCard, type Since } from "./report-card";
import { bookedReferences, isVainDelivery, unsettledDeliveries } from "./saved-reports";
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
    <ReportCard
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

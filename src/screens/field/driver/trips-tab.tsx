import { isLikeTrip, type FieldDownload } from "../../../field-protocol/download";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { SideBySide } from "../../../ui/frames/side-by-side";
import { Words } from "../../../ui/frames/words";
import { openFirst } from "../../../ui/kit/choices/in-order";
import { SectionLabel } from "../../../ui/kit/section-label";
import { driverGroupLabel, groupWork } from "../../../ui/kit/work-dates";
import { useManilaToday } from "../../../ui/use-manila-today";
import { useSnapshot } from "../../../ui/use-snapshot";
import { countOf, DriverTabScreen, type DriverTabProps } from "./driver-tab";
import { PhoneControls } from "./phone-controls";
import { isSeenTo, unsettledDeliveries, vainDeliveries } from "./saved-reports";
import { TripCard, type TripStand } from "./trip-card";
import { TripNewsBanner } from "./trip-news-banner";

/** What the driver is to deliver, day by day. */
export function TripsTab(tab: DriverTabProps) {
  const { runtime, grant, work, isOnline, isReported, isChanged, isRefused, news } = tab;
  const { field, sync } = runtime;
  const { downloads, queue, busy, sending } = work;
  // A trip that was cancelled, or went to somebody else, is never reported: it would stay on top for good.
  const isOpen = (download: FieldDownload) => !isReported(download) && !isChanged(download);
  const { value: outcomes } = useSnapshot(runtime.financialStatus);
  const inVain = vainDeliveries(queue);
  const unsettled = unsettledDeliveries(queue);
  function standOf(download: FieldDownload): TripStand {
    const vain = inVain.get(download.tripId);
    if (!isReported(download)) {
      if (isChanged(download)) return "gone";
      if (vain) return "to-report-again";
      return unsettled.some((report) => isLikeTrip(report.download, download)) ? "driven-perhaps" : "open";
    }
    if (!isRefused(download)) return "reported";
    return vain && (isSeenTo(vain, outcomes) || !unsettled.includes(vain)) ? "seen-to" : "refused";
  }
  const groups = groupWork(
    // Within a day, the trips that still have to be reported come first.
    openFirst(downloads, isOpen),
    ({ workDate }) => workDate,
    isOpen,
    useManilaToday(downloads),
  );
  const trips = groups.flatMap(({ group, rows }) => [
    <SectionLabel key={group}>{`${driverGroupLabel[group]} · ${rows.length}`}</SectionLabel>,
    ...rows.map((download) => (
      <TripCard
        key={download.tripId}
        download={download}
        stand={standOf(download)}
        news={news.changes.find((change) => change.download === download)?.what}
        disabled={busy}
        report={(kind) => field.begin(download, kind, grant)}
      />
    )),
  ]);
  const phone = (
    <PhoneControls
      key="this phone"
      runtime={runtime}
      userId={grant.userId}
      isBusy={busy}
      isOnline={isOnline}
    />
  );
  return (
    <DriverTabScreen tab={tab} showsLastReport rows={[...trips, phone]}>
      <SideBySide>
        <ReceiptAction
          primary={countOf(queue, "saved", "uncertain") > 0}
          disabled={busy || sending !== "" || !isOnline}
          onPress={() => void sync.syncNow()}
        >
          Sync saved reports and review results
        </ReceiptAction>
        <ReceiptAction disabled={busy || !isOnline} onPress={() => void field.download()}>
          Download current assignments
        </ReceiptAction>
      </SideBySide>
      <TripNewsBanner runtime={runtime} news={news} />
      {downloads.length === 0 && (
        <Words>
          No trips on this phone yet. Trips appear after the Office assigns them: download current assignments
          when you have signal.
        </Words>
      )}
    </DriverTabScreen>
  );
}

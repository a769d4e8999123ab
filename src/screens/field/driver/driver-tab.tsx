import { useState, type ReactElement, type ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { GRANT_LIFETIME_MS, type FieldDownload } from "../../../field-protocol/download";
import type { FieldGrant, FieldQueueRecord } from "../../../field-protocol/queue";
import type { FieldControllerSnapshot } from "../../../field/controller/controller-core";
import { QUEUE_CHECKED } from "../../../field/controller/sending-steps";
import { withoutFurtherTries } from "../../../field/controller/step-failures";
import { companyLabel } from "../../../field/runtime/company-label";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { Card } from "../../../ui/frames/card";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { LiveText } from "../../../ui/frames/live-text";
import { Line, Note } from "../../../ui/frames/words";
import { manilaDay, manilaHour } from "../../../ui/kit/manila-time";
import { uiManilaToday } from "../../../ui/kit/work-dates";
import { useRoles } from "../../../ui/theme/scheme";
import { space, type } from "../../../ui/theme/tokens";
import { UpdateBanner } from "../../../ui/updates/update-banner";
import { useManilaToday } from "../../../ui/use-manila-today";
import { briefly } from "../drivers-reports/report-words";
import { OfflineBanner, useStepToSending } from "./driver-status";
import { claimOf } from "./saved-reports";
import type { TripNews } from "./trip-news";

/** What each tab of the driver's workspace is given. */
export interface DriverTabProps {
  title: string;
  runtime: FieldRuntime;
  grant: FieldGrant;
  /** What the phone holds of the driver's work. */
  work: FieldControllerSnapshot;
  isOnline: boolean;
  /** Whether the phone holds a report of this trip's delivery. */
  isReported(download: FieldDownload): boolean;
  /** Whether the trip was taken back, or assigned anew, since this download. */
  isChanged(download: FieldDownload): boolean;
  /** Whether the trip had changed before its report came, so that the report can't be approved. */
  isRefused(download: FieldDownload): boolean;
  /** What has become of the trips since the driver last saw them. */
  news: TripNews;
  /** Leads to the driver's money records, where they are offered. */
  openHistory: (() => void) | undefined;
}

export interface DriverTabScreenProps {
  tab: DriverTabProps;
  /** A report that is sent at once leaves no other trace where its driver comes back to, and would be entered again. */
  showsLastReport?: boolean;
  children: ReactNode;
  /** A list below the children, of which only the rows near the screen are drawn: a phone gathers hundreds. */
  rows?: readonly ReactElement[];
}

/** One tab, below the banners and the state of the reports, which all tabs show. */
export function DriverTabScreen({ tab, showsLastReport = false, children, rows }: DriverTabScreenProps) {
  const { title, runtime, grant, work, isOnline } = tab;
  const needsDriver = useStepToSending(runtime) !== null;
  // Otherwise the banner already says when the reports are sent.
  const message = isOnline && !needsDriver ? work.message : withoutFurtherTries(work.message);
  // With no report to send, the phone says so in a dead spot, too, where nothing of the company's was checked.
  const isUntrue = message === QUEUE_CHECKED && (!isOnline || work.isBehind);
  return (
    <DetailScreen title={title} subtitle={companyLabel(runtime, grant.companyId, "Driver")} rows={rows}>
      <UpdateBanner />
      {!isOnline && <OfflineBanner runtime={runtime} />}
      <QueueCard
        {...work}
        message={isUntrue || message === work.keptOut ? "" : message}
        isOnline={isOnline}
        last={showsLastReport ? work.queue.at(-1) : undefined}
        readAt={grant.expiresAt - GRANT_LIFETIME_MS}
      />
      {children}
    </DetailScreen>
  );
}

export const countOf = (queue: readonly FieldQueueRecord[], ...states: FieldQueueRecord["transfer"][]) =>
  queue.filter(({ transfer }) => states.includes(transfer)).length;

const PHOTOS_ON_WAY = "A photo is on its way. Over a weak signal it takes some minutes.";

interface QueueCardProps extends Pick<
  FieldControllerSnapshot,
  "queue" | "sending" | "photosOnWay" | "busy" | "message" | "isBehind"
> {
  isOnline: boolean;
  /** The report to name, if there is one. */
  last: FieldQueueRecord | undefined;
  /** When the trips were last read from the company. */
  readAt: number;
}

/** Whether the company has all that the driver reported, and what came of the last step. */
function QueueCard(props: QueueCardProps) {
  const { queue, sending, photosOnWay, busy, message, isOnline, isBehind, last, readAt } = props;
  const { line, liveText, due } = useRoles();
  const waiting = countOf(queue, "saved", "uncertain");
  const attention = countOf(queue, "blocked");
  const isOpen = waiting > 0 || attention > 0;
  const today = useManilaToday();
  // The report itself only says when its form was opened.
  const sentMs = last?.receipt ? Date.parse(last.receipt.receivedAt) : null;
  const sent = sentMs === null ? "" : `${manilaHour(sentMs)} · `;
  // On the next day, the first trip needs its room on small phones.
  const isOfToday = sentMs === null || uiManilaToday(sentMs) >= today;
  const report = last && isOfToday ? claimOf(last) : undefined;
  return (
    <Card style={[styles.queue, { borderColor: isOpen ? liveText : line }]}>
      <Line strong>{isOpen ? `Waiting to upload: ${waiting}` : "All reports uploaded"}</Line>
      {attention > 0 && <Line strong color={due}>{`Needs attention: ${attention}`}</Line>}
      {last && report && <Line>{`Last report: ${sent}${briefly(report, last.download)}`}</Line>}
      {isOnline && (sending || photosOnWay || !isBehind) ? (
        <Note>{sending || (photosOnWay ? PHOTOS_ON_WAY : fieldCopy(!isSessionPreview).driverOnline)}</Note>
      ) : (
        <Note>{`${isOnline ? "No answer now. " : ""}Trips as of ${timeOrDay(readAt, today)}`}</Note>
      )}
      <StepMessage isBusy={busy}>{message}</StepMessage>
    </Card>
  );
}

const timeOrDay = (timeMs: number, today: string) =>
  uiManilaToday(timeMs) === today ? manilaHour(timeMs) : manilaDay(timeMs);

/** While a step runs, the room of the last message stays free, so that no button moves under a thumb. */
function StepMessage({ children, isBusy }: { children: string; isBusy: boolean }) {
  const [height, setHeight] = useState(0);
  return (
    <View
      style={isBusy && { minHeight: height }}
      onLayout={({ nativeEvent }) => !isBusy && setHeight(nativeEvent.layout.height)}
    >
      <LiveText style={type.small}>{children}</LiveText>
    </View>
  );
}

// The card is as low as it can be, so that a small phone shows the beginning of the first trip below it.
const styles = StyleSheet.create({ queue: { paddingVertical: space.sm, gap: 2 } });

import type { ReactElement, ReactNode } from "react";
import type { FieldDownload } from "../../../field-protocol/download";
import type { FieldGrant, FieldQueueRecord } from "../../../field-protocol/queue";
import type { FieldControllerSnapshot } from "../../../field/controller/controller-core";
import { companyLabel } from "../../../field/runtime/company-label";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { Card } from "../../../ui/frames/card";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { LiveText } from "../../../ui/frames/live-text";
import { Line, Words } from "../../../ui/frames/words";
import { useRoles } from "../../../ui/theme/scheme";
import { UpdateBanner } from "../../../ui/updates/update-banner";
import { OfflineBanner } from "./driver-status";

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
  /** Leads to the driver's money records, where they are offered. */
  openHistory: (() => void) | undefined;
}

export interface DriverTabScreenProps {
  tab: DriverTabProps;
  children: ReactNode;
  /** After the children: a phone gathers hundreds of trips and reports. */
  rows?: readonly ReactElement[];
}

/** One tab, under what concerns them all. */
export function DriverTabScreen({ tab, children, rows }: DriverTabScreenProps) {
  const { title, runtime, grant, work, isOnline } = tab;
  return (
    <DetailScreen title={title} subtitle={companyLabel(runtime, grant.companyId, "Driver")} rows={rows}>
      <UpdateBanner />
      {!isOnline && <OfflineBanner />}
      <QueueCard {...work} isOnline={isOnline} />
      <LiveText>{work.message}</LiveText>
      {children}
    </DetailScreen>
  );
}

export const countOf = (queue: readonly FieldQueueRecord[], ...states: FieldQueueRecord["transfer"][]) =>
  queue.filter(({ transfer }) => states.includes(transfer)).length;

interface QueueCardProps extends Pick<FieldControllerSnapshot, "queue" | "sending"> {
  isOnline: boolean;
}

/** Whether the company has all that the driver reported. */
function QueueCard({ queue, sending, isOnline }: QueueCardProps) {
  const { line, liveText, due } = useRoles();
  const waiting = countOf(queue, "saved", "uncertain");
  const attention = countOf(queue, "blocked");
  const isOpen = waiting > 0 || attention > 0;
  return (
    <Card style={{ borderColor: isOpen ? liveText : line }}>
      <Line strong>{isOpen ? `Waiting to upload: ${waiting}` : "All reports uploaded"}</Line>
      {attention > 0 && <Line strong color={due}>{`Needs attention: ${attention}`}</Line>}
      {isOnline && <Words>{sending || fieldCopy(!isSessionPreview).driverOnline}</Words>}
    </Card>
  );
}

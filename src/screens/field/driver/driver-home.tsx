import { useMemo } from "react";
import { StyleSheet, Text, View } from "react-native";
import { IconButton } from "react-native-paper";
import type { FieldGrant, FieldQueueRecord } from "../../../field-protocol/queue";
import { companyLabel } from "../../../field/runtime/company-label";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { LiveText } from "../../../ui/frames/live-text";
import { officeStyles } from "../../../ui/frames/office-styles";
import { AppTour } from "../../../ui/guide/app-tour";
import { useGuide } from "../../../ui/guide/guide";
import { useHomeBusy } from "../../../ui/home-back";
import { NavBar } from "../../../ui/kit/nav-bar";
import { useRoles } from "../../../ui/theme/scheme";
import { touch, type } from "../../../ui/theme/tokens";
import { UpdateBanner } from "../../../ui/updates/update-banner";
import { useSnapshot } from "../../../ui/use-snapshot";
import { CashTab } from "./cash-tab";
import { OfflineBanner, useDriverOnline } from "./driver-status";
import type { DriverTabProps } from "./driver-tab";
import { ReportTab } from "./report-tab";
import { reportedDeliveries } from "./saved-reports";
import { TripsTab } from "./trips-tab";

const TABS = [
  { label: "My trips", icon: "truck-outline", Content: TripsTab },
  { label: "Report", icon: "camera-outline", Content: ReportTab },
  { label: "My cash", icon: "cash", Content: CashTab },
] as const;
export const FIRST_TAB = TABS[0].label;

export interface DriverHomeProps extends Pick<DriverTabProps, "runtime" | "grant" | "openHistory"> {
  /** The label of the open tab. */
  tab: string;
  onTab(label: string): void;
  onAccount(): void;
}

/** The driver's tabs, under what concerns them all. */
export function DriverHome({ runtime, grant, openHistory, tab, onTab, onAccount }: DriverHomeProps) {
  const { ink } = useRoles();
  const work = useSnapshot(runtime.field);
  const isOnline = useDriverOnline(runtime, grant);
  const isHomeBusy = useHomeBusy();
  const isBusy = work.busy || isHomeBusy;
  const isReported = useMemo(() => reportedDeliveries(work.queue), [work.queue]);
  const { label, Content } = TABS.find((other) => other.label === tab) ?? TABS[0];
  return (
    <DetailScreen
      title={label}
      subtitle={companyLabel(runtime, grant.companyId, "Driver")}
      action={
        <IconButton
          icon="account-circle-outline"
          size={28}
          iconColor={ink}
          accessibilityLabel="Account and connection"
          disabled={isBusy}
          onPress={onAccount}
          style={styles.account}
        />
      }
      footer={<NavBar tabs={TABS} active={label} onChange={onTab} disabled={isBusy} />}
    >
      <UpdateBanner />
      {!isOnline && <OfflineBanner />}
      <QueueCard queue={work.queue} isOnline={isOnline} />
      <LiveText>{work.message}</LiveText>
      <Content {...{ runtime, grant, work, isOnline, isReported, openHistory }} />
      <FirstTour grant={grant} queue={work.queue} />
    </DetailScreen>
  );
}

const countOf = (queue: readonly FieldQueueRecord[], ...states: FieldQueueRecord["transfer"][]) =>
  queue.filter(({ transfer }) => states.includes(transfer)).length;

/** Whether the company has all that the driver reported. */
function QueueCard({ queue, isOnline }: { queue: readonly FieldQueueRecord[]; isOnline: boolean }) {
  const { ink, line, liveText, due } = useRoles();
  const waiting = countOf(queue, "saved", "uncertain");
  const attention = countOf(queue, "blocked");
  const isOpen = waiting > 0 || attention > 0;
  return (
    <View style={[officeStyles.card, { borderColor: isOpen ? liveText : line }]}>
      <Text style={[type.bodyStrong, { color: ink }]}>
        {isOpen ? `Waiting to upload: ${waiting}` : "All reports uploaded"}
      </Text>
      {attention > 0 && (
        <Text style={[type.bodyStrong, { color: due }]}>{`Needs attention: ${attention}`}</Text>
      )}
      {isOnline && <Text style={officeStyles.body}>{fieldCopy(!isSessionPreview).driverOnline}</Text>}
    </View>
  );
}

/** Shows a new driver around, but never over a report that needs them. */
function FirstTour({ grant, queue }: { grant: FieldGrant; queue: readonly FieldQueueRecord[] }) {
  const guide = useGuide(grant.userId, grant.companyId);
  if (!guide.flags || guide.flags.welcome || countOf(queue, "blocked", "uncertain") > 0) return null;
  return <AppTour role="driver" onClose={() => guide.set({ welcome: true, tour: true })} />;
}

const styles = StyleSheet.create({ account: { width: touch, height: touch, margin: 0 } });

import { useMemo } from "react";
import type { FieldGrant, FieldQueueRecord } from "../../../field-protocol/queue";
import { HomeChrome } from "../../../ui/frames/detail-screen";
import { AppTour } from "../../../ui/guide/app-tour";
import { useGuide } from "../../../ui/guide/guide";
import { useHomeBusy } from "../../../ui/home-back";
import { AccountButton } from "../../../ui/kit/account-button";
import { NavBar } from "../../../ui/kit/nav-bar";
import { useSnapshot } from "../../../ui/use-snapshot";
import { CashTab } from "./cash-tab";
import { useDriverOnline } from "./driver-status";
import { countOf, type DriverTabProps } from "./driver-tab";
import { ReportTab } from "./report-tab";
import { changedAssignments, refusedAssignments, reportedDeliveries } from "./saved-reports";
import { tripNews } from "./trip-news";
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

/** The driver's tabs. */
export function DriverHome({ runtime, grant, openHistory, tab, onTab, onAccount }: DriverHomeProps) {
  const work = useSnapshot(runtime.field);
  const { known, downloads } = work;
  const isOnline = useDriverOnline(runtime, grant);
  const isHomeBusy = useHomeBusy();
  const isBusy = work.busy || isHomeBusy;
  const isReported = useMemo(() => reportedDeliveries(work.queue), [work.queue]);
  const { value: outcomes } = useSnapshot(runtime.financialStatus);
  const isRefused = useMemo(() => refusedAssignments(work.queue, outcomes), [work.queue, outcomes]);
  const isChanged = useMemo(() => changedAssignments(known, isRefused), [known, isRefused]);
  const news = useMemo(() => tripNews({ known, downloads }, isReported), [known, downloads, isReported]);
  const { label, Content } = TABS.find((other) => other.label === tab) ?? TABS[0];
  const account = <AccountButton label="Account and connection" disabled={isBusy} onPress={onAccount} />;
  const tabs = <NavBar tabs={TABS} active={label} onChange={onTab} disabled={isBusy} />;
  return (
    <HomeChrome value={{ action: account, footer: tabs }}>
      <Content
        {...{
          title: label,
          runtime,
          grant,
          work,
          isOnline,
          isReported,
          isChanged,
          isRefused,
          news,
          openHistory,
        }}
      />
      <FirstTour grant={grant} queue={work.queue} />
    </HomeChrome>
  );
}

/** Shows a new driver around, but never over a report that needs them. */
function FirstTour({ grant, queue }: { grant: FieldGrant; queue: readonly FieldQueueRecord[] }) {
  const guide = useGuide(grant.userId, grant.companyId);
  if (!guide.flags || guide.flags.welcome || countOf(queue, "blocked", "uncertain") > 0) return null;
  return <AppTour role="driver" onClose={() => guide.set({ welcome: true, tour: true })} />;
}

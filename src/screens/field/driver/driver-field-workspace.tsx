import { usePreventRemove } from "expo-router/react-navigation";
import { useLayoutEffect, useState, type ComponentType } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { HeldPresses } from "../../../ui/frames/held-presses";
import { useHomeBack, useHomeFlag } from "../../../ui/home-back";
import { setSchemeRole } from "../../../ui/theme/scheme";
import { useSnapshotPart } from "../../../ui/use-snapshot";
import { DriverHome, FIRST_TAB } from "./driver-home";
import { FieldReportForm } from "./field-report-form";

export interface DriverFieldWorkspaceProps {
  runtime: FieldRuntime;
  /** Leads to the account. */
  onAccount(): void;
  /** Shows the driver's money records. Without it they are not offered. */
  history?: ComponentType<{ runtime: FieldRuntime; onBack(): void }>;
}

/** A driver's whole day, with signal or without: the trips, their reports and the driver's own cash. */
export function DriverFieldWorkspace({ runtime, onAccount, history: History }: DriverFieldWorkspaceProps) {
  const { field } = runtime;
  // Not the whole snapshot: it changes with every letter of a report.
  const grant = useSnapshotPart(field, (snapshot) => snapshot.grant);
  const reportId = useSnapshotPart(field, ({ draft }) => draft?.sourceId);
  const isBusy = useSnapshotPart(field, ({ busy }) => busy);
  const [tab, setTab] = useState<string>(FIRST_TAB);
  const [showsHistory, setShowsHistory] = useState(false);

  useLayoutEffect(() => {
    setSchemeRole("driver");
    return () => setSchemeRole("office");
  }, []);
  useHomeFlag("busy", isBusy);
  // Leaving locks the driver's work, which must not happen in the middle of a step.
  usePreventRemove(isBusy, () => {});

  // Leads back to "My cash", which then reads the money anew.
  const closeHistory = () => setShowsHistory(false);
  useHomeBack(0, () => {
    if (showsHistory) return closeHistory;
    return reportId === undefined && tab !== FIRST_TAB ? () => setTab(FIRST_TAB) : null;
  });

  const { draft } = field.getSnapshot();
  if (!grant) return null;
  if (History && showsHistory) return <History runtime={runtime} onBack={closeHistory} />;
  return (
    <HeldPresses step={reportId}>
      {draft ? (
        <FieldReportForm key={reportId} runtime={runtime} draft={draft} />
      ) : (
        <DriverHome
          runtime={runtime}
          grant={grant}
          tab={tab}
          onTab={setTab}
          onAccount={onAccount}
          openHistory={History && (() => setShowsHistory(true))}
        />
      )}
    </HeldPresses>
  );
}

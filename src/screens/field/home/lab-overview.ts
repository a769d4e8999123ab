import { useFocusEffect } from "expo-router";
import { useCallback, useState } from "react";
import { createGeneration } from "../../../basics/generation";
import { createObservable } from "../../../basics/observable";
import { appEvents } from "../../../platform/app-events";
import { isSessionPreview } from "../../../session/settings";
import { useReports, type ReportsContext } from "../../../ui/lab-reports";
import { useSnapshot } from "../../../ui/use-snapshot";
import { openLabTrips } from "../../../workspaces/lab/app-lab";
import type { LabTrips } from "../../../workspaces/lab/lab-trips";
import { overviewTrips, type OverviewTrip } from "../../company/trip-lab/trip-overview";

/** The trips that people practise with, as one screen has read them. */
export interface LabOverview {
  rows: readonly OverviewTrip[];
  loading: boolean;
  /** Why there is nothing to show; empty while all is well. */
  error: string;
  /** Reading again may help. */
  canRetry: boolean;
  /** A save of the lab is kept until somebody looks at its result. No other may begin. */
  retainedRequest: boolean;
  /** Only preview builds have a lab. */
  preview: boolean;
  reload(): void;
}

/** The rows are there and current, and what they offer may be done. */
export const isLoaded = ({ preview, loading, error }: LabOverview) => preview && !loading && error === "";

type Reading = Omit<LabOverview, "preview" | "reload">;

const LOADING: Reading = { rows: [], loading: true, error: "", canRetry: false, retainedRequest: false };
const EMPTY: Reading = { ...LOADING, loading: false };
const UNREADABLE: Reading = {
  ...EMPTY,
  error: "Unable to read local trips. Keep this installation and try again. Do not clear app data.",
  canRetry: true,
};

/** Reads the lab's trips whenever the screen is looked at again, and hides them while the app is away. */
export function useOverview(openTrips: () => LabTrips = openLabTrips): LabOverview {
  const { ready, error, reports } = useReports();
  const [reader] = useState(() => createReader(openTrips()));
  const reading = useSnapshot(reader);
  const isReadable = isSessionPreview && ready && error === "";

  useFocusEffect(
    useCallback(() => {
      if (!isReadable) return undefined;
      const stopListening = appEvents.onStateChange((state) => {
        if (state === "foreground") void reader.read(reports);
        else reader.clear();
      });
      void reader.read(reports);
      return () => {
        stopListening();
        reader.ignoreAnswer();
      };
    }, [isReadable, reader, reports]),
  );

  const reload = useCallback(() => void reader.read(reports), [reader, reports]);
  const waiting = error === "" && isSessionPreview ? LOADING : { ...EMPTY, error };
  return { ...(isReadable ? reading : waiting), preview: isSessionPreview, reload };
}

function createReader({ store, journal }: LabTrips) {
  const reading = createObservable(LOADING);
  const asked = createGeneration();

  async function rowsNow(reports: ReportsContext["reports"]): Promise<Reading> {
    try {
      const [trips, saves] = await Promise.all([store.list(), journal.read()]);
      return { ...EMPTY, rows: overviewTrips(trips, reports), retainedRequest: saves?.entry != null };
    } catch {
      return UNREADABLE;
    }
  }

  return {
    getSnapshot: reading.get,
    subscribe: reading.subscribe,
    async read(reports: ReportsContext["reports"]) {
      const isCurrent = asked.next();
      reading.set(LOADING);
      const now = await rowsNow(reports);
      if (isCurrent()) reading.set(now);
    },
    clear() {
      asked.next();
      reading.set(LOADING);
    },
    /** The answer that is on its way comes too late. What is shown stays. */
    ignoreAnswer: () => void asked.next(),
  };
}

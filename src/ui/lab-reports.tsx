import { createContext, useCallback, useContext, useEffect, useMemo, useState, type ReactNode } from "react";
import type { LabDatabase, LabReportRow } from "../storage/create-lab-database";
import * as appLab from "../storage/lab-database";

export type { LabReportRow };

/** The delivery reports that the lab has saved on this phone. */
export interface ReportsContext {
  /** Newest first. */
  reports: readonly LabReportRow[];
  /** The database is open and its first list was read. */
  ready: boolean;
  /** Empty while all is well. */
  error: string;
  /** Reads the list again. A failure goes to the caller, and the list stays. */
  refresh(): Promise<void>;
}

const NOTHING_YET = { reports: [] as readonly LabReportRow[], ready: false, error: "" };
const Reports = createContext<ReportsContext>({ ...NOTHING_YET, refresh: async () => {} });

export const useReports = () => useContext(Reports);

/** Opens the lab database, and gives its reports to every screen below. */
export function ReportsProvider({
  lab = appLab,
  children,
}: {
  lab?: Pick<LabDatabase, "database" | "listReports">;
  children: ReactNode;
}) {
  const [state, setState] = useState(NOTHING_YET);

  const refresh = useCallback(async () => {
    const reports = await lab.listReports();
    setState((before) => ({ ...before, reports }));
  }, [lab]);

  useEffect(() => {
    async function open() {
      try {
        await lab.database();
        await refresh();
        setState((before) => ({ ...before, ready: true }));
      } catch {
        setState({
          ...NOTHING_YET,
          error:
            "Local storage could not be opened. Keep this installation and contact the project team. Do not clear app data or reinstall.",
        });
      }
    }
    void open();
  }, [lab, refresh]);

  const context = useMemo(() => ({ ...state, refresh }), [state, refresh]);
  return <Reports value={context}>{children}</Reports>;
}

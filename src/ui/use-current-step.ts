import { useEffect, useRef } from "react";
import { appEvents } from "../platform/app-events";
import type { AppEvents } from "../platform/ports";
import type { CompanySessionLease } from "../session/company-session";
import type { Watched } from "./use-snapshot";

/** The lease under which a screen was opened, and the session that tells the current one. */
export interface LeaseScope {
  session: Pick<Watched<CompanySessionLease | null>, "getSnapshot">;
  lease: CompanySessionLease | null;
}

/** Wraps an action, which then does nothing once its moment has passed. */
export type CurrentStep = <Values extends unknown[]>(
  action: (...values: Values) => void,
) => (...values: Values) => void;

/**
 * For presses, and for answers that come late: they count only while the screen is shown, the app in
 * the foreground, and the very lease of the scope still the current one. Without a scope the lease
 * doesn't matter.
 */
export function useCurrentStep(scope?: LeaseScope, app: Pick<AppEvents, "state"> = appEvents): CurrentStep {
  const hasLeft = useRef(false);
  useEffect(() => {
    hasLeft.current = false;
    return () => void (hasLeft.current = true);
  }, []);

  return (action) =>
    (...values) => {
      const isSameLease = !scope || (scope.lease !== null && scope.session.getSnapshot() === scope.lease);
      if (!hasLeft.current && app.state() === "foreground" && isSameLease) action(...values);
    };
}

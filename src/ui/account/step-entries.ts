import { useState } from "react";
import type { SessionKind } from "../../session/session-snapshot";

/** What was entered into the present step of a sign-in. */
export interface StepEntries {
  /** The authenticator's six digits. */
  code: string;
  /** Undefined while no backup code is asked for. */
  backupCode: string | undefined;
  /** The new backup codes were written down. */
  areCodesSaved: boolean;
}

const NOTHING: StepEntries = { code: "", backupCode: undefined, areCodesSaved: false };

/** No entry outlives its step: a code is good for one try, and the next step asks for another. */
export function useStepEntries(step: SessionKind) {
  const [state, setState] = useState({ step, entries: NOTHING });
  if (state.step !== step) setState({ step, entries: NOTHING });
  const change = (changed: Partial<StepEntries>) =>
    setState((latest) => ({ ...latest, entries: { ...latest.entries, ...changed } }));
  return { entries: state.entries, change };
}

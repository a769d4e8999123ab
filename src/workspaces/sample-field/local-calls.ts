import type { SendMode } from "../../field-protocol/checks";
import { FieldError, reasonOf } from "../../field-protocol/field-error";
import type { SyntheticFault } from "../../field-server/ports";
import type { FieldCall } from "../../field/runtime/field-calls";
import type { CompanySessionBridge, CompanySessionLease } from "../../session/company-session";
import type { CompanyAuthority } from "../sample-company/company-guard";

export interface LocalCallPorts {
  session: Pick<CompanySessionBridge, "getSnapshot">;
  authority: CompanyAuthority;
  /** Called when the user of the current lease has lost the company. */
  onRevoked(lease: CompanySessionLease): Promise<void>;
}

/**
 * Calls services within this process. They can be made to fail as a network does. If a call is refused because the user
 * has lost the company, the workspace is closed.
 */
export function createLocalCalls({ session, authority, onRevoked }: LocalCallPorts) {
  let armed: SyntheticFault = null;

  function meet(fault: SyntheticFault, mode: SendMode) {
    if (mode !== "post" || armed !== fault) return;
    armed = null;
    throw new FieldError("unavailable");
  }

  /** Asks the authority: the services also refuse a user who is only offline. */
  function isRevoked(lease: CompanySessionLease) {
    try {
      authority.authorize(lease.token, lease.companyId);
      return false;
    } catch {
      return true;
    }
  }

  const call: FieldCall = async (mode, work) => {
    meet("before-post", mode);
    const lease = session.getSnapshot();
    try {
      const answer = await work();
      meet("lost-reply", mode);
      return answer;
    } catch (failure) {
      const isRefused = reasonOf(failure) === "forbidden" && session.getSnapshot() === lease;
      if (lease && isRefused && isRevoked(lease)) await onRevoked(lease);
      throw failure;
    }
  };

  return {
    call,
    /** Has the next report or review that is posted meet this fault. */
    arm(fault: SyntheticFault) {
      armed = fault;
    },
  };
}

import { parseCompanies, refusalReason, type AccessGateway, type CompanyMembershipRow } from "./access";
import type { PhoneKeep } from "./phone-keep";
import { isFailure } from "./session-failure";
import type { SessionJournal } from "./session-journal";
import type { SessionPort } from "./session-records";
import type { SessionRenewal } from "./session-renewal";
import type { Session } from "./session-token";

export const SIGN_IN_AGAIN = "Please sign in again.";
const CLOCK_AHEAD =
  "This phone's clock is ahead, or its time zone is wrong, so your sign-in ended at once. Set date, time and time zone to automatic (Settings, Date and time), then sign in again.";

/** Where a question to the service can lead. */
type Standing = "signed_out" | "ready" | "challenge" | "setup_required" | "recovery_required";

export interface SessionInspectionOptions {
  auth: SessionPort;
  /** Lists the companies also before it is decided which state the user is in. */
  companies: AccessGateway;
  phoneKeep: PhoneKeep | undefined;
  journal: SessionJournal;
  renewal: SessionRenewal;
  tell(message: string): void;
}

/** Asks the service which state the user is in. Every operation ends in what this says. */
export function createSessionInspection(options: SessionInspectionOptions) {
  const { auth, companies, phoneKeep, journal, renewal, tell } = options;
  let verifiedFactorId: string | null = null;
  /** Also true without any company: the service may hide an owner's company until the authenticator was asked. */
  let mayBeOffice = false;
  let listed: CompanyMembershipRow[] | null = null;

  async function inspect(): Promise<Standing> {
    listed = null;
    if (journal.isStuck()) return "recovery_required";
    const { pending, session: stored } = journal.record();
    const isOver = !stored || !journal.isLive(stored) || !(await isAccepted(stored));
    if (isOver) {
      if (stored) await journal.clear();
      const outcome = await renewal.renew();
      if (outcome === "refused" || (outcome === "nothing_kept" && pending)) tell(SIGN_IN_AGAIN);
    }
    const { session } = journal.record();
    if (!session) return endSession();
    if (!journal.isLive(session)) return endAtOnce();
    if (isOver && !(await isAccepted(session))) {
      if (pending) tell(SIGN_IN_AGAIN);
      return endSession();
    }
    await journal.save(null);
    return standingOf(session);
  }

  /** False when the service says that the session is over. A phone whose clock is behind learns it from there alone. */
  async function isAccepted(session: Session): Promise<boolean> {
    try {
      const [factor, ...others] = await auth.inspect(session);
      verifiedFactorId = factor?.status === "verified" && others.length === 0 ? factor.id : null;
      return true;
    } catch (failure) {
      if (isFailure(failure, "expired")) return false;
      throw failure;
    }
  }

  async function standingOf({ aal }: Session): Promise<Standing> {
    if (aal === "aal2" && verifiedFactorId) return "ready";
    if (aal === "aal1" && (await mayWorkWithoutAuthenticator())) return "ready";
    return verifiedFactorId ? "challenge" : "setup_required";
  }

  /** True for drivers and office members; an owner's membership asks for the authenticator. */
  async function mayWorkWithoutAuthenticator(): Promise<boolean> {
    mayBeOffice = false;
    try {
      listed = await companies.listCompanies();
      const memberships = parseCompanies(listed);
      const hasNone = memberships.length === 0;
      mayBeOffice = hasNone || memberships.some(({ role }) => role === "office");
      // A driver whom the company let go isn't asked to set up an authenticator: no company would open by it.
      return hasNone ? verifiedFactorId === null : memberships.every(isOpenWithoutAuthenticator);
    } catch (failure) {
      if (refusalReason(failure) === "mfa_required") return false;
      throw failure;
    }
  }

  /** For a new session that has already ended by this phone's clock. Every other would, too. */
  async function endAtOnce(): Promise<Standing> {
    tell(CLOCK_AHEAD);
    return endSession();
  }

  async function endSession(): Promise<Standing> {
    phoneKeep?.doubt();
    const { session, pending } = journal.record();
    if (session || pending) await journal.clear();
    return "signed_out";
  }

  return {
    inspect,
    endAtOnce,
    /** The user's one authenticator, when there is exactly one and it is verified. */
    verifiedFactorId: () => verifiedFactorId,
    /** The companies that this inspection has listed, given out once, so that the next screen needn't ask again. */
    takeListed() {
      const rows = listed;
      listed = null;
      return rows;
    },
    /** Whether an authenticator would open more to the user. */
    mayProveMore: () =>
      journal.record().session?.aal === "aal1" && (verifiedFactorId !== null || mayBeOffice),
  };
}

export function isOpenWithoutAuthenticator({ role }: Pick<CompanyMembershipRow, "role">): boolean {
  return role === "driver" || role === "office";
}

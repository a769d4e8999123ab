import { systemTimers, type TimerPorts } from "../../../basics/expiry-timer";
import { createObservable } from "../../../basics/observable";
import type { FieldGrant } from "../../../field-protocol/queue";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { SessionKind } from "../../../session/session-snapshot";
import type { OfficeTarget } from "../office/office-screens";
import {
  fieldRoute,
  hasAnswered,
  type FieldEntrance,
  type FieldMoment,
  type FieldPast,
  type FieldRoute,
  type FieldStep,
} from "./field-route";

export interface FieldEntrySnapshot extends Pick<FieldRoute, "screen" | "hasSavedWork" | "needsSignal"> {
  /** Where the office's workspace starts; null for its first page. */
  readonly target: OfficeTarget | null;
  /** The home has seen that the user may choose among companies. */
  readonly hasChoice: boolean;
}

export interface FieldEntry {
  getSnapshot(): FieldEntrySnapshot;
  subscribe(listener: () => void): () => void;
  /** Opens the workspace of the company that is chosen, or the work that the phone holds. */
  open(): Promise<void>;
  /** Leaves the workspace for the account. */
  leave(): void;
  /** To be called when the screen is looked at again: what the office had read was cleared meanwhile. */
  comeBack(): void;
  /** Asks the office's user for the authenticator; their workspace then starts at the target. */
  stepUp(target: OfficeTarget): void;
  /** What the phone's back button does on the account; null to leave it to the system. */
  back(): (() => void) | null;
  dispose(): void;
}

/** How long the entry waits before it asks a service again that gave no answer. The last of these pauses repeats. */
const CHECK_AGAIN_MS = [5000, 15_000, 60_000] as const;
const [, , EACH_TIME_MS] = CHECK_AGAIN_MS;

const ASKS_WHO: ReadonlySet<SessionKind> = new Set(["signed_out", "challenge", "setup_required"]);

const NOTHING: FieldPast = {
  openedLeaseId: null,
  automaticLeaseId: null,
  stepUp: null,
  hasLeft: false,
  returnedUserId: null,
  workOf: null,
  ranOut: null,
};

/** Leads the user of field work to their workspace, and back to the account, as long as its screen is there. */
export function createFieldEntry(
  runtime: FieldRuntime,
  entrance: FieldEntrance,
  clock: TimerPorts = systemTimers,
): FieldEntry {
  const { account, session, availability, field, review } = runtime;
  let past = NOTHING;
  let lastGrant: FieldGrant | null = null;
  let target: OfficeTarget | null = null;
  let hasChoice = false;
  let isScheduled = false;
  let isDisposed = false;
  let isReached = true;
  /** How often the service was asked since the connection last changed. */
  let timesAsked = 0;
  let timer: unknown;
  const state = createObservable(snapshot());

  function moment(): FieldMoment {
    return {
      account: account.getSnapshot(),
      access: account.access.getSnapshot(),
      lease: session.getSnapshot(),
      field: field.getSnapshot(),
      openedUserId: account.openedUserId(),
    };
  }

  function route(): FieldRoute {
    return fieldRoute(moment(), past, entrance);
  }

  function snapshot(): FieldEntrySnapshot {
    const { screen, hasSavedWork, needsSignal } = route();
    return { screen, hasSavedWork, needsSignal, target, hasChoice };
  }

  function remember(changes: Partial<FieldPast>) {
    past = { ...past, ...changes };
  }

  /** A change shows at once, so that nothing hidden stays in sight. The next step waits until all listeners know. */
  function follow() {
    notice(moment());
    noticeReach();
    const next = snapshot();
    const shown = state.get();
    if (Object.entries(next).some(([key, value]) => shown[key as keyof typeof next] !== value))
      state.set(next);
    if (isScheduled) return;
    isScheduled = true;
    queueMicrotask(() => {
      isScheduled = false;
      const { step } = route();
      if (isDisposed || !step) return;
      take(step);
      follow();
    });
  }

  function notice({ account: { kind }, access, field: { grant }, openedUserId }: FieldMoment) {
    const mayChoose = access.kind === "choose_company" && access.companies.length > 1;
    if (entrance.home && access.kind === "choose_company") hasChoice = mayChoose;
    if (kind === "locked") remember({ returnedUserId: null });
    // A user who passes the phone's lock on the account page stays there.
    if (past.hasLeft && openedUserId) remember({ returnedUserId: openedUserId });
    if (grant) remember({ workOf: grant.userId, ranOut: null });
    else if (lastGrant) void noteTime(lastGrant.userId);
    lastGrant = grant;
    // A user who signs in, chooses a company or comes back to the app wants to get on to work.
    if (mayChoose || ASKS_WHO.has(kind) || !availability.getSnapshot().foreground)
      remember({ hasLeft: false });
  }

  function noticeReach() {
    const answer = hasAnswered(moment());
    if (answer === null || answer === isReached) return;
    isReached = answer;
    timesAsked = 0;
    wait();
  }

  function wait() {
    clock.clearTimer(timer);
    const delayMs = isReached ? EACH_TIME_MS : (CHECK_AGAIN_MS[timesAsked] ?? EACH_TIME_MS);
    timer = clock.setTimer(() => {
      timesAsked += 1;
      wait();
      checkAgain();
      follow();
    }, delayMs);
  }

  function take(step: FieldStep) {
    switch (step.do) {
      case "select":
        // The service has listed this company a moment ago.
        account.access.choose(step.companyId);
        break;
      case "reopen":
        void reopen(step.userId, step.companyId);
        break;
      case "disable":
        // If this fails, the driver's work says so, and stays locked.
        field.signout(step.userId).catch(() => {});
        break;
      case "hide":
        remember({ returnedUserId: account.openedUserId() });
        field.lock();
        break;
      case "open":
        remember({ automaticLeaseId: session.getSnapshot()?.leaseId ?? null });
        void open();
        break;
      case "end_step_up":
        openOffice(session.getSnapshot()?.aal === "aal2" ? (past.stepUp?.target ?? null) : null);
        remember({ stepUp: null });
        break;
      case "forget_step_up":
        remember({ stepUp: null });
        break;
    }
  }

  function openOffice(startsAt: OfficeTarget | null) {
    target = startsAt;
    remember({ openedLeaseId: session.getSnapshot()?.leaseId ?? null });
    void review.refresh();
  }

  async function open(): Promise<void> {
    remember({ hasLeft: false });
    // The lease may be gone because its token has ended: this renews the token, or locks the session.
    if (!session.getSnapshot()) await session.refresh();
    const lease = session.getSnapshot();
    if (lease && lease.role !== "driver") {
      openOffice(null);
      follow();
      return;
    }
    const userId = account.openedUserId();
    const mayReopen = userId !== null && (!lease || lease.userId === userId);
    // Trips that the phone holds open at once, and are read again while the driver works.
    if (mayReopen && (await reopen(userId, lease?.companyId))) return;
    if (lease && session.getSnapshot() === lease) await field.download(false);
  }

  async function reopen(userId: string, companyId?: string): Promise<boolean> {
    remember({ returnedUserId: userId });
    const isOpen = await field.reopen(userId, companyId);
    if (!isOpen) {
      remember({ workOf: null });
      await noteTime(userId);
    }
    follow();
    return isOpen;
  }

  /** The driver's work is closed: was it locked, or has its time run out? */
  async function noteTime(userId: string): Promise<void> {
    const hasRunOut = await field.hasRunOut(userId);
    if (!field.getSnapshot().grant) remember({ ranOut: hasRunOut ? userId : null });
    follow();
  }

  function checkAgain() {
    const { account: signIn, field: driver, openedUserId } = moment();
    const { needsSignal } = route();
    const isOfficeOpen = past.openedLeaseId !== null && !past.stepUp;
    const isAtWork = driver.grant ? driver.grant.userId === openedUserId : isOfficeOpen;
    // On the account page, only the user can settle a request that got no answer.
    const mayAsk = isAtWork || needsSignal || signIn.kind !== "recovery_required";
    if (!isReached && mayAsk) void account.restore();
    // On a bad line the sign-in can succeed and the download fail: the work is then opened once more.
    else if (needsSignal) remember({ automaticLeaseId: null });
  }

  function comeToConnection() {
    timesAsked = 0;
    wait();
    checkAgain();
    follow();
  }

  const ends = [
    ...[account, account.access, session, field].map((source) => source.subscribe(follow)),
    runtime.onConnection(comeToConnection),
  ];
  wait();
  follow();

  return {
    getSnapshot: state.get,
    subscribe: state.subscribe,
    open,
    leave() {
      target = null;
      remember({ hasLeft: true, openedLeaseId: null });
      review.clear();
      field.lock();
      follow();
    },
    comeBack() {
      remember({ hasLeft: false });
      follow();
      if (route().screen === "office") void review.refresh();
    },
    stepUp(startsAt) {
      const lease = session.getSnapshot();
      if (!lease) return;
      target = null;
      remember({ stepUp: { companyId: lease.companyId, target: startsAt } });
      account.stepUp();
    },
    back: () => (route().leadsBack ? () => void open() : null),
    dispose() {
      isDisposed = true;
      clock.clearTimer(timer);
      for (const end of ends) end();
    },
  };
}

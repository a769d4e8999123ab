import { createGeneration } from "../basics/generation";
import { createObservable } from "../basics/observable";
import { PILOT_FIELD_LIMITS } from "../field-protocol/limits";
import { parseDriverFinancialOutcomes, type DriverFinancialOutcomes } from "../field-protocol/outcomes";
import type { CompanySessionBridge } from "../session/company-session";
import { fieldCopy } from "../session/wording";
import type { FieldController } from "./controller/field-controller";

export interface FinancialStatusSnapshot {
  readonly value: DriverFinancialOutcomes | null;
  /** The sentence that the screen shows; empty for none. */
  readonly message: string;
}

/** What became of the money that the driver reported, for as long as this very driver is signed in. */
export interface FieldFinancialStatus {
  getSnapshot(): FinancialStatusSnapshot;
  subscribe(listener: () => void): () => void;
  /** Answers whether current results are shown. Never rejects. */
  refresh(): Promise<boolean>;
  /** Refreshes for a driver who looks at the results. If that fails, they stay on the screen, with a message. */
  look(): Promise<boolean>;
  clear(): void;
  dispose(): void;
}

const NOTHING: FinancialStatusSnapshot = { value: null, message: "" };
const NOT_CHECKED: FinancialStatusSnapshot = {
  value: null,
  message: "Financial results could not be checked. Keep the original and sync again when connected.",
};
const NOT_READ_AGAIN = "No answer this time. This is how it stood when it was last read.";

export function createFieldFinancialStatus(
  field: Pick<FieldController, "getSnapshot" | "subscribe">,
  session: Pick<CompanySessionBridge, "getSnapshot" | "subscribe">,
  outcomes: () => Promise<unknown>,
  isConnected = false,
): FieldFinancialStatus {
  const state = createObservable(NOTHING);
  const asked = createGeneration();
  let seenGrant = field.getSnapshot().grant;
  let isDisposed = false;

  function clear() {
    asked.next();
    if (state.get() !== NOTHING) state.set(NOTHING);
  }

  const unsubscribes = [
    field.subscribe(() => {
      const { grant } = field.getSnapshot();
      if (grant === seenGrant) return;
      seenGrant = grant;
      clear();
    }),
    session.subscribe(clear),
  ];

  async function ask(afterFailure: () => FinancialStatusSnapshot): Promise<boolean> {
    const lease = session.getSnapshot();
    const { grant } = field.getSnapshot();
    const isTheirs =
      lease?.online === true &&
      lease.role === "driver" &&
      lease.companyId === grant?.companyId &&
      lease.userId === grant.userId;
    if (isDisposed || !grant || !isTheirs) {
      clear();
      return false;
    }

    const isLast = asked.next();
    const answer = await read(grant).catch(() => null);
    // A lease can also run out without telling its listeners.
    if (!isLast() || session.getSnapshot() !== lease || field.getSnapshot().grant !== grant) return false;
    state.set(answer ?? afterFailure());
    return answer !== null;
  }

  async function read(owner: { companyId: string; userId: string }): Promise<FinancialStatusSnapshot> {
    // The largest server has at most so many reports of one driver.
    const value = parseDriverFinancialOutcomes(await outcomes(), owner, PILOT_FIELD_LIMITS.claims);
    return { value, message: fieldCopy(isConnected).moneyRead };
  }

  return {
    getSnapshot: state.get,
    subscribe: state.subscribe,
    refresh: () => ask(() => NOT_CHECKED),
    look: () =>
      ask(() => {
        const { value } = state.get();
        return value ? { value, message: NOT_READ_AGAIN } : NOT_CHECKED;
      }),
    clear,
    dispose() {
      isDisposed = true;
      for (const unsubscribe of unsubscribes) unsubscribe();
      clear();
    },
  };
}

import { createObservable } from "../basics/observable";
import type { SendMode } from "../field-protocol/checks";
import type { SyntheticFault } from "./ports";

export type SyntheticFaults = ReturnType<typeof createSyntheticFaults>;

/** Holds the fault that the next post of one service will meet. Requests for a result don't meet it. */
export function createSyntheticFaults(messages: Record<Exclude<SyntheticFault, null>, string>) {
  const armed = createObservable<SyntheticFault>(null);
  return {
    arm: armed.set,
    armed: armed.get,
    subscribe: armed.subscribe,
    /**
     * Runs the request, and has a post fail before or after it, as armed. The fault is used up even if the post
     * fails by itself.
     */
    async meet<Result>(mode: SendMode, run: () => Promise<Result>): Promise<Result> {
      if (mode !== "post") return run();
      const fault = armed.get();
      armed.set(null);
      if (fault === "before-post") throw new Error(messages[fault]);
      const result = await run();
      if (fault === "lost-reply") throw new Error(messages[fault]);
      return result;
    },
  };
}

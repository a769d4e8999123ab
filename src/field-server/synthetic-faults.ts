import { createObservable } from "../basics/observable";
import type { SendMode } from "../field-protocol/checks";
import type { SyntheticFault } from "./ports";

export type SyntheticFaults = ReturnType<typeof createSyntheticFaults>;

/** One service's armed fault. Its next post meets it; whoever asks for a result does not. */
export function createSyntheticFaults(messages: Record<Exclude<SyntheticFault, null>, string>) {
  const armed = createObservable<SyntheticFault>(null);
  return {
    arm: armed.set,
    armed: armed.get,
    subscribe: armed.subscribe,
    /** Runs what a caller may ask for. A post that fails by itself says so, and has used up the fault. */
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

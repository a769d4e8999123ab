import { around } from "./around";

/** The same calls, with a moment before and after each: what happens there happens while somebody waits. */
export function withMoments<Calls extends object>(calls: Calls, moment: () => void): Calls {
  const watched = Object.entries(calls).map(([name, call]) => [
    name,
    typeof call === "function" ? around(moment, call as () => Promise<unknown>) : call,
  ]);
  return Object.fromEntries(watched) as Calls;
}

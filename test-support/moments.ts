import { isRecord } from "../src/basics/records";
import { around } from "./around";

/** The same calls, with a moment before and after each: what happens there happens while somebody waits. */
export function withMoments<Calls extends object>(calls: Calls, moment: () => void): Calls {
  const watched = Object.entries(calls).map(([name, call]) => [
    name,
    typeof call === "function" ? around(moment, call as () => Promise<unknown>) : call,
  ]);
  return Object.fromEntries(watched) as Calls;
}

/**
 * A moment in a call of the phone's storage, its camera or the network: "before queue.insert", "after
 * send". What happens there may lock the app; what it throws is the call's failure; what never ends is
 * an app that was killed.
 */
export type Happening = (moment: string) => void | Promise<void>;

/** The same port, with a moment before and after each of its calls, also of the ports in it. */
export function eventful<Port extends object>(port: Port, happening: Happening, path = ""): Port {
  const members = Object.entries(port).map(([name, member]: [string, unknown]) => {
    if (isRecord(member)) return [name, eventful(member, happening, `${path}${name}.`)];
    if (typeof member !== "function") return [name, member];
    return [
      name,
      async (...parameters: unknown[]) => {
        await happening(`before ${path}${name}`);
        const result: unknown = await member(...parameters);
        await happening(`after ${path}${name}`);
        return result;
      },
    ];
  });
  return Object.fromEntries(members) as Port;
}

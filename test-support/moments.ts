import { isRecord } from "../src/basics/records";
import { around } from "./around";

/**
 * The same calls, with `moment` called before and after each. What it does happens while the app waits for the
 * call.
 */
export function withMoments<Calls extends object>(calls: Calls, moment: () => void): Calls {
  const watched = Object.entries(calls).map(([name, call]) => [
    name,
    typeof call === "function" ? around(moment, call as () => Promise<unknown>) : call,
  ]);
  return Object.fromEntries(watched) as Calls;
}

/**
 * Called before and after each call of the phone's storage, its camera or the network, with a name such as "before
 * queue.insert" or "after send". When it throws, the call fails; when it never ends, that is as if the app had been
 * killed.
 */
export type Happening = (moment: string) => void | Promise<void>;

/** The same port, with `happening` called before and after each of its calls, also those of ports within it. */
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

/*
 * Tests the colour scheme against a small store in memory: how preference and role give a scheme,
 * when listeners are told, and what is written. The later tests cover loading, a store that
 * throws, and a choice that overtakes a read.
 */
import { expect, test } from "vitest";
import { createColourScheme, type SchemePreference } from "./colour-scheme";

/** A store whose answers and writes can be held back. */
function keptScheme(kept: string | null = null) {
  const store = {
    kept,
    writes: [] as string[],
    get: async () => store.kept,
    async set(_item: string, text: string) {
      store.writes.push(text);
    },
  };
  const scheme = createColourScheme(store);
  const changes: string[] = [];
  // One entry for each notice, even when the scheme is the same as before, so the length counts
  // the notices.
  scheme.subscribe(() => changes.push(scheme.current()));
  return { store, scheme, changes };
}

test.for([
  ["auto", "owner", "dark"],
  ["auto", "office", "dark"],
  ["auto", "driver", "light"],
  ["dark", "driver", "dark"],
  ["light", "office", "light"],
] as const)("%s is for a working %s: %s", ([preference, role, expected]) => {
  const { scheme } = keptScheme();
  scheme.setPreference(preference);
  scheme.setRole(role);
  expect(scheme.current()).toBe(expected);
});

test("a choice is applied at once and kept; the same choice again changes and writes nothing", async () => {
  const { scheme, store, changes } = keptScheme();
  scheme.setPreference("light");
  scheme.setPreference("light");
  scheme.setPreference("dark");
  // Office is the role from the start, so this tells nobody.
  scheme.setRole("office");
  expect(changes).toEqual(["light", "dark"]);
  // Each write waits for the one before it in a promise chain, so the writes come after the calls
  // have returned.
  await expect.poll(() => store.writes).toEqual(["light", "dark"]);
});

// A valid stored value is told even when it equals the starting "auto"; "Dark" fails the exact
// comparison and is ignored.
test.for<[kept: string | null, preference: SchemePreference, timesTold: number]>([
  ["light", "light", 1],
  ["auto", "auto", 1],
  ["Dark", "auto", 0],
  ["system", "auto", 0],
  [null, "auto", 0],
])("loading %j leaves the preference %s", async ([kept, preference, timesTold]) => {
  const { scheme, changes } = keptScheme(kept);
  await scheme.load();
  expect(scheme.preference()).toBe(preference);
  expect(changes).toHaveLength(timesTold);
});

test("a store that fails costs the user nothing but the memory of the choice", async () => {
  // It throws at once instead of returning a rejected promise; load's try and the write chain's
  // catch must both take that.
  const refuse = () => {
    throw new Error("no secure storage");
  };
  const scheme = createColourScheme({ get: refuse, set: refuse });
  await scheme.load();
  scheme.setPreference("light");
  scheme.setPreference("dark");
  await scheme.load();
  expect(scheme.current()).toBe("dark");
});

test("a choice made while the kept one is read is not undone by it", async () => {
  const { scheme } = keptScheme("dark");
  const loading = scheme.load();
  // The read is already pending at this point, so load finds "dark" only after the choice and
  // drops it.
  scheme.setPreference("light");
  await loading;
  expect(scheme.preference()).toBe("light");
});

import { createObservable } from "../../basics/observable";
import type { SecureStore } from "../../platform/ports";
import type { CompanyRole } from "../../team/team-records";
import type { ColourScheme } from "./tokens";

export type SchemePreference = "auto" | "dark" | "light";

const ITEM = "pantrova.scheme";

/** The user's stored preference, and the working role that decides what "auto" means. */
export function createColourScheme(store: Pick<SecureStore, "get" | "set">) {
  const state = createObservable<{ preference: SchemePreference; role: CompanyRole }>({
    preference: "auto",
    role: "office",
  });
  let chosenHere = false;
  let lastWrite = Promise.resolve();

  /** Drivers work outdoors, where only a light screen can be read. */
  function current(): ColourScheme {
    const { preference, role } = state.get();
    if (preference !== "auto") return preference;
    return role === "driver" ? "light" : "dark";
  }

  function setRole(role: CompanyRole) {
    if (role !== state.get().role) state.set({ ...state.get(), role });
  }

  function setPreference(preference: SchemePreference) {
    if (preference === state.get().preference) return;
    chosenHere = true;
    state.set({ ...state.get(), preference });
    // Writes go one after the other, so that the last of two quick choices stays. A failed one isn't worth a message.
    lastWrite = lastWrite.then(() => store.set(ITEM, preference)).catch(() => {});
  }

  async function load() {
    try {
      const kept = await store.get(ITEM);
      // A choice made while the store was read is newer than what it held.
      if (isPreference(kept) && !chosenHere) state.set({ ...state.get(), preference: kept });
    } catch {
      // The scheme stays as it is.
    }
  }

  return {
    current,
    preference: () => state.get().preference,
    subscribe: state.subscribe,
    setRole,
    setPreference,
    load,
  };
}

function isPreference(text: string | null): text is SchemePreference {
  return text === "auto" || text === "dark" || text === "light";
}

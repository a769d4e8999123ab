import { parsedJson } from "../basics/json";
import type { SecureStore } from "../platform/ports";
import { storedSession, type SessionVault } from "./session-records";

/** The record of who is signed in, in one item of the phone's secure store. */
export function createSessionVault(store: SecureStore, item: string, audience: string): SessionVault {
  return {
    async read() {
      const text = await store.get(item, "after-unlock");
      return text === null ? null : storedSession(parsedJson(text), audience);
    },
    async write(record) {
      await store.set(item, JSON.stringify(storedSession(record, audience)), "after-unlock");
    },
    clear: () => store.delete(item, "after-unlock"),
  };
}

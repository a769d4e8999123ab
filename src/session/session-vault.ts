import { parsedJson } from "../basics/json";
import { isRecord } from "../basics/records";
import type { SecureStore } from "../platform/ports";
import { storedSession, type SessionVault } from "./session-records";

/** The record of who is signed in, in one item of the phone's secure store. */
export function createSessionVault(store: SecureStore, item: string, audience: string): SessionVault {
  return {
    async read() {
      const text = await store.get(item, "after-unlock");
      if (text === null) return null;
      const record = parsedJson(text);
      // An earlier release may have signed in at another address: at this one, nobody is.
      const writtenFor = isRecord(record) && record["audience"];
      const isElsewhere = typeof writtenFor === "string" && writtenFor !== audience;
      const stored = storedSession(record, isElsewhere ? writtenFor : audience);
      return isElsewhere ? null : stored;
    },
    async write(record) {
      await store.set(item, JSON.stringify(storedSession(record, audience)), "after-unlock");
    },
    clear: () => store.delete(item, "after-unlock"),
  };
}

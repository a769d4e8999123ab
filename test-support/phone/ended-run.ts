import type { SqlConnection } from "../../src/platform/ports";
import type { StoragePorts } from "../../src/storage/keyed-connection";
import { deferred } from "../deferred";
import type { MemoryStorage } from "./storage";

/**
 * Starts something in a run of the app that gets only so many answers from the phone. After them, a killed app
 * never hears of its next call, and on a full disk each further call fails. False when the work was done before
 * that.
 */
export async function startEndingAfter(
  calls: number,
  phone: MemoryStorage,
  end: "killed" | "disk full",
  start: (storage: StoragePorts) => Promise<unknown>,
): Promise<boolean> {
  const ended = deferred();
  let left = calls;
  const mortal = <Service extends object>(service: Service): Service =>
    new Proxy(service, {
      get(target, name) {
        const operation: unknown = Reflect.get(target, name);
        if (typeof operation !== "function" || name === "exclusively") return operation;
        return async (...parameters: unknown[]) => {
          if (left === 0) ended.resolve();
          if ((left -= 1) < 0) {
            if (end === "killed") return new Promise(() => {});
            throw new Error("database or disk is full");
          }
          const result: unknown = await operation.apply(target, parameters);
          return name === "open" ? mortal(result as SqlConnection) : result;
        };
      },
    });
  const { files, secureStore, crypto } = phone;
  const started = start({
    files: mortal(files),
    secureStore: end === "killed" ? mortal(secureStore) : secureStore,
    crypto,
  }).then(
    () => false,
    () => true,
  );
  return end === "killed" ? Promise.race([ended.promise.then(() => true), started]) : started;
}

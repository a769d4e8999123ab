import { createSingleFlight } from "../../basics/single-flight";
import type { FieldDownload } from "../../field-protocol/download";
import { isDriverOnline } from "../../field-protocol/driver-lease";
import { isRepetition, saysTheSame } from "../../field-protocol/stored-downloads";
import type { ControllerCore } from "./controller-core";

const MINUTE_MS = 60_000;
const LEAST_PAUSE_MS = MINUTE_MS / 6;
const PAUSE_WHERE_DEAR_MS = 60 * MINUTE_MS;

/**
 * How the driver's trips are kept as the company has them, beside all that the driver does: a report in hand
 * answers its own download, whatever becomes of its trip meanwhile.
 */
export function createReadingSteps(core: ControllerCore, grantLifetimeMs: number) {
  const { memory, state, publish, requireHeld, reloadTrips } = core;
  const { store, now, lease: currentLease } = core.ports;
  const flight = createSingleFlight();
  /** A company has room for so many downloads. An earlier server makes new ones of trips that are as they were. */
  let isDear = false;

  /** Reads once more under a new lease: the answer to the one before is nobody's. */
  async function readTrips(): Promise<boolean> {
    const { grant } = memory;
    const lease = currentLease();
    if (!grant || !isDriverOnline(lease, now(), grant)) return false;
    try {
      const downloads = await core.ports.download(lease, lease.token);
      requireHeld(grant);
      const held = state.get().downloads;
      isDear = downloads.some(
        (download) => !isRepetition(download) && held.some((one) => saysTheSame(one, download)),
      );
      const expiresAt = now() + grantLifetimeMs;
      await store.renewDownloads(grant, downloads, expiresAt, () => requireHeld(grant));
      memory.prolong(expiresAt);
      await reloadTrips(grant);
      publish({ isBehind: false });
      return true;
    } catch {
      if (currentLease() !== lease) return readTrips();
      if (memory.grant === grant) publish({ isBehind: true });
      return false;
    }
  }

  return {
    read: async (): Promise<boolean> => (await flight.run(readTrips)) === true,

    isReadingDue(): boolean {
      const { grant } = memory;
      if (!grant) return false;
      const sinceMs = now() - (grant.expiresAt - grantLifetimeMs);
      // A clock that was set back must not make the pause longer.
      return sinceMs < 0 || sinceMs >= (isDear ? PAUSE_WHERE_DEAR_MS : LEAST_PAUSE_MS);
    },

    async see(seen: readonly FieldDownload[]): Promise<boolean> {
      const { grant } = memory;
      if (!grant) return false;
      try {
        await store.seeTrips(grant, seen, () => requireHeld(grant));
        await reloadTrips(grant);
        return true;
      } catch {
        return false;
      }
    },
  };
}

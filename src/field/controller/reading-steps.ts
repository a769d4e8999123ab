import { createSingleFlight } from "../../basics/single-flight";
import type { FieldDownload } from "../../field-protocol/download";
import { isDriverOnline } from "../../field-protocol/driver-lease";
import { isRepetition, saysTheSame } from "../../field-protocol/stored-downloads";
import type { ControllerCore } from "./controller-core";

const LEAST_PAUSE_MS = 2000;
const PAUSE_WHERE_DEAR_MS = 3_600_000;

/**
 * Keeps the driver's trips as the company has them, while the driver works on. A report in hand keeps its own
 * download, even if its trip changes.
 */
export function createReadingSteps(core: ControllerCore, grantLifetimeMs: number) {
  const { memory, state, publish, requireHeld, reloadTrips } = core;
  const { store, now, lease: currentLease } = core.ports;
  const flight = createSingleFlight();
  /**
   * How many readings in a row took up room at the server, although nothing was new. Earlier servers store each
   * reading, and have room for a limited number. Today's server does so only once, when a trip was changed and
   * changed back.
   */
  let dearReadings = 0;

  function driver() {
    const { grant } = memory;
    const lease = currentLease();
    return grant && isDriverOnline(lease, now(), grant) ? { grant, lease } : null;
  }

  /** If the lease has changed meanwhile, the answer can't be used, and the trips are read again. */
  async function readTrips(): Promise<boolean> {
    const reader = driver();
    if (!reader) return false;
    const { grant, lease } = reader;
    try {
      const downloads = await core.ports.download(lease, lease.token);
      requireHeld(grant);
      const held = state.get().downloads;
      const isDear = downloads.some(
        (download) => !isRepetition(download) && held.some((one) => saysTheSame(one, download)),
      );
      dearReadings = isDear ? dearReadings + 1 : 0;
      const expiresAt = now() + grantLifetimeMs;
      await store.renewDownloads(grant, downloads, expiresAt, () => requireHeld(grant));
      requireHeld(grant);
      memory.prolong(expiresAt);
      await reloadTrips(grant);
      const { message } = state.get();
      publish({ isBehind: false, message: message === memory.downloadFailure ? "" : message });
    } catch {
      if (currentLease() !== lease) return readTrips();
      if (memory.grant === grant) publish({ isBehind: true });
      return false;
    }
    await askForFates();
    return true;
  }

  /**
   * Asks why trips are gone that the driver has seen. Without an answer, the driver is told only that they are
   * gone.
   */
  async function askForFates(): Promise<void> {
    const reader = driver();
    const { known, downloads } = state.get();
    if (!reader || !known) return;
    const { grant, lease } = reader;
    const listed = downloads.filter(({ receiptId }) => known.listed.includes(receiptId));
    const tripIds = known.seen
      .map(({ tripId }) => tripId)
      .filter((id) => ![...listed, ...known.gone].some(({ tripId }) => tripId === id));
    if (tripIds.length === 0) return;
    try {
      const fates = await core.ports.fates(lease, tripIds);
      const since = new Map(fates.map((fate) => [fate.tripId, fate.since]));
      const gone = [
        ...known.gone,
        ...tripIds.map((tripId) => ({ tripId, since: since.get(tripId) ?? null })),
      ];
      await store.noteTrips(grant, { gone }, () => requireHeld(grant));
      await reloadTrips(grant);
    } catch {
      // An earlier server can't answer this.
    }
  }

  return {
    read: async (): Promise<boolean> => (await flight.run(readTrips)) === true,
    askForFates,

    isReadingDue(): boolean {
      const { grant } = memory;
      if (!grant) return false;
      const sinceMs = now() - (grant.expiresAt - grantLifetimeMs);
      // If the clock was set back, the pause must not become longer.
      return sinceMs < 0 || sinceMs >= (dearReadings > 1 ? PAUSE_WHERE_DEAR_MS : LEAST_PAUSE_MS);
    },

    async see(seen: readonly FieldDownload[]): Promise<boolean> {
      const { grant } = memory;
      if (!grant) return false;
      try {
        await store.noteTrips(grant, { seen, gone: [] }, () => requireHeld(grant));
        await reloadTrips(grant);
        return true;
      } catch {
        return false;
      }
    },
  };
}

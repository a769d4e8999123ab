import { createSingleFlight } from "../../basics/single-flight";
import type { FieldWire } from "../../field-protocol/claim";
import { isDriverOnline } from "../../field-protocol/driver-lease";
import {
  ensure,
  FieldError,
  HeldBackReport,
  sentenceOf as refusalIn,
} from "../../field-protocol/field-error";
import {
  isUnsent,
  type FieldGrant,
  type FieldQueueRecord,
  type FieldQueueRows,
} from "../../field-protocol/queue";
import { createFieldSynchronizer, type FieldTransport } from "../../field-protocol/synchronizer";
import type { ControllerCore } from "./controller-core";
import { createHeldReports } from "./held-reports";
import { nextStepAfter, SAVED, SAVED_OTHERWISE, unsentSentenceOf } from "./step-failures";

export const QUEUE_CHECKED = "Queue checked. Each report shows its upload and Office review status.";

/**
 * Sends the saved reports, either as an operation of its own (`sync`) or while the driver works on (`send`). In
 * `send`, reports with photos go one after the other, and no other report waits for them.
 */
export function createSendingSteps(core: ControllerCore) {
  const { memory, state, publish, run, reload, reloadQueue, requireHeld } = core;
  const { store, digest, now, lease: currentLease, transport } = core.ports;
  /** Reports without photos, and those with photos, are sent side by side: neither run changes the other's records. */
  const flight = createSingleFlight();
  const photoFlight = createSingleFlight();
  const underWay: { reports?: Promise<unknown>; photos?: Promise<unknown> } = {};
  const held = createHeldReports(now);

  const hasPhotos = ({ wire }: FieldQueueRecord) => transport.takesLong?.(wire) === true;
  const isPhotoReport = (record: FieldQueueRecord) => isUnsent(record) && hasPhotos(record);

  function requireOnline(): FieldGrant {
    const { grant } = memory;
    ensure(grant && isDriverOnline(currentLease(), now(), grant), "forbidden");
    return grant;
  }

  /** Goes through the queue once, while this grant is held. */
  async function drain(
    grant: FieldGrant,
    isIncluded: (record: FieldQueueRecord) => boolean,
    onSend: (wire: FieldWire) => void = () => {},
  ): Promise<void> {
    const line: FieldTransport = {
      async send(wire, token, mode) {
        onSend(wire);
        try {
          return await transport.send(wire, token, mode);
        } catch (failure) {
          if (failure instanceof HeldBackReport) held.hold(wire, failure);
          throw failure;
        }
      },
    };
    const rows: FieldQueueRows = {
      ...store.queue,
      async update(current, next, check) {
        const isStored = await store.queue.update(current, next, check);
        if (isStored && isUnsent(current) && !isUnsent(next)) {
          held.arrived(hasPhotos(current));
          // Shown at once, because the remaining reports can take minutes.
          await reloadQueue(grant).catch(() => {});
        }
        return isStored;
      },
    };
    const leaseOfGrant = () => (memory.grant === grant ? currentLease() : null);
    const synchronizer = createFieldSynchronizer(grant, rows, line, digest, leaseOfGrant, now, isIncluded);
    try {
      await synchronizer.sync();
    } finally {
      synchronizer.dispose();
    }
  }

  /** Waits for what is being sent, but only while the driver's work is open: a photo can take minutes. */
  async function whileOpen(grant: FieldGrant, sending: Promise<void>, onChange = () => {}): Promise<void> {
    let stopWatching = () => {};
    const closed = new Promise<never>((_, reject) => {
      stopWatching = state.subscribe(() => {
        if (memory.grant === grant) onChange();
        else reject(new FieldError("forbidden"));
      });
    });
    await Promise.race([sending, closed]).finally(stopWatching);
  }

  /** Sends the reports without photos and asks how the sent ones stand. The snapshot's `sending` tells its progress. */
  async function drainAloud(grant: FieldGrant): Promise<void> {
    const begun = new Set<string>();
    /** Counts reports, too, that the driver saves meanwhile. */
    function tell() {
      const { queue, sending: told } = state.get();
      const waiting = queue.filter((record) => isUnsent(record) && !hasPhotos(record));
      const all = new Set([...begun, ...waiting.map(({ wire }) => wire.sha256)]);
      const nth = Math.max(1, begun.size);
      const sending = all.size > 0 ? `Sending report ${nth} of ${all.size}` : "Checking sent reports";
      if (sending !== told) publish({ sending });
    }
    const isIncluded = (record: FieldQueueRecord) => !isPhotoReport(record) && held.isDue(record);
    const sending = drain(grant, isIncluded, ({ sha256 }) => {
      const { queue } = state.get();
      if (queue.some((record) => record.wire.sha256 === sha256 && isUnsent(record))) begun.add(sha256);
      if (memory.grant === grant) tell();
    });
    tell();
    await whileOpen(grant, sending, tell);
  }

  /** The reports with photos, one after the other. */
  async function drainPhotos(grant: FieldGrant): Promise<void> {
    const isIncluded = (record: FieldQueueRecord) => isPhotoReport(record) && held.isDue(record);
    const first = state.get().queue.find(isIncluded);
    if (!first) {
      // A new download may have ended the last round before it could clear this.
      if (state.get().photosOnWay) publish({ photosOnWay: "" });
      return;
    }
    const lease = currentLease();
    const tell = ({ sha256: photosOnWay }: FieldWire) => {
      if (memory.grant === grant) publish({ photosOnWay });
    };
    tell(first.wire);
    let failure: unknown;
    try {
      const sending = drain(grant, isIncluded, tell);
      await whileOpen(grant, sending);
    } catch (caught) {
      failure = caught;
    }
    if (memory.grant !== grant) return;
    await reloadQueue(grant).catch(() => {});
    if (memory.grant !== grant) return;
    publish({ photosOnWay: "" });
    const isNewLease = currentLease() !== lease && isDriverOnline(currentLease(), now(), grant);
    // The sign-in is renewed every hour, and some photos take longer. The next round finds what has arrived.
    if (failure && isNewLease) await drainPhotos(grant);
    else if (failure) say(failure);
  }

  /** The last message about waiting reports. */
  let warning = "";

  /**
   * Tells how the sending ended. Sending that began by itself replaces nothing that the driver is reading or
   * entering, and says nothing when all went well: the reports show that themselves.
   */
  function say(failure: unknown, isAsked = false): void {
    const { queue, draft, message: shown } = state.get();
    if (draft !== null || shown === SAVED_OTHERWISE) return;
    if (!failure) {
      if (isAsked) publish({ message: QUEUE_CHECKED });
      else if (shown === warning || shown === SAVED) publish({ message: "" });
    } else if (queue.some(isUnsent)) {
      warning = unsentSentenceOf(failure) + nextStepAfter(failure);
      publish({ message: warning });
    } else {
      // Only the question about sent reports failed. It is asked again, and the driver has nothing to do.
      const refusal = refusalIn(failure);
      if (refusal || shown === warning) publish({ message: refusal ?? "" });
    }
  }

  return {
    async sync(): Promise<boolean> {
      const grant = requireOnline();
      const { report } = memory;
      if (report.draft || report.unconfirmed) return false;
      return run(async () => {
        while (flight.busy() || photoFlight.busy()) await Promise.all([underWay.reports, underWay.photos]);
        held.hurry();
        try {
          await photoFlight.run(async () => flight.run(() => drain(grant, () => true)));
        } catch (failure) {
          // Some reports may have arrived before the failure.
          if (memory.grant === grant) await reload(grant);
          throw failure;
        }
        requireHeld(grant);
        await reload(grant);
      }, QUEUE_CHECKED);
    },

    async send(isAsked = false): Promise<boolean> {
      const grant = requireOnline();
      const sending = flight.run(async () => {
        let failure: unknown;
        try {
          await drainAloud(grant);
        } catch (caught) {
          failure = caught;
        }
        try {
          requireHeld(grant);
          await reloadQueue(grant);
        } catch {
          publish({ sending: "" });
          return false;
        }
        const photos = photoFlight.run(() => drainPhotos(grant));
        if (photos) underWay.photos = photos;
        publish({ sending: "" });
        failure ??= held.causeIn(state.get().queue);
        say(failure, isAsked);
        return failure === undefined;
      });
      if (!sending) return false;
      underWay.reports = sending;
      return sending;
    },

    hasDue: () =>
      state
        .get()
        .queue.some(
          (record) => isUnsent(record) && held.isDue(record) && !(photoFlight.busy() && hasPhotos(record)),
        ),
    hurry: held.hurry,
  };
}

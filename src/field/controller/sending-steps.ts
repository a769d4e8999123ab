import { createSingleFlight } from "../../basics/single-flight";
import { isDriverOnline } from "../../field-protocol/driver-lease";
import { ensure, FieldError } from "../../field-protocol/field-error";
import { isUnsent, type FieldGrant } from "../../field-protocol/queue";
import {
  createFieldSynchronizer,
  UnreadableEvidence,
  type FieldTransport,
} from "../../field-protocol/synchronizer";
import type { ControllerCore } from "./controller-core";
import { SAVED_OTHERWISE, sentenceOf } from "./step-failures";

const SENT = "Queue checked. Each report shows its upload and Office review status.";
const TRIED_AGAIN = "What waits is tried again by itself.";
/** No try brings a photo back that is gone from the phone. */
const TOLD_BY_DRIVER = "Tell the Office what that report says.";

/** How saved reports reach the company: in a step of their own, or beside all that the driver does. */
export function createSendingSteps(core: ControllerCore) {
  const { memory, state, publish, run, reload, reloadQueue, requireHeld } = core;
  const { store, digest, now, lease: currentLease, transport } = core.ports;
  /** Two drains at once would change the same records, and one of them would fail. */
  const flight = createSingleFlight();
  let underWay: Promise<unknown> | undefined;

  function requireOnline(): FieldGrant {
    const { grant } = memory;
    ensure(grant && isDriverOnline(currentLease(), now(), grant), "forbidden");
    return grant;
  }

  /** Goes through the queue once, while this grant is held. */
  async function drain(grant: FieldGrant, line: FieldTransport): Promise<void> {
    const leaseOfGrant = () => (memory.grant === grant ? currentLease() : null);
    const synchronizer = createFieldSynchronizer(grant, store.queue, line, digest, leaseOfGrant, now);
    try {
      await synchronizer.sync();
    } finally {
      synchronizer.dispose();
    }
  }

  /** The same drain, which says what it is at. It is given up when the work is locked: a photo can take minutes. */
  async function drainAloud(grant: FieldGrant): Promise<void> {
    const begun = new Set<string>();
    /** Also counts those that the driver saves meanwhile. */
    function tell() {
      const { queue, sending: told } = state.get();
      const all = new Set([...begun, ...queue.filter(isUnsent).map(({ wire }) => wire.sha256)]);
      const nth = Math.max(1, begun.size);
      const sending = all.size > 0 ? `Sending report ${nth} of ${all.size}` : "Checking sent reports";
      if (sending !== told) publish({ sending });
    }
    const line: FieldTransport = {
      send(wire, token, mode) {
        const { queue } = state.get();
        if (queue.some((record) => record.wire.sha256 === wire.sha256 && isUnsent(record)))
          begun.add(wire.sha256);
        if (memory.grant === grant) tell();
        return transport.send(wire, token, mode);
      },
    };
    let stopWatching = () => {};
    const closed = new Promise<never>((_, reject) => {
      stopWatching = state.subscribe(() => {
        if (memory.grant === grant) tell();
        else reject(new FieldError("forbidden"));
      });
    });
    tell();
    await Promise.race([drain(grant, line), closed]).finally(stopWatching);
  }

  return {
    async sync(): Promise<boolean> {
      const grant = requireOnline();
      const { report } = memory;
      if (report.draft || report.unconfirmed) return false;
      return run(async () => {
        while (flight.busy()) await underWay;
        try {
          await flight.run(() => drain(grant, transport));
        } catch (failure) {
          // Some reports may have arrived before it.
          if (memory.grant === grant) await reload(grant);
          throw failure;
        }
        requireHeld(grant);
        await reload(grant);
      }, SENT);
    },

    async send(): Promise<boolean> {
      const grant = requireOnline();
      const sending = flight.run(async () => {
        let message = SENT;
        let nextStep = TRIED_AGAIN;
        try {
          await drainAloud(grant);
        } catch (failure) {
          message = sentenceOf(failure);
          if (failure instanceof UnreadableEvidence) nextStep = TOLD_BY_DRIVER;
        }
        try {
          requireHeld(grant);
          await reloadQueue(grant);
        } catch {
          publish({ sending: "" });
          return false;
        }
        const { queue, draft, message: shown } = state.get();
        const isDrained = message === SENT;
        if (!isDrained && queue.some(isUnsent)) message += ` ${nextStep}`;
        // It began by itself: what the driver reads or enters meanwhile stays on the screen.
        const isAside = draft !== null || shown === SAVED_OTHERWISE;
        publish({ sending: "", ...(!isAside && { message }) });
        return isDrained;
      });
      if (!sending) return false;
      underWay = sending;
      return sending;
    },
  };
}

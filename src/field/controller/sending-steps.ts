import { createSingleFlight } from "../../basics/single-flight";
import { isDriverOnline } from "../../field-protocol/driver-lease";
import { ensure, FieldError } from "../../field-protocol/field-error";
import { isUnsent, type FieldGrant } from "../../field-protocol/queue";
import { createFieldSynchronizer, type FieldTransport } from "../../field-protocol/synchronizer";
import { SAVED_OTHERWISE, sentenceOf, type ControllerCore } from "./controller-core";

const SENT = "Queue checked. Each report shows its upload and Office review status.";
const TRIED_AGAIN = "What waits is tried again by itself.";

/** How saved reports reach the company: in a step of their own, or beside all that the driver does. */
export function createSendingSteps(core: ControllerCore) {
  const { memory, state, publish, run, reload, reloadQueue, requireHeld } = core;
  const { store, digest, now, lease: currentLease, transport } = core.ports;
  /** Two drains at once would change the same records, and one of them would fail. */
  const flight = createSingleFlight();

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

  /** A photo can be on its way for minutes. Who locks the app and opens it again does not wait for that. */
  async function whileHeld(grant: FieldGrant, work: Promise<void>): Promise<void> {
    let stopWatching = () => {};
    const closed = new Promise<never>((_, reject) => {
      stopWatching = state.subscribe(() => {
        if (memory.grant !== grant) reject(new FieldError("forbidden"));
      });
    });
    await Promise.race([work, closed]).finally(stopWatching);
  }

  /** The line to the company, which says from now on what it is used for. */
  function tellingLine(grant: FieldGrant): FieldTransport {
    const waiting = state.get().queue.filter(isUnsent);
    const begun = new Set<string>();
    function tell(nth: number) {
      const sending = nth > 0 ? `Sending report ${nth} of ${waiting.length}` : "Checking sent reports";
      if (memory.grant === grant && sending !== state.get().sending) publish({ sending });
    }
    tell(Math.min(1, waiting.length));
    return {
      send(wire, token, mode) {
        const isWaiting = waiting.some((record) => record.wire.sha256 === wire.sha256);
        if (isWaiting) begun.add(wire.sha256);
        tell(isWaiting ? begun.size : 0);
        return transport.send(wire, token, mode);
      },
    };
  }

  return {
    async sync(): Promise<boolean> {
      const grant = requireOnline();
      const { report } = memory;
      if (report.draft || report.unconfirmed || flight.busy()) return false;
      return run(async () => {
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
      const isDone = await flight.run(async () => {
        let message = SENT;
        try {
          await whileHeld(grant, drain(grant, tellingLine(grant)));
        } catch (failure) {
          message = `${sentenceOf(failure)} ${TRIED_AGAIN}`;
        }
        try {
          requireHeld(grant);
          await reloadQueue(grant);
        } catch {
          return false;
        }
        // It began by itself: what the driver reads or enters meanwhile stays on the screen.
        const { draft, message: shown } = state.get();
        const isAside = draft !== null || shown === SAVED_OTHERWISE;
        publish({ sending: "", ...(!isAside && { message }) });
        return message === SENT;
      });
      return isDone === true;
    },
  };
}

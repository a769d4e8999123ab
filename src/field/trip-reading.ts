import { startInterval, type TimerPorts } from "../basics/expiry-timer";
import type { CompanySessionBridge } from "../session/company-session";
import type { FieldController } from "./controller/field-controller";
import type { OnConnection } from "./sync-coordinator";

const MINUTE_MS = 60_000;
const EACH_MINUTES = 3;

/**
 * Keeps a driver's trips as the office plans them, for as long as the app is in front: they are read when the driver
 * comes back to it, every few minutes, and with each connection. Returns what ends that.
 */
export function keepReading(
  field: Pick<FieldController, "getSnapshot" | "subscribe" | "isReadingDue" | "read">,
  session: Pick<CompanySessionBridge, "getSnapshot" | "subscribe">,
  clock: TimerPorts,
  onConnection: OnConnection,
): () => void {
  let lastKey = "";
  let minutes = 0;

  function read() {
    if (field.isReadingDue()) void field.read();
  }

  /** After a failed reading, the trips are read again within a minute. */
  function pass() {
    minutes += 1;
    if (minutes % EACH_MINUTES === 0 || field.getSnapshot().isBehind) read();
  }

  /**
   * When the driver comes back, a new lease and a new grant appear, in either order. The trips are read once
   * both are there.
   */
  function look() {
    const lease = session.getSnapshot();
    const { grant } = field.getSnapshot();
    const key = lease && grant ? `${lease.leaseId}/${grant.leaseId}` : "";
    if (key === lastKey) return;
    lastKey = key;
    if (key !== "") read();
  }

  const ends = [
    field.subscribe(look),
    session.subscribe(look),
    startInterval(pass, MINUTE_MS, clock),
    onConnection(read),
  ];
  look();
  return () => {
    for (const end of ends) end();
  };
}

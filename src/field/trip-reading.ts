import { startInterval, type TimerPorts } from "../basics/expiry-timer";
import type { CompanySessionBridge } from "../session/company-session";
import type { FieldController } from "./controller/field-controller";
import type { OnConnection } from "./sync-coordinator";

const EACH_MS = 3 * 60_000;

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

  function read() {
    if (field.isReadingDue()) void field.read();
  }

  /** Each return brings a new lease and opens the driver's work anew, in either order. */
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
    startInterval(read, EACH_MS, clock),
    onConnection(read),
  ];
  look();
  return () => {
    for (const end of ends) end();
  };
}

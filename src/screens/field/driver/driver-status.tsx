import type { FieldOwner } from "../../../field-protocol/download";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { Banner } from "../../../ui/kit/banner";
import { useSnapshot } from "../../../ui/use-snapshot";

/** Whether this driver is signed in within reach of the company's server. */
export function useDriverOnline({ session }: Pick<FieldRuntime, "session">, driver: FieldOwner): boolean {
  const lease = useSnapshot(session);
  return (
    lease?.online === true &&
    lease.role === "driver" &&
    lease.companyId === driver.companyId &&
    lease.userId === driver.userId
  );
}

export const OfflineBanner = () => (
  <Banner icon="wifi-off">Saved on this phone. Sends by itself when signal returns.</Banner>
);

/** For operations that reject when the driver's time has run out: the workspace locks by itself then. */
export const toldByWorkspace = () => {};

import { useEffect, useState } from "react";
import type { FieldOwner } from "../../../field-protocol/download";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { network } from "../../../platform/network";
import { isSessionPreview } from "../../../session/settings";
import { Banner } from "../../../ui/kit/banner";
import { useSnapshot } from "../../../ui/use-snapshot";

/** Whether this driver is signed in within reach of the company's server. */
export function useDriverOnline({ session }: Pick<FieldRuntime, "session">, driver: FieldOwner): boolean {
  const lease = useSnapshot(session);
  const hasSignal = useSignal();
  return (
    hasSignal &&
    lease?.online === true &&
    lease.role === "driver" &&
    lease.companyId === driver.companyId &&
    lease.userId === driver.userId
  );
}

/**
 * A connected workspace counts as online while it is in front: only the device knows of a dead spot. The
 * companies of a preview are on the phone itself.
 */
function useSignal(): boolean {
  const [hasSignal, setSignal] = useState(true);
  useEffect(() => {
    if (isSessionPreview) return undefined;
    const show = (isOffline: boolean) => setSignal(!isOffline);
    void network.isOffline().then(show);
    return network.onChange(show);
  }, []);
  return hasSignal;
}

export const OfflineBanner = () => (
  <Banner icon="wifi-off">Saved on this phone. Sends by itself when signal returns.</Banner>
);

/** For operations that reject when the driver's time has run out: the workspace locks by itself then. */
export const toldByWorkspace = () => {};

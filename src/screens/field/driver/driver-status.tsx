import { useEffect, useState } from "react";
import type { FieldOwner } from "../../../field-protocol/download";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { network } from "../../../platform/network";
import type { SessionSnapshot } from "../../../session/session-snapshot";
import { isSessionPreview } from "../../../session/settings";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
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

/** Says how saved reports get on from here: by themselves, or by a press that only the driver can make. */
export function OfflineBanner({ runtime }: { runtime: FieldRuntime }) {
  const account = useSnapshot(runtime.account);
  const hasSignal = useSignal();
  const step = stepToSending(account, runtime);
  if (!step)
    return <Banner icon="wifi-off">Saved on this phone. Sends by itself when signal returns.</Banner>;
  // Without signal nobody signs in, and the trips that are open now would be out of reach.
  const isOffered = hasSignal || step.staysHere;
  const button = (
    <ReceiptAction primary onPress={() => void step.take()}>
      {step.label}
    </ReceiptAction>
  );
  return (
    <Banner icon="account-outline" action={isOffered && button}>
      {`Saved on this phone. ${step.words}`}
    </Banner>
  );
}

interface StepToSending {
  words: string;
  label: string;
  take(): unknown;
  /** The driver's work stays open meanwhile. */
  staysHere?: true;
}

/** Null where the service is only to be asked again, which the entry of field work does. */
function stepToSending(
  { kind, unlock }: SessionSnapshot,
  { account, field }: FieldRuntime,
): StepToSending | null {
  switch (kind) {
    case "ready":
    case "checking":
    case "unavailable":
    case "recovery_required":
      return null;
    case "locked":
      return unlock
        ? { words: "Unlock Pantrova to send.", label: "Unlock", take: account.unlock, staysHere: true }
        : { words: "Check your session to send.", label: "Check session", take: account.restore };
    case "signed_out":
      return { words: "Sign in again to send.", label: "Sign in", take: field.lock };
    default:
      return { words: "Your account needs one more step to send.", label: "Open account", take: field.lock };
  }
}

/** For operations that reject when the driver's time has run out: the workspace locks by itself then. */
export const toldByWorkspace = () => {};

import { useEffect, useState } from "react";
import type { FieldOwner } from "../../../field-protocol/download";
import { isUnsent } from "../../../field-protocol/queue";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { network } from "../../../platform/network";
import { isSessionPreview } from "../../../session/settings";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Banner } from "../../../ui/kit/banner";
import { useSnapshot, useSnapshotPart } from "../../../ui/use-snapshot";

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
 * Whether the phone has signal: the sign-in doesn't notice a dead spot. The companies of preview builds are on
 * the phone itself, and need none.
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

/** Says how saved reports get on from here: by themselves, by a press that only the driver can make, or not at all. */
export function OfflineBanner({ runtime }: { runtime: FieldRuntime }) {
  const step = useStepToSending(runtime);
  const isWaiting = useSnapshotPart(runtime.field, ({ queue }) => queue.some(isUnsent));
  const keptOut = useSnapshotPart(runtime.field, (snapshot) => snapshot.keptOut);
  const hasSignal = useSignal();
  const next = keptOut || (step ? `${step.words} to send.` : "Sends by itself when signal returns.");
  if (!step) return <Banner icon="wifi-off">{`Saved on this phone. ${next}`}</Banner>;
  // To sign in takes signal. Without any, this step would only close the trips that are open now.
  const isOffered = hasSignal || step.staysHere;
  const button = (
    <ReceiptAction primary={isWaiting} onPress={() => void step.take()}>
      {step.label}
    </ReceiptAction>
  );
  return (
    <Banner icon="account-outline" action={isOffered && button}>
      {isWaiting ? `Saved on this phone. ${next}` : keptOut || `${step.words} to send reports and get trips.`}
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

/** What the driver must do before reports are sent; null if the app only has to ask the service again. */
export function useStepToSending({ account, field }: FieldRuntime): StepToSending | null {
  const { kind, unlock } = useSnapshot(account);
  switch (kind) {
    case "ready":
    case "checking":
    case "unavailable":
    case "recovery_required":
      return null;
    case "locked":
      return unlock
        ? { words: "Unlock Pantrova", label: "Unlock", take: account.unlock, staysHere: true }
        : { words: "Check your session", label: "Check session", take: account.restore };
    case "signed_out":
      return { words: "Sign in again", label: "Sign in", take: field.lock };
    default:
      return { words: "Your account needs one more step", label: "Open account", take: field.lock };
  }
}

/** Catches operations that fail when the driver's time has run out: the workspace then locks, and says why. */
export const toldByWorkspace = () => {};

import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { dialogs } from "../../../platform/dialogs";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { SectionLabel } from "../../../ui/kit/section-label";
import { useSnapshot } from "../../../ui/use-snapshot";
import { toldByWorkspace } from "./driver-status";

export interface PhoneControlsProps {
  runtime: FieldRuntime;
  userId: string;
  isBusy: boolean;
  isOnline: boolean;
}

/** What concerns this phone: its leave to work offline and, in preview builds, its simulated connection. */
export function PhoneControls({ runtime, userId, isBusy, isOnline }: PhoneControlsProps) {
  const { availability, arm } = runtime;
  const { foreground, online } = useSnapshot(availability);
  const lock = () => void runtime.signoutOffline(userId).catch(toldByWorkspace);
  /** In a dead spot, which the phone may not have noticed yet, a driver who locks the trips can't open them again. */
  const askFirst = () =>
    dialogs.show("Lock your trips?", "They open again only where there is signal.", [
      { label: "Keep working" },
      { label: "Lock", onPress: lock, destructive: true },
    ]);
  return (
    <>
      <SectionLabel>This phone</SectionLabel>
      {fieldCopy(!isSessionPreview).labControls && (
        <ReceiptAction disabled={isBusy} onPress={() => availability.set({ foreground, online: !online })}>
          {online ? "Simulate offline" : "Restore sample connection"}
        </ReceiptAction>
      )}
      {arm && (
        <ReceiptAction disabled={isBusy || !isOnline} onPress={() => arm("lost-reply")}>
          Simulate missing reply for next upload or review
        </ReceiptAction>
      )}
      <ReceiptAction disabled={isBusy} onPress={askFirst}>
        Disable offline access and lock
      </ReceiptAction>
    </>
  );
}

/*
 * Shows what will happen to the next local save and lets the user choose it. The choice is kept by
 * the service, not here: a press arms a fault, and the subscription brings the new value back into
 * the text and the selected button. So a fault that the service clears after a save disappears
 * here too.
 */
import { LiveText } from "../../ui/frames/live-text";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Heading } from "../../ui/frames/words";
import { useSnapshot } from "../../ui/use-snapshot";
import type { ArmedFault, LocalOperationService } from "../../workspaces/local-operations/local-service";

/**
 * Keyed by the fault type, so a new kind of fault doesn't compile until it has its sentence.
 */
const NEXT_SAVE: Readonly<Record<ArmedFault, string>> = {
  none: "Next save: normal local response.",
  "before-post": "Next save: interrupt before posting.",
  "lost-reply": "Next save: commit locally, then simulate a missing reply.",
};

/** Makes the next save fail, to practise how a request is settled. */
export function RecoveryControls({ service }: { service: LocalOperationService }) {
  // Both functions are handed over apart from the service, so they must work without it as their
  // `this`.
  const fault = useSnapshot({ getSnapshot: service.fault, subscribe: service.subscribe });
  return (
    <>
      <Heading>Local recovery practice</Heading>
      <LiveText>{NEXT_SAVE[fault]}</LiveText>
      <ReceiptAction quiet selected={fault === "before-post"} onPress={() => service.arm("before-post")}>
        Interrupt next save before posting
      </ReceiptAction>
      <ReceiptAction quiet selected={fault === "lost-reply"} onPress={() => service.arm("lost-reply")}>
        Simulate missing reply for next save
      </ReceiptAction>
      {fault !== "none" && (
        <ReceiptAction quiet onPress={() => service.arm("none")}>
          Use normal local response
        </ReceiptAction>
      )}
    </>
  );
}

import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { SessionSnapshot } from "../../../session/session-snapshot";
import { previewSettings } from "../../../session/settings";
import { SessionContent } from "../../../ui/account/session-content";
import { Card } from "../../../ui/frames/card";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Words } from "../../../ui/frames/words";
import { useSnapshot } from "../../../ui/use-snapshot";

/** Whether the user is on the way to a session with the authenticator, which no other screen may cut short. */
export const isSteppingUp = ({ kind, cancelable, codeRefused }: SessionSnapshot) =>
  kind === "enrol" ||
  kind === "backup_codes" ||
  codeRefused === true ||
  (cancelable === true && kind !== "ready" && kind !== "checking");

/** Asks for the authenticator in place of the company's money. */
export function MoneyStepUp({
  runtime: { account },
  connected,
}: {
  runtime: FieldRuntime;
  connected: boolean;
}) {
  const { kind, stepUp } = useSnapshot(account);
  return (
    <Card>
      {kind === "ready" ? (
        <>
          <Words>Company money needs your authenticator code. Field work stays open without it.</Words>
          <ReceiptAction primary disabled={!stepUp} onPress={account.stepUp}>
            Verify authenticator to see money
          </ReceiptAction>
        </>
      ) : (
        <SessionContent
          controller={account}
          preview={!connected}
          sampleCode={previewSettings.workspaceAuthenticatorCode}
        />
      )}
    </Card>
  );
}

/*
 * Draws one button for each sample account; a press signs in with that account's email and the one
 * password from the preview settings. Session and availability are both read as snapshots, so the
 * buttons lock and unlock as those change.
 */
import type { SessionController } from "../session/session-controller";
import { previewSettings } from "../session/settings";
import type { WorkspaceAvailability } from "../session/workspace-availability";
import { ReceiptAction } from "../ui/frames/receipt-action";
import { Heading } from "../ui/frames/words";
import { useSnapshot } from "../ui/use-snapshot";
import { workspaceAccounts } from "../workspaces/sample-company/accounts";

export interface SampleSignInProps {
  account: SessionController;
  availability: WorkspaceAvailability;
}

/** Signs in as one of the made-up people, without a form. */
export function SampleSignIn({ account, availability }: SampleSignInProps) {
  const { busy } = useSnapshot(account);
  // Being offline locks the buttons just as a running sign-in does, so a press starts nothing in
  // either state.
  const { online } = useSnapshot(availability);
  return (
    <>
      <Heading>Sign in as</Heading>
      {workspaceAccounts.map(({ id, label, email }) => (
        <ReceiptAction
          key={id}
          opens
          disabled={busy || !online}
          onPress={() => void account.signin("email", email, previewSettings.workspacePassword)}
        >
          {label}
        </ReceiptAction>
      ))}
    </>
  );
}

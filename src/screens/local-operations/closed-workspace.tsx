import { ActivityIndicator } from "react-native-paper";
import { AlertText } from "../../ui/frames/alert-text";
import { DetailScreen } from "../../ui/frames/detail-screen";
import { LocalNotice } from "../../ui/frames/local-notice";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import type { Opening } from "../../ui/opening";
import { type } from "../../ui/theme/tokens";
import { useSnapshot } from "../../ui/use-snapshot";

export interface ClosedWorkspaceProps {
  opening: Opening;
  title: string;
  subtitle: string;
  notice: { title: string; text: string };
  /** The button. */
  open: string;
  /** What a screen reader calls the work that the button starts. */
  busy: string;
}

/** Stands before a sample workspace: what is stored on this device is opened only when the user asks for it. */
export function ClosedWorkspace({ opening, title, subtitle, notice, open, busy }: ClosedWorkspaceProps) {
  const { isOpening, failure } = useSnapshot(opening);
  return (
    <DetailScreen title={title} subtitle={subtitle}>
      <LocalNotice title={notice.title}>{notice.text}</LocalNotice>
      <AlertText style={type.body}>{failure}</AlertText>
      {isOpening && <ActivityIndicator accessibilityLabel={busy} />}
      <ReceiptAction primary disabled={isOpening || failure !== ""} onPress={() => void opening.start()}>
        {open}
      </ReceiptAction>
    </DetailScreen>
  );
}

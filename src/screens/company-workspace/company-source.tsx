import type { ReactNode } from "react";
import type { ActionIntent, SourceSelection } from "../../money-book/messages/source-actions";
import type { SourceNavigation } from "../../requests/source-navigation";
import { HomeChrome } from "../../ui/frames/detail-screen";
import { WayBack } from "../../ui/frames/way-back";
import { useSnapshotPart } from "../../ui/use-snapshot";
import { SourceRecordWorkspace } from "../money/source-record-workspace";

export interface CompanySourceProps {
  controller: SourceNavigation;
  selection: SourceSelection;
  onAction(intent: ActionIntent): void;
  /** The button that leads to the account. */
  account: ReactNode;
  back(): void;
}

/** One record of the company's money. While the user settles a request, the other ways out are hidden. */
export function CompanySource({ controller, selection, onAction, account, back }: CompanySourceProps) {
  const isRecovering = useSnapshotPart(controller, ({ phase }) => phase === "recovery");
  return (
    <HomeChrome value={isRecovering ? {} : { action: account }}>
      <WayBack label="Back to current records" onPress={isRecovering ? undefined : back}>
        <SourceRecordWorkspace controller={controller} selection={selection} onAction={onAction} />
      </WayBack>
    </HomeChrome>
  );
}

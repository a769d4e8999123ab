import type { ReactNode } from "react";
import type { ActionIntent, SourceSelection } from "../../money-book/messages/source-actions";
import type { SourceNavigation } from "../../requests/source-navigation";
import { HomeChrome } from "../../ui/frames/detail-screen";
import { WayBack } from "../../ui/frames/way-back";
import { useSnapshotPart } from "../../ui/use-snapshot";
import { SourceRecordWorkspace } from "../money/source-record-workspace";

export interface LocalSourceProps {
  controller: SourceNavigation;
  selection: SourceSelection;
  onAction(intent: ActionIntent): void;
  /** Beside the title. */
  action?: ReactNode;
  back: { label: string; onPress(): void };
}

/** A record of a company that is on this device alone. Who settles a request there goes on from it by its own ways. */
export function LocalSource({ controller, selection, onAction, action, back }: LocalSourceProps) {
  const isRecovering = useSnapshotPart(controller, ({ phase }) => phase === "recovery");
  return (
    <HomeChrome value={isRecovering ? {} : { action }}>
      <WayBack label={back.label} onPress={isRecovering ? undefined : back.onPress}>
        <SourceRecordWorkspace controller={controller} selection={selection} onAction={onAction} />
      </WayBack>
    </HomeChrome>
  );
}

import type { ReactNode } from "react";
import { dialogs } from "../../../platform/dialogs";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Line, Words } from "../../../ui/frames/words";
import { refusalWords } from "../../money/retained-request";

export interface RetainedOriginalProps {
  title: string;
  requestId: string;
  /** What the request is about, where that isn't plain. */
  about?: string | undefined;
  /** Why it has to be settled first. */
  explanation: string;
  busy: boolean;
  checkLabel: string;
  onCheck(): void;
  /** What has to be seen again before a retry. */
  children?: ReactNode;
  /** Given once the server was asked, and has no result. */
  retry?: { label: string; disabled?: boolean; onPress(): void } | undefined;
  /** Given once the server has refused the request for good. */
  onDiscard?: (() => void) | undefined;
  /** Refused because the server can't read it. */
  isUnreadable?: boolean | undefined;
  /** Why it was refused, in the server's own words, where it has any. */
  refusal?: string | undefined;
}

/** A request of the office whose outcome is open. Nothing new begins before it is settled. */
export function RetainedOriginal(props: RetainedOriginalProps) {
  const { title, requestId, about, explanation, busy, checkLabel, onCheck, children, retry } = props;
  const { onDiscard, isUnreadable = false, refusal } = props;
  const copy = fieldCopy(!isSessionPreview);
  const refused = onDiscard && refusalWords(isUnreadable, refusal);
  const ask = (onPress: () => void) =>
    dialogs.show(copy.discardTitle, copy.discardBody, [
      { label: copy.discardKeep },
      { label: copy.discardAction, onPress, destructive: true },
    ]);
  return (
    <>
      <Heading>{refused?.title ?? title}</Heading>
      <Words selectable>{`Original: ${requestId}`}</Words>
      {about !== undefined && <Words>{about}</Words>}
      <Line strong>{refused ? copy.refusedBody : explanation}</Line>
      {refused?.next && <Words>{refused.next}</Words>}
      {onDiscard && (
        <ReceiptAction primary disabled={busy} onPress={() => ask(onDiscard)}>
          {copy.discardAction}
        </ReceiptAction>
      )}
      <ReceiptAction primary={!retry && !onDiscard} disabled={busy} onPress={onCheck}>
        {checkLabel}
      </ReceiptAction>
      {children}
      {retry && (
        <ReceiptAction primary disabled={busy || retry.disabled === true} onPress={retry.onPress}>
          {retry.label}
        </ReceiptAction>
      )}
    </>
  );
}

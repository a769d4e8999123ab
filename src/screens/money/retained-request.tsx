/*
 * Shows a money request whose outcome is open, with the steps that its phase allows. Until the
 * phase is "retry_ready" the user can only ask for the result; from then on a retry or a discard
 * may be offered, depending on the status and flags. Either one first becomes a prompt that the
 * parent holds, and the controller acts only when the user says yes to it. The wording for final
 * refusals is exported for use elsewhere.
 */
import type { ReactNode } from "react";
import type { RetainedRecoveryView } from "../../requests/recovery-view";
import type { RetainedSnapshot } from "../../requests/retained-controller";
import type { PendingRequest } from "../../requests/retained-journal";
import { fieldCopy } from "../../session/wording";
import { Card } from "../../ui/frames/card";
import { useNewStep } from "../../ui/frames/held-presses";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Heading, Words } from "../../ui/frames/words";

/** What the user is asked to confirm, and what they saw then. */
export interface Prompt {
  /**
   * Compared by identity: the workspace drops the prompt as soon as its snapshot is no longer the
   * current one, so a yes can't apply to a state that the user hasn't seen.
   */
  readonly snapshot: RetainedSnapshot;
  readonly step: "retry" | "discard";
}

export interface RetainedRequestProps {
  controller: RetainedRecoveryView;
  snapshot: RetainedSnapshot;
  pending: PendingRequest;
  prompt: Prompt | null;
  ask(prompt: Prompt | null): void;
  evidence: ReactNode;
  /**
   * When false, it disables both the button that asks about a retry and the one that confirms it.
   */
  retryAllowed: boolean;
  isPreview: boolean;
  /** The request itself. */
  children: ReactNode;
}

/** A request whose outcome is open, and the one step that leads on from here. */
export function RetainedRequest(props: RetainedRequestProps) {
  const { controller, snapshot, pending, prompt, ask, evidence, retryAllowed, isPreview, children } = props;
  // A flag that the snapshot leaves out counts as false. Either flag takes the retry away, and an
  // unreadable request hides the evidence as well.
  const { phase, isBarred = false, isUnreadable = false } = snapshot;
  const copy = fieldCopy(!isPreview);
  useNewStep(prompt);
  const isAbsent = phase === "retry_ready";
  // Takes both the phase and the status. A request that is merely "refused" gets no discard
  // button, even when no saved result was found.
  const mayDiscard = isAbsent && pending.status === "refused_not_found";
  // A barred request can still be discarded, but keeps the heading "No saved result found" without
  // a reason.
  const refusal = mayDiscard && !isBarred ? refusalWords(isUnreadable, pending.refusal) : null;

  async function retry() {
    await controller.retryOriginal();
    // The snapshot is fetched anew, because the one in the props dates from before the retry and
    // can't tell how it ended.
    if (controller.getSnapshot().isRefused) await controller.look();
  }
  // With a discard on offer, its button comes first and the details of the request follow. The
  // retry is then no longer the primary button, so that one step stands out.
  return (
    <>
      <Heading>{refusal?.title ?? (isAbsent ? "No saved result found" : "Confirmation pending")}</Heading>
      {!mayDiscard && children}
      <Words>{explanationOf(pending, copy)}</Words>
      {refusal?.next && <Words>{refusal.next}</Words>}
      {mayDiscard && !prompt && (
        <ReceiptAction primary onPress={() => ask({ snapshot, step: "discard" })}>
          {copy.discardAction}
        </ReceiptAction>
      )}
      {prompt?.step === "discard" && (
        <Question
          title={copy.discardTitle}
          text={copy.discardBody}
          yes={copy.discardAction}
          onYes={() => void controller.discard()}
          no={copy.discardKeep}
          onNo={() => ask(null)}
        />
      )}
      {mayDiscard && children}
      {isAbsent && !isUnreadable && evidence}
      {!isAbsent && (
        <ReceiptAction primary disabled={phase === "saving"} onPress={() => void controller.reconcile()}>
          {copy.checkResult}
        </ReceiptAction>
      )}
      {isAbsent && !prompt && !isBarred && !isUnreadable && (
        <ReceiptAction
          primary={!mayDiscard}
          disabled={!retryAllowed}
          onPress={() => ask({ snapshot, step: "retry" })}
        >
          Review original retry
        </ReceiptAction>
      )}
      {prompt?.step === "retry" && (
        <Question
          title="Send this same request again?"
          text={`The details and original request ID stay exactly the same. ${copy.retryBody}`}
          yes="Retry original request"
          disabled={!retryAllowed}
          onYes={() => void retry()}
          no="Keep request pending"
          onNo={() => ask(null)}
        />
      )}
    </>
  );
}

interface QuestionProps {
  title: string;
  text: string;
  yes: string;
  onYes(): void;
  disabled?: boolean;
  no: string;
  /**
   * Runs on a yes as well, ahead of onYes, so it may only close the question and must not undo
   * anything.
   */
  onNo(): void;
}

function Question({ title, text, yes, onYes, disabled = false, no, onNo }: QuestionProps) {
  return (
    <Card title={title} text={text}>
      <ReceiptAction
        primary
        disabled={disabled}
        onPress={() => {
          // The question is closed first, so that a second press can't send the request again.
          onNo();
          onYes();
        }}
      >
        {yes}
      </ReceiptAction>
      <ReceiptAction quiet onPress={onNo}>
        {no}
      </ReceiptAction>
    </Card>
  );
}

/**
 * Any status but the two refusals gets the text about a reply that never came.
 */
function explanationOf({ status }: PendingRequest, copy: ReturnType<typeof fieldCopy>): string {
  if (status === "refused_not_found") return copy.refusedBody;
  if (status === "refused") return copy.refusedCheckBody;
  return "Keep this original request. A missing reply does not mean the save failed. Do not create another copy.";
}

/** Why a request was refused for good, and what its user does next. */
export function refusalWords(isUnreadable: boolean, refusal?: string): { title: string; next?: string } {
  // An unreadable request comes first and has no next step, whatever reason was kept. Otherwise a
  // kept reason such as "Trip is closed" becomes the next step under "Nothing was saved".
  if (isUnreadable) return { title: "The server can't read this request" };
  if (refusal) return { title: "Nothing was saved", next: refusal };
  // The server could read the request. It refused because the records have changed since it was made.
  return {
    title: "Nothing was saved: the records have changed",
    next: "Something else was saved after you opened them. Decide again from the current records.",
  };
}

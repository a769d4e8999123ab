import { useState, type ReactNode } from "react";
import { statementPostingDate } from "../../money-book/views/posted-rows";
import type { RetainedRecoveryView } from "../../requests/recovery-view";
import { isSessionPreview } from "../../session/settings";
import { fieldCopy } from "../../session/wording";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Heading, Words } from "../../ui/frames/words";
import { useHomeFlag } from "../../ui/home-back";
import { MoneyScreen } from "../../ui/kit/money/money-screen";
import { useForegroundController } from "../../ui/use-foreground-controller";
import { useLeaveGuard } from "../../ui/use-leave-guard";
import { useSnapshot } from "../../ui/use-snapshot";
import { OperationRequestSummary } from "./operation-request-summary";
import { RetainedRequest, type Prompt } from "./retained-request";

export interface OperationRecoveryWorkspaceProps {
  controller: RetainedRecoveryView<{ readonly requestId: string; readonly postedAt: string }>;
  /** The request that the user comes to ask about, where it is known. */
  askedId?: string | null;
  onBack?: (() => void) | undefined;
  /** The photos that the user has to see again before a retry. */
  evidence?: ReactNode;
  /** Whether they were seen. */
  retryAllowed?: boolean;
  /** Draws the request when it is about other money than trips' costs and drivers' cash. */
  requestSummary?(bytes: string): ReactNode;
  /** The message when no request is kept. */
  emptyMessage?: string;
  isPreview?: boolean;
}

/** Settles the one money request whose outcome is open: asks for its result, or sends the very same request again. */
export function OperationRecoveryWorkspace(props: OperationRecoveryWorkspaceProps) {
  const {
    controller,
    askedId = null,
    onBack,
    evidence,
    retryAllowed = true,
    isPreview = isSessionPreview,
  } = props;
  const {
    requestSummary = (bytes) => <OperationRequestSummary bytes={bytes} />,
    emptyMessage = "No retained operation request for this account on this phone.",
  } = props;
  const snapshot = useSnapshot(controller);
  const { phase, journal } = snapshot;
  const [prompt, setPrompt] = useState<Prompt | null>(null);
  // If anything has changed since the question was asked, it is taken back, and the user looks again first.
  const openPrompt = prompt?.snapshot === snapshot ? prompt : null;
  const busy = phase === "saving" || phase === "loading";
  // The journal may still hold the receipt of an earlier request: it is no answer about this one.
  const receipt = journal?.completed?.receipt;
  const isAnswer = receipt !== undefined && (snapshot.isAnswer === true || receipt.requestId === askedId);
  const isSaved = phase === "ready" && isAnswer;
  const isSettled = phase === "ready" && !journal?.pending;
  // Without the journal there is nothing to do here but read it again.
  const isUnread = journal === null && !busy;

  useForegroundController(controller, { read: () => void controller.look() });
  useHomeFlag("busy", busy);
  useLeaveGuard({
    ...NOTHING_ENTERED,
    busy,
    busyText: "Wait for the original request check or save to finish.",
  });

  const message = snapshot.message.replaceAll(/\bserver\b/g, fieldCopy(!isPreview).moneyServer);
  return (
    <MoneyScreen
      title="Request recovery"
      subtitle="Check the original result before sending again"
      back={
        onBack && (
          <ReceiptAction quiet primary={isSettled} disabled={busy} onPress={onBack}>
            Back to source record
          </ReceiptAction>
        )
      }
      phase={phase}
      message={message}
      isAlert={phase === "blocked" || phase === "uncertain"}
      isQuiet={phase === "ready"}
      isSaved={isSaved}
      busy={busy ? "Checking original request" : undefined}
      isPreview={isPreview}
    >
      {journal?.pending && (
        <RetainedRequest
          controller={controller}
          snapshot={snapshot}
          pending={journal.pending}
          prompt={openPrompt}
          ask={setPrompt}
          evidence={evidence}
          retryAllowed={retryAllowed}
          isPreview={isPreview}
        >
          {requestSummary(journal.pending.bytes)}
        </RetainedRequest>
      )}
      {phase === "ready" && !journal?.pending && !isAnswer && <Words>{emptyMessage}</Words>}
      {journal?.completed && (
        <>
          {!isAnswer && <Words>{MISSED}</Words>}
          <Heading>{isAnswer ? "Original request confirmed" : "Last settled request"}</Heading>
          {requestSummary(journal.completed.bytes)}
          <Words>{`Recorded on: ${statementPostingDate(journal.completed.receipt.postedAt)} · Manila`}</Words>
        </>
      )}
      {!openPrompt && (
        <ReceiptAction quiet primary={isUnread} disabled={busy} onPress={() => void controller.look()}>
          Read saved request
        </ReceiptAction>
      )}
    </MoneyScreen>
  );
}

const MISSED = "If you miss a save of yours, look for it in the current records before you enter it again.";
const NOTHING_ENTERED = { unsaved: false, title: "", text: "" } as const;

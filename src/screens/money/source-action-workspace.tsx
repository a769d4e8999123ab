/*
 * Draws one financial action from entry to outcome, following the phase that its controller
 * reports. The controller holds the draft, the source bundle, the confirmation and the saved
 * result; the component subscribes to each of these separately and keeps only the open choice list
 * in its own state. The fields lead to a review, the review to a confirmation, and confirming
 * hands that same confirmation object back to the controller. While the phase is "recovery",
 * another workspace takes the place of the whole screen.
 */
import { useState, type ComponentType, type ReactNode } from "react";
import { Keyboard } from "react-native";
import { financialJson } from "../../money-book/canonical-json";
import { toldMessage, workElsewhere } from "../../requests/action-workflow";
import type { OpenWork } from "../../requests/open-work";
import type {
  ActionConfirmation,
  SourceActionSnapshot,
  SourceActionWorkflow,
} from "../../requests/source-actions/source-action";
import { Card } from "../../ui/frames/card";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { TakesOver } from "../../ui/frames/taking-focus";
import { Heading } from "../../ui/frames/words";
import { useHomeFlag } from "../../ui/home-back";
import { ExpenseChoices, type ChoiceRequest } from "../../ui/kit/choices/expense-choices";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { MoneyScreen } from "../../ui/kit/money/money-screen";
import { useRoles } from "../../ui/theme/scheme";
import { useForegroundController } from "../../ui/use-foreground-controller";
import { useLeaveGuard } from "../../ui/use-leave-guard";
import { useSnapshotPart } from "../../ui/use-snapshot";
import { SavedStep, useSavedStep } from "./next-steps/saved-step";
import { OperationRecoveryWorkspace } from "./operation-recovery-workspace";
import { OperationRequestSummary } from "./operation-request-summary";
import { operationTitles } from "./request-presentation";
import { SourceActionFields, type ActionPhotos } from "./source-action-fields";
import { SourceDetailCard } from "./source-detail-card";
import { SourceRecords } from "./source-records";

export type SourceActionWorkspaceProps = ActionPhotos & {
  controller: SourceActionWorkflow;
  /** Leads back to the records from which the action was opened. */
  onBack(): void;
  /** Shown instead of this screen while the user settles a request. */
  recoveryWorkspace?: ReactNode;
  /** Names a request that is settled elsewhere, and leads there. */
  OtherWork?: ComponentType<{ work: OpenWork }>;
  /** What the user has to know before the decision. */
  warnings?: ReactNode;
};

/** One decision of the office about one record: entered, confirmed beside that record, and sent once. */
export function SourceActionWorkspace(props: SourceActionWorkspaceProps) {
  // After these names are taken out, `photos` holds the photo part of the props, which goes on to
  // the fields as it came.
  const { controller, onBack, recoveryWorkspace, OtherWork, warnings, ...photos } = props;
  const { action } = controller.intent;
  // Watches only what changes with a step: a keystroke draws its own field alone.
  const phase = useSnapshotPart(controller, (snapshot) => snapshot.phase);
  const message = useSnapshotPart(controller, toldMessage);
  const refusal = useSnapshotPart(controller, (snapshot) => snapshot.refusal);
  const elsewhere = useSnapshotPart(controller, workElsewhere);
  const bundle = useSnapshotPart(controller, (snapshot) => snapshot.bundle);
  const confirmation = useSnapshotPart(controller, (snapshot) => snapshot.confirmation);
  // Compared by content, so this turns false again when the user restores the starting entries.
  // The home flag and the leave guard both follow it.
  const hasEntries = useSnapshotPart(controller, isEntered);
  // The request is kept together with the snapshot from which it was opened, so that a list can be
  // recognised as outdated.
  const [choice, setChoice] = useState<{ snapshot: SourceActionSnapshot; request: ChoiceRequest }>();
  // Compares object identity: as soon as the controller holds another snapshot, the list
  // disappears, even though `choice` is still set. That keeps a choice from being made against a
  // draft that has moved on. Without a choice the right side is undefined, which equals no
  // snapshot.
  const isChoosing = useSnapshotPart(controller, (snapshot) => snapshot === choice?.snapshot);
  const isSaved = phase === "completed";
  // When there is a next step, it takes over the emphasis below: the read button turns quiet, and
  // the way back is primary only if the step is the last one.
  const step = useSavedStep(useSnapshotPart(controller, ({ saved }) => saved));
  // "pending" is not among these phases, so the user can still go back while a request waits for
  // its result.
  const busy = phase === "loading" || phase === "reviewing" || phase === "saving";

  // Reads through open(), the same call that the button "Read current action source" makes.
  useForegroundController(controller, { read: () => void controller.open() });
  useHomeFlag("busy", busy);
  useHomeFlag("unsaved", hasEntries);
  // The guard returns a function that takes the way out. The back button passes onBack through it
  // instead of calling onBack directly, which would skip the question about unsaved entries.
  const leave = useLeaveGuard({
    unsaved: hasEntries,
    busy,
    busyText: "Wait for the original action result.",
    title: "Leave this action?",
    text: "Unsaved entries will be lost. Retained requests and saved records remain on this phone.",
    leaveLabel: "Leave action",
  });
  // This return has to stay below every hook above: React needs the same hooks in each render, and
  // the phase can enter and leave recovery while the screen is mounted. A workspace given by the
  // parent wins; the one built here is used only when that prop is null or undefined.
  if (phase === "recovery") {
    return (
      recoveryWorkspace ?? (
        <OperationRecoveryWorkspace
          controller={controller.recovery}
          askedId={controller.sentId()}
          onBack={controller.leaveRecovery}
        />
      )
    );
  }

  function review() {
    // The fields give way to the confirmation after a review, so the keyboard is put away before
    // it starts.
    Keyboard.dismiss();
    void controller.review();
  }
  // The record's card depends on the bundle alone, not on the phase, and so stays in view beside
  // both the fields and the confirmation. Recovery is offered for a pending request only if its
  // work is not settled elsewhere, and after saving it remains as a quiet button.
  const screen = (
    <MoneyScreen
      title={operationTitles[action]}
      subtitle="Review current records before saving"
      phase={phase}
      message={message}
      refusal={refusal}
      isAlert={phase === "error" || phase === "locked" || phase === "pending"}
      isQuiet={phase === "editing"}
      isSaved={isSaved}
      busy={busy ? "Checking financial action" : undefined}
    >
      {elsewhere && OtherWork && <OtherWork work={elsewhere} />}
      {bundle && <SourceDetailCard detail={bundle.detail} />}
      {(phase === "editing" || phase === "confirmation") && warnings}
      {phase === "editing" && bundle && (
        <SourceActionFields
          {...photos}
          controller={controller}
          bundle={bundle}
          choose={(request) => setChoice({ snapshot: controller.getSnapshot(), request })}
          review={review}
        />
      )}
      {phase === "confirmation" && confirmation && (
        <TakesOver>
          <Confirmation controller={controller} confirmation={confirmation} />
        </TakesOver>
      )}
      {step && <SavedStep step={step} />}
      {((phase === "pending" && !elsewhere) || isSaved) && (
        <ReceiptAction primary={!isSaved} quiet={isSaved} onPress={() => void controller.openRecovery()}>
          Open original request recovery
        </ReceiptAction>
      )}
      {(phase === "idle" || phase === "locked" || phase === "error") && (
        <ReceiptAction
          primary={phase !== "error" && !step}
          quiet={step !== null}
          onPress={() => void controller.open()}
        >
          Read current action source
        </ReceiptAction>
      )}
      <ReceiptAction
        // After a refusal the user may have to go back as well as try again, so both buttons look the same.
        quiet={phase !== "error"}
        primary={step ? step.isLast : isSaved}
        disabled={busy}
        onPress={() => leave(onBack)}
      >
        Back to source records
      </ReceiptAction>
      {choice && isChoosing && phase === "editing" && (
        <ExpenseChoices choice={choice.request} close={() => setChoice(undefined)} />
      )}
    </MoneyScreen>
  );
  // Wraps the whole screen, choice list included, so that names are known in all of it. Until a
  // bundle is read, SourceRecords passes on the records that already surround it.
  return (
    <SourceRecords detail={bundle?.detail} context={bundle?.context}>
      {screen}
    </SourceRecords>
  );
}

function isEntered({ draft, begun }: SourceActionSnapshot): boolean {
  // Both sides are compared as canonical JSON, since two objects with equal content are not equal
  // by ===. A note changed to "No receipt" counts as entered; changed back to its starting text,
  // it no longer does. A null draft has no entries to lose.
  return draft !== null && financialJson(draft) !== financialJson(begun);
}

interface ConfirmationProps {
  controller: SourceActionWorkflow;
  /**
   * Its bytes are what the summary shows and the whole object is what confirm() receives, so the
   * user agrees to exactly what was displayed.
   */
  confirmation: ActionConfirmation;
}

/** The very request that is sent, and what it does to the money. */
function Confirmation({ controller, confirmation }: ConfirmationProps) {
  async function confirm() {
    await controller.confirm(confirmation);
    // Runs without a condition once confirm() has resolved, and must come after it, because the
    // outcome is not known earlier. If confirm() rejects, this is skipped.
    controller.openRefused();
  }
  const { due } = useRoles();
  return (
    <>
      <Heading>Confirm this action?</Heading>
      <OperationRequestSummary bytes={confirmation.bytes} />
      {confirmation.preview.length > 0 && (
        <Card>
          {confirmation.preview.map(({ label, value, isExplained = false }) => {
            // The driver would have spent more than they hold: the balance is marked in the same way later.
            const isShort = value.startsWith("-") && !isExplained;
            // A value of "-₱100.00" gets the due colour and the words "Check evidence"; with
            // isExplained set, the same value is drawn plainly, as is "₱100.00". The label serves
            // as the key, so the labels of one preview have to differ.
            return (
              <AmountLine
                key={label}
                label={`${label}: `}
                color={isShort ? due : undefined}
                after={isShort ? " · Check evidence" : undefined}
              >
                {value}
              </AmountLine>
            );
          })}
        </Card>
      )}
      <ReceiptAction primary onPress={() => void confirm()}>
        Confirm financial action
      </ReceiptAction>
      <ReceiptAction quiet onPress={controller.backToEdit}>
        Back to action entries
      </ReceiptAction>
    </>
  );
}

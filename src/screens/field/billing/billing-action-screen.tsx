import { use, useMemo, useState } from "react";
import { Keyboard } from "react-native";
import type { BillingIntent } from "../../../field-protocol/billing-context";
import type { BillingDraft, BillingPatch } from "../../../field-protocol/billing-draft";
import type { BillingPreview as Preview } from "../../../field-protocol/billing-reads";
import { json } from "../../../field-protocol/checks";
import type { BillingActionSnapshot, FieldBillingAction } from "../../../field/office/billing-action";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { parseFinancialRequest } from "../../../money-book/messages/financial-request";
import { parsePesos } from "../../../money-book/money";
import { toldMessage, workElsewhere } from "../../../requests/action-workflow";
import type { RetainedScope } from "../../../requests/retained-journal";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { LocalNotice } from "../../../ui/frames/local-notice";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { TakesOver } from "../../../ui/frames/taking-focus";
import { Words } from "../../../ui/frames/words";
import { DISCARD_TEXT, DISCARD_TITLE, useHomeFlag } from "../../../ui/home-back";
import { type ChoiceRequest, ExpenseChoices } from "../../../ui/kit/choices/expense-choices";
import { KnownRecordsContext } from "../../../ui/kit/known-records";
import { hasChargeEntries } from "../../../ui/kit/money/charge-entries";
import { MoneyScreen } from "../../../ui/kit/money/money-screen";
import { useForegroundController } from "../../../ui/use-foreground-controller";
import { useLeaveGuard } from "../../../ui/use-leave-guard";
import { useOwned } from "../../../ui/use-owned";
import { useSnapshotPart } from "../../../ui/use-snapshot";
import { billingLabels } from "../../money/billing-words";
import { SavedStep, useSavedStep } from "../../money/next-steps/saved-step";
import { PaymentsAlike } from "../entered-twice/payments-alike";
import { BillingRecovery } from "../open-requests/billing-recovery";
import { OtherWork } from "../open-requests/other-work";
import { billedRecords } from "./billed-records";
import { BillingForms } from "./billing-forms";
import { BillingPreview } from "./billing-preview";
import { BillingSource } from "./billing-source";
import { useDeliveredTrips } from "./delivered-trips";
import { PlannedQuantities } from "./planned-quantities";

export interface BillingActionScreenProps {
  runtime: FieldRuntime;
  /** Whose action it is. */
  scope: RetainedScope;
  intent: BillingIntent;
  /** The entries that an earlier step has made known already. */
  known?: BillingPatch | undefined;
  onBack(): void;
  /** Leaves for the request about trips' costs or drivers' money that must be settled first. */
  operationRecovery(): void;
}

/** One change of what a customer owes or has paid: entered, confirmed with what it changes, and sent once. */
export function BillingActionScreen(props: BillingActionScreenProps) {
  const { runtime, scope, intent, known, onBack, operationRecovery } = props;
  const controller = useOwned(() => runtime.billingAction(scope, intent, known));
  // Each part is read by itself, so that a keystroke draws one field, and not the whole screen.
  const phase = useSnapshotPart(controller, (snapshot) => snapshot.phase);
  const message = useSnapshotPart(controller, toldMessage);
  const refusal = useSnapshotPart(controller, (snapshot) => snapshot.refusal);
  const elsewhere = useSnapshotPart(controller, workElsewhere);
  const context = useSnapshotPart(controller, (snapshot) => snapshot.context);
  const confirmation = useSnapshotPart(controller, (snapshot) => snapshot.confirmation);
  const hasEntries = useSnapshotPart(
    controller,
    ({ draft, begun }) => draft !== null && isEntered(draft, begun),
  );
  const [choice, setChoice] = useState<{ snapshot: BillingActionSnapshot; request: ChoiceRequest }>();
  // A list of choices closes as soon as the records or entries are others than when it was opened.
  const isChoosing = useSnapshotPart(controller, (snapshot) => snapshot === choice?.snapshot);
  const isSaved = phase === "completed";
  const step = useSavedStep(useSnapshotPart(controller, ({ saved }) => saved));
  const around = use(KnownRecordsContext);
  const trips = useDeliveredTrips(runtime);
  const records = useMemo(() => (context ? billedRecords(context, trips) : around), [context, trips, around]);
  const busy = phase === "loading" || phase === "reviewing" || phase === "saving";

  useForegroundController(controller, {
    read: () => void controller.open(),
    onChange: () => setChoice(undefined),
  });
  useHomeFlag("busy", busy);
  useHomeFlag("unsaved", hasEntries);
  const leave = useLeaveGuard({
    unsaved: hasEntries,
    title: DISCARD_TITLE,
    text: DISCARD_TEXT,
    leaveLabel: "Discard",
    busy,
    busyText: "Wait for the current billing check or save to finish.",
  });
  if (phase === "recovery") {
    return (
      <BillingRecovery
        controller={controller.recovery}
        askedId={controller.sentId()}
        onBack={controller.leaveRecovery}
      />
    );
  }

  const { billingActionTitle, billingActionBody } = fieldCopy(!isSessionPreview);
  const { draft, receipt, pendingProtocol } = controller.getSnapshot();
  function review() {
    Keyboard.dismiss();
    void controller.review();
  }
  const screen = (
    <MoneyScreen
      title={billingLabels[intent.kind]}
      subtitle={context?.customer?.label ?? context?.driver?.label}
      notice={<LocalNotice title={billingActionTitle}>{billingActionBody}</LocalNotice>}
      back={
        <ReceiptAction
          quiet
          primary={step ? step.isLast : isSaved}
          disabled={busy}
          onPress={() => leave(onBack)}
        >
          Back to customer billing
        </ReceiptAction>
      }
      phase={phase}
      message={message}
      refusal={refusal}
      isAlert={phase === "error" || phase === "pending"}
      isQuiet={phase === "editing"}
      isSaved={isSaved}
      busy={busy ? "Checking current billing action" : undefined}
    >
      {elsewhere && <OtherWork work={elsewhere} />}
      {phase === "editing" && context && draft && (
        <>
          <BillingSource context={context} />
          <PlannedQuantities runtime={runtime} tripId={context.source?.id} />
          <BillingForms
            {...{ controller, context, draft, review }}
            choose={(request) => setChoice({ snapshot: controller.getSnapshot(), request })}
          />
        </>
      )}
      {phase === "confirmation" && confirmation && (
        <TakesOver>
          <PaymentTwice runtime={runtime} preview={confirmation.preview} />
          <Confirmation controller={controller} confirmation={confirmation} />
        </TakesOver>
      )}
      {step && <SavedStep step={step} />}
      {isSaved && receipt && <Words selectable>{`Confirmed original: ${receipt.requestId}`}</Words>}
      {phase === "pending" && !elsewhere && pendingProtocol && (
        <ReceiptAction
          primary
          onPress={() => (pendingProtocol === "operation" ? operationRecovery() : controller.openRecovery())}
        >
          Recover retained original
        </ReceiptAction>
      )}
      {(phase === "idle" || phase === "locked" || phase === "error" || isSaved) && (
        <ReceiptAction quiet={isSaved || step !== null} onPress={() => void controller.open()}>
          Read current billing source
        </ReceiptAction>
      )}
      {choice && isChoosing && phase === "editing" && (
        <ExpenseChoices choice={choice.request} close={() => setChoice(undefined)} />
      )}
    </MoneyScreen>
  );
  return <KnownRecordsContext value={records}>{screen}</KnownRecordsContext>;
}

const isEntered = (draft: BillingDraft, begun: BillingDraft | null) =>
  "rates" in draft ? hasChargeEntries(draft) : json(draft) !== json(begun);

/** Warns of a payment that may have been entered before, under another reference. */
function PaymentTwice({ runtime, preview }: { runtime: FieldRuntime; preview: Preview }) {
  const { command } = parseFinancialRequest(JSON.parse(preview.bytes));
  if (command.kind !== "record-customer-receipt") return null;
  return (
    <PaymentsAlike
      runtime={runtime}
      payer={{ view: "customer", subjectId: command.customerId }}
      amountCentavos={parsePesos(command.amountPesos)}
      paidOn={command.receivedDate}
      advice="If it is the same money, go back."
    />
  );
}

interface ConfirmationProps {
  controller: FieldBillingAction;
  confirmation: NonNullable<BillingActionSnapshot["confirmation"]>;
}

function Confirmation({ controller, confirmation }: ConfirmationProps) {
  async function confirm() {
    await controller.confirm(confirmation);
    controller.openRefused();
  }
  return (
    <>
      <BillingPreview value={confirmation.preview} />
      <ReceiptAction primary onPress={() => void confirm()}>
        Confirm billing action
      </ReceiptAction>
      <ReceiptAction quiet onPress={controller.backToEdit}>
        Edit billing details
      </ReceiptAction>
    </>
  );
}

import { manilaDate } from "../../basics/dates";
import { systemTimers, type TimerPorts } from "../../basics/expiry-timer";
import { checkBilling } from "../../field-protocol/billing-check";
import {
  parseBillingIntent,
  type BillingContext,
  type BillingIntent,
} from "../../field-protocol/billing-context";
import {
  buildBillingRequest,
  changeBillingDraft,
  emptyBillingDraft,
  enteredCommand,
  type BillingDraft,
  type BillingPatch,
} from "../../field-protocol/billing-draft";
import type { BillingPreview } from "../../field-protocol/billing-reads";
import { json } from "../../field-protocol/checks";
import { entryOf, sentenceOf } from "../../field-protocol/field-error";
import { CostError, type EntryName, type Refusal } from "../../money-book/cost-error";
import { FinancialError, requireFinancial } from "../../money-book/financial-error";
import {
  parseFinancialRequest,
  type FinancialCommand,
  type FinancialReceipt,
  type FinancialRequest,
} from "../../money-book/messages/financial-request";
import { createActionWorkflow, type ActionSnapshot, type OfficeAction } from "../../requests/action-workflow";
import { emptyFinancialJournal } from "../../requests/financial-journal";
import { createFinancialController } from "../../requests/money-controllers";
import type { FindOpenWork } from "../../requests/open-work";
import { createFinancialRecoveryView } from "../../requests/recovery-view";
import type { RetainedJournalStore, RetainedScope, RetainedSender } from "../../requests/retained-journal";
import { createOfficeSessionBoundary, type SessionSource } from "../../requests/session-boundary";
import { PendingFieldFinancialRequest, type OfficeBillingReads } from "../services/billing-service";

const END_OF_TIME = "9999-12-31";

const PENDING = "Recover the retained original before starting another financial action.";
/** Said when the request was settled in another window, whose user has read what became of it. */
const SETTLED_ELSEWHERE =
  "This save was checked in another window. Look for it in the current records before you enter it again.";

export interface BillingActionPorts {
  reads: Pick<OfficeBillingReads, "context" | "preview">;
  /** The journal of this member. */
  journal: RetainedJournalStore<FinancialReceipt>;
  sender: RetainedSender;
  session: SessionSource;
  newRequestId(): string;
  openWork: FindOpenWork;
  clock?: TimerPorts;
}

interface BillingFields {
  context: BillingContext | null;
  draft: BillingDraft | null;
  /** What the form began with, which doesn't count as entered. */
  begun: BillingDraft | null;
  confirmation: { readonly preview: BillingPreview } | null;
  /** The server's receipt, once the request is confirmed. */
  receipt: FinancialReceipt | null;
  /** What was saved, with the records that it was made of. Null until then. */
  saved: SavedBilling | null;
}

export interface SavedBilling {
  readonly command: FinancialCommand;
  readonly context: BillingContext;
  readonly preview: BillingPreview;
}

export type BillingActionSnapshot = ActionSnapshot<BillingFields>;

/** Charges a customer, records what they paid, or settles either. */
export interface FieldBillingAction extends OfficeAction<BillingFields, BillingPatch, FinancialReceipt> {
  readonly intent: BillingIntent;
}

export function createFieldBillingAction(
  scope: RetainedScope,
  given: BillingIntent,
  { reads, journal, sender, session, newRequestId, openWork, clock = systemTimers }: BillingActionPorts,
  /** Entries that are known already. Only the first form begins with them. */
  known?: BillingPatch,
): FieldBillingAction {
  const member = emptyFinancialJournal(scope).scope;
  const intent = parseBillingIntent(given);
  const boundary = createOfficeSessionBoundary(member, session, clock);
  const controller = createFinancialController(member, journal, sender, boundary.session, clock.now);
  const action = createActionWorkflow<BillingFields, FinancialRequest, FinancialReceipt>({
    boundary,
    controller,
    openWork,
    createRecovery: (source) => createFinancialRecoveryView(member, journal, sender, source, clock),
    empty: { context: null, draft: null, begun: null, confirmation: null, receipt: null, saved: null },
    messages: {
      idle: "Read current billing records before entering an action.",
      loading: "Reading current billing sources and retained originals.",
      changed: "Review the changed details before saving.",
      backToEdit: "Review again after changes.",
      recovery: "Check the original billing request.",
      leftRecovery: "Read current billing records to continue.",
      resumed: "Read current billing records to continue.",
      locked: "Billing view locked. Retained originals are preserved.",
      pending: PENDING,
      sessionEnded: "Current authorized account and connection required.",
    },
    explain: (failure) =>
      failure instanceof PendingFieldFinancialRequest
        ? { phase: "pending", message: failure.message, fields: { pendingProtocol: failure.protocol } }
        : {
            phase: "error",
            message: "Current billing source could not be checked. Read it again before continuing.",
          },
  });
  const { controls, idleIn, replace, update, refuse } = action;

  function complete(receipt: FinancialReceipt, saved: SavedBilling, message: string): true {
    replace("completed", message, { receipt, saved });
    return true;
  }

  /** Shows what the journal says of a request that was kept and not confirmed at once. */
  async function showOutcome(saved: SavedBilling, current: () => unknown): Promise<boolean> {
    const kept = await journal.read();
    current();
    if (kept?.completed?.bytes === saved.preview.bytes) {
      return complete(kept.completed.receipt, saved, "Original billing action confirmed.");
    }
    if (kept?.pending) {
      const message = "Original save outcome needs checking. Recover it without creating another copy.";
      replace("pending", message, { pendingProtocol: "billing", isOwn: true });
      return false;
    }
    replace("error", SETTLED_ELSEWHERE);
    return false;
  }

  async function previewOf(context: BillingContext, draft: BillingDraft): Promise<BillingPreview> {
    const requestId = newRequestId();
    const command = enteredCommand(context, draft, requestId);
    checkBilling(command, context, END_OF_TIME);
    try {
      return await reads.preview(buildBillingRequest(member.companyId, context, draft, requestId));
    } catch (failure) {
      // The phone's clock may be wrong. So it refuses no date itself, and only explains why an older server has
      // refused one.
      if (isRefusal(failure) && sentenceOf(failure) === undefined)
        checkBilling(command, context, manilaDate(clock.now()));
      throw failure;
    }
  }

  return {
    ...controls,
    intent,
    openRecovery: () =>
      (controls.getSnapshot().pendingProtocol ?? "billing") === "billing" && controls.openRecovery(),

    open: () =>
      action.open(async (current) => {
        const context = await reads.context(intent);
        current();
        const empty = emptyBillingDraft(intent.kind);
        const draft = known && controls.sentId() === null ? changeBillingDraft(empty, known) : empty;
        replace("editing", "Enter the verified details, then review.", { context, draft, begun: draft });
        return true;
      }),

    change: (patch) => action.edit((draft) => changeBillingDraft(draft, patch)),

    async review() {
      const draft = idleIn("editing")?.draft;
      if (!draft) return false;
      return action.operate(async (current) => {
        update({ phase: "reviewing", message: "Checking current records and calculating this action." });
        const calculate = async () => {
          const context = await reads.context(intent);
          current();
          const preview = await previewOrRefusal(() => previewOf(context, draft));
          current();
          return { context, preview };
        };
        // If a colleague saves something between the two readings, both are read again.
        const { context, preview } = await calculate().catch((failure: unknown) => {
          if (!isOutdated(failure)) throw failure;
          return calculate();
        });
        if ("message" in preview) return refuse(preview, { context });
        update({
          phase: "confirmation",
          context,
          confirmation: { preview },
          message: "Review this exact original before saving.",
        });
        return true;
      });
    },

    async confirm(confirmation) {
      const shown = idleIn("confirmation");
      if (!shown || shown.confirmation !== confirmation) return false;
      const { bytes } = confirmation.preview;
      return action.operate(async (current) => {
        update({
          phase: "reviewing",
          message: "Checking the confirmed source before retaining this original.",
        });
        const context = await reads.context(intent);
        current();
        // Compared first, because the server gives no preview of a request for an older book.
        const changed = { message: "Records changed. Review the current amounts before saving." };
        if (json(context) !== json(shown.context)) return refuse(changed, { context });
        const request = parseFinancialRequest(JSON.parse(bytes));
        const preview = await previewOrRefusal(() => reads.preview(request)).catch((failure: unknown) => {
          if (!isOutdated(failure)) throw failure;
          return changed;
        });
        current();
        if ("message" in preview) return refuse(preview);
        if (json(preview) !== json(confirmation.preview)) return refuse(changed);

        requireFinancial(await controller.read(), "unavailable");
        current();
        const saved = { command: request.command, context, preview };
        const sent = await action.send(request, saved, "Retaining and sending this original once.", current);
        if (sent === "not_kept") return false;
        if (sent === "open") return showOutcome(saved, current);
        return complete(
          sent.receipt,
          saved,
          "Original billing action confirmed. Read current statements for balances.",
        );
      });
    },
  };
}

/** The preview, or the refusal that leads the user back to their entries. */
async function previewOrRefusal(preview: () => Promise<BillingPreview>): Promise<BillingPreview | Refusal> {
  try {
    return await preview();
  } catch (failure) {
    if (failure instanceof CostError) return failure;
    const sentence = sentenceOf(failure);
    if (sentence !== undefined) return { message: sentence, entry: entryOf(failure) as EntryName };
    if (!isRefusal(failure)) throw failure;
    return { message: "Check every required field and review the current amounts again." };
  }
}

function isRefusal(failure: unknown): boolean {
  return failure instanceof FinancialError && failure.reason === "invalid_request";
}

/** A colleague has saved something since the records were read. */
function isOutdated(failure: unknown): boolean {
  return failure instanceof FinancialError && failure.reason === "conflict";
}

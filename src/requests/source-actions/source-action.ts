/*
 * Leads one money action from reading its source, through form and confirmation, to a receipt.
 * `open` loads the records, `review` loads them again and freezes the request text, and `confirm`
 * loads them a third time and sends that text only if nothing has changed. The general workflow
 * holds phase and fields; beside it, `basis` remembers what the shown confirmation was built from.
 * Work that follows a read asks `current()` again before it changes the state, so that answers of
 * an ended session aren't used.
 */
import { manilaDate } from "../../basics/dates";
import { deepFreeze } from "../../basics/records";
import { financialJson } from "../../money-book/canonical-json";
import { requireFinancial } from "../../money-book/financial-error";
import type { ActionContext } from "../../money-book/messages/action-context";
import type { CostSourceDetail } from "../../money-book/messages/cost-source";
import {
  parseOperationRequest,
  type OperationCommand,
  type OperationReceipt,
  type OperationRequest,
} from "../../money-book/messages/operation-request";
import { parseActionIntent, type ActionIntent } from "../../money-book/messages/source-actions";
import { createActionWorkflow, type ActionSnapshot, type OfficeAction } from "../action-workflow";
import { createOperationController } from "../money-controllers";
import type { FindOpenWork } from "../open-work";
import { emptyOperationJournal, prepareOperationRequest } from "../operation-journal";
import { createOperationRecoveryView } from "../recovery-view";
import type { RetainedScope } from "../retained-journal";
import { createOfficeSessionBoundary, type WorkLease } from "../session-boundary";
import { createSourceReads, PendingOperation, type SourcePorts } from "../source-reads";
import { changeActionDraft, emptyActionDraft, type ActionDraft, type ActionPatch } from "./action-draft";
import { SourceActionError, type ActionBundle, type PreviewLine } from "./action-form";
import { createActionReads, type LoadedAction } from "./action-reads";
import { buildSourceAction } from "./build-source-action";

export interface SourceActionPorts extends SourcePorts {
  newRequestId(): string;
  /** Finds the member's open requests that are in other journals than this one. */
  openWork?: FindOpenWork;
  /** How many trips the server offers for a split at the most. */
  mostTrips?: number;
}

/** What the user confirms: the very text that is sent, and what it does to the money. Compared as an object. */
export interface ActionConfirmation {
  readonly bytes: string;
  readonly preview: readonly PreviewLine[];
}

interface SourceActionFields {
  bundle: ActionBundle | null;
  draft: ActionDraft | null;
  /** What the form began with, which doesn't count as entered. */
  begun: ActionDraft | null;
  confirmation: ActionConfirmation | null;
  /** The server's receipt, once the action is completed. */
  receipt: OperationReceipt | null;
  /** What was saved, with the records that it was made of. Null until then. */
  saved: SavedAction | null;
  /** The photos that the user opened, in order. */
  viewedIds: readonly string[];
}

export interface SavedAction {
  /**
   * Taken from the confirmed text, not from the form.
   */
  readonly command: OperationCommand;
  readonly bundle: ActionBundle;
  readonly preview: readonly PreviewLine[];
}

export type SourceActionSnapshot = ActionSnapshot<SourceActionFields>;

/** An action on one record of the company's money. */
export interface SourceActionWorkflow extends OfficeAction<
  SourceActionFields,
  ActionPatch,
  OperationReceipt
> {
  readonly intent: ActionIntent;
  /** Notes that the user opened a photo of this context. `isSeen` false takes that back. */
  viewed(photoId: string, context: ActionContext, isSeen?: boolean): boolean;
}

export function createSourceAction(
  scope: RetainedScope,
  given: ActionIntent,
  ports: SourceActionPorts,
  /** Entries that are known already. Only the first form begins with them. */
  known?: ActionPatch,
): SourceActionWorkflow {
  const member = emptyOperationJournal(scope).scope;
  const intent = parseActionIntent(given);
  const { journal, sender, session, clock, newRequestId, mostTrips, openWork = noOtherWork } = ports;
  const now = clock?.now ?? Date.now;
  // Reads, controller and workflow share this boundary, so they are bound to the same session.
  const boundary = createOfficeSessionBoundary(member, session, clock);
  const reads = createActionReads(intent, createSourceReads(member.companyId, ports, boundary), mostTrips);
  const controller = createOperationController(member, journal, sender, boundary.session, now);
  const action = createActionWorkflow<SourceActionFields, OperationRequest, OperationReceipt>({
    boundary,
    controller,
    openWork,
    // The recovery works on the same journal and sender as the controller, and so finds the
    // request that `confirm` has kept.
    createRecovery: (source) => createOperationRecoveryView(member, journal, sender, source, clock),
    empty: {
      bundle: null,
      draft: null,
      begun: null,
      confirmation: null,
      receipt: null,
      saved: null,
      viewedIds: [],
    },
    messages: {
      idle: "Read the current source before entering an action.",
      loading: "Reading the current source and retained work.",
      changed: "Review the updated details before saving.",
      backToEdit: "Review again after any changes.",
      recovery: "Check the original request.",
      leftRecovery: "Read the source again before entering another action.",
      resumed: "Read the current source to continue.",
      locked: "Action locked. Confirm your current account, connection and verification, then read again.",
      pending: PENDING,
      sessionEnded: "Action locked. Confirm current access and connection, then read again.",
    },
    // Receives failures that weren't turned into a refusal. The text of a SourceActionError is
    // meant for the user; any other error is replaced by a general sentence.
    explain(failure) {
      if (failure instanceof PendingOperation) {
        return { phase: "pending", message: PENDING, fields: { pendingProtocol: "operation" } };
      }
      return {
        phase: "error",
        message: failure instanceof SourceActionError ? failure.message : UNAVAILABLE,
      };
    },
  });
  const { controls, idleIn, replace, update, refuse } = action;
  /** The records and entries that the shown confirmation was made of. */
  let basis: ConfirmedBasis | null = null;

  /** Called once for the user to see, and once more before the request is sent: both results must be the same. */
  function build(
    { loaded, related, draft }: ConfirmedBasis,
    requestId: string,
    viewedIds: readonly string[],
  ) {
    // The day is taken anew at each build. That is how a count reviewed before midnight is refused
    // after it.
    const facts = { ...loaded.bundle, related, viewedIds, today: manilaDate(now()) };
    const { request, preview } = buildSourceAction(intent, draft, requestId, facts);
    return deepFreeze({ bytes: prepareOperationRequest(request), preview });
  }

  async function isUnchanged(
    { loaded, related, draft }: ConfirmedBasis,
    fresh: LoadedAction,
    own: WorkLease,
  ) {
    // Both were read separately, so they are compared as canonical text. The loaded part includes
    // the journal's revision, so a request kept meanwhile counts as a change too.
    if (financialJson(fresh) !== financialJson(loaded)) return false;
    // The related records are read again as well. If they can't be matched any more the result is
    // null, which differs from any list.
    return financialJson(await reads.related(draft, fresh, own)) === financialJson(related);
  }

  return {
    ...controls,
    intent,

    open: () =>
      action.open(async (current) => {
        const { bundle } = await reads.load(current());
        current();
        const empty = emptyActionDraft(intent.action);
        // Known entries are filled in until a request has been sent; after that, a new form begins
        // empty. They also go into `begun`, or leaving an untouched form would look like losing
        // entries.
        const draft = known && controls.sentId() === null ? changeActionDraft(empty, known) : empty;
        replace("editing", "Enter the action details, then review.", { bundle, draft, begun: draft });
        return true;
      }),

    async review() {
      const shown = idleIn("editing");
      if (!shown?.draft || !shown.bundle) return false;
      const { draft, bundle, viewedIds } = shown;
      return action.operate(async (current) => {
        update({ phase: "reviewing", message: "Checking the current sources before confirmation." });
        // This read stands outside the `try`: if the source itself no longer allows the action,
        // the result is the error phase and not a refusal in the form.
        const loaded = await reads.load(current());
        // Goes along with success and refusal alike, so the form shows the fresh records either
        // way. Opened photos stay marked only if the evidence is equal.
        const seen = {
          bundle: loaded.bundle,
          viewedIds: isSameEvidence(bundle, loaded.bundle) ? viewedIds : [],
        };
        try {
          const related = await reads.related(draft, loaded, current());
          current();
          if (!related) return refuse(CHANGED, seen);
          const built = { loaded, related, draft };
          // Each review gets a new id, even if the build then fails. An id therefore stands for
          // one text.
          const confirmation = build(built, newRequestId(), seen.viewedIds);
          basis = built;
          update({
            ...seen,
            phase: "confirmation",
            confirmation,
            message: "Review this exact action before saving.",
          });
          current();
          return true;
        } catch (failure) {
          // A wrong entry leads back to the form with the draft intact. Other failures go on to
          // `explain`.
          if (!(failure instanceof SourceActionError)) throw failure;
          current();
          return refuse(failure, seen);
        }
      });
    },

    async confirm(confirmation) {
      const shown = idleIn("confirmation");
      if (!shown || confirmation !== shown.confirmation || !basis) return false;
      // Held locally, since `basis` is a shared variable and the work below waits several times.
      const confirmed = basis;
      const { bytes } = confirmation;
      return action.operate(async (current) => {
        update({ phase: "reviewing", message: "Checking that the confirmed sources are still current." });
        const loaded = await reads.load(current());
        const isSame = await isUnchanged(confirmed, loaded, current());
        current();
        if (!isSame) {
          // Photos have to be opened again after this, even if the change was elsewhere.
          const changes = { bundle: loaded.bundle, viewedIds: [] };
          return refuse(CHANGED, changes);
        }

        // The journal is read again and must still be at the revision that was loaded, so that no
        // request kept in between is passed over.
        requireFinancial(await controller.read(), "unavailable");
        await reads.requireJournalAt(loaded.journalRevision, current());
        // What is sent comes from the confirmed text. The rebuilt request below serves only as a
        // check.
        const request = parseOperationRequest(JSON.parse(bytes));
        try {
          // Uses the id from the confirmed text; a new one would make the two texts differ every
          // time.
          const rebuilt = build(confirmed, request.command.requestId, shown.viewedIds);
          requireFinancial(rebuilt.bytes === bytes, "conflict");
        } catch (failure) {
          // Entries can become wrong after they were confirmed: a cash count, for example, must be of today.
          if (failure instanceof SourceActionError) return refuse(failure);
          throw failure;
        }

        const { preview } = confirmation;
        const saved = { command: request.command, bundle: loaded.bundle, preview };
        const sending = "Retaining and sending this original action once.";
        const sent = await action.send(request, saved, sending, current);
        // The request wasn't kept, so it wasn't sent either, and the user can review again.
        if (sent === "not_kept") return false;
        // The request is kept but its outcome is unknown. A new copy could save the action twice,
        // so the way on is the recovery.
        if (sent === "open") {
          replace(
            "pending",
            "Save outcome needs checking. Open the original request recovery; do not create another copy.",
            { pendingProtocol: "operation", isOwn: true },
          );
          return false;
        }
        const message = "Original action confirmed. Return to source records for current totals.";
        replace("completed", message, { receipt: sent.receipt, saved });
        return true;
      });
    },

    change: (patch) => action.edit((draft) => changeActionDraft(draft, patch)),

    viewed(photoId, context, isSeen = true) {
      const { phase, bundle, viewedIds } = controls.getSnapshot();
      // Compared as an object: a photo opened from an earlier reading doesn't count for the
      // present one.
      const isCurrent = phase === "editing" && context === bundle?.context;
      if (!isCurrent || !context.attachments.some(({ id }) => id === photoId)) return false;
      // A photo opened twice keeps its first place. With a and b noted, opening a again changes
      // nothing and still returns true.
      const others = viewedIds.filter((id) => id !== photoId);
      if (!isSeen) update({ viewedIds: others });
      else if (!viewedIds.includes(photoId)) update({ viewedIds: [...viewedIds, photoId] });
      return true;
    },
  };
}

/**
 * Null stands for no open work elsewhere, so without this port other journals hold nothing up.
 */
const noOtherWork = async () => null;

const PENDING = "An original request needs recovery. Do not make another copy.";
const CHANGED = { message: "Records changed. Review your entries again before saving." };
const UNAVAILABLE = "Current source or supporting details are unavailable. Read again before continuing.";

interface ConfirmedBasis {
  readonly loaded: LoadedAction;
  readonly related: readonly CostSourceDetail[];
  readonly draft: ActionDraft;
}

/** A photo counts as seen only while the claim and its photos are the same. */
function isSameEvidence(seen: ActionBundle, now: ActionBundle): boolean {
  // For an expense the version counts too, so an edited claim with the same photos must be looked
  // at again. Other views have null here and differ by their attachments alone.
  const evidenceOf = ({ detail, context }: ActionBundle) =>
    financialJson([detail.view === "expense" ? detail.expense.version : null, context.attachments]);
  return evidenceOf(seen) === evidenceOf(now);
}

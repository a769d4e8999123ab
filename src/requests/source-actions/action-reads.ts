import { isRecord } from "../../basics/records";
import { reasonOf } from "../../field-protocol/field-error";
import { parseActionContext } from "../../money-book/messages/action-context";
import type { CostSourceDetail } from "../../money-book/messages/cost-source";
import {
  sourceActions,
  type ActionIntent,
  type SourceDetail,
} from "../../money-book/messages/source-actions";
import type { WorkLease } from "../session-boundary";
import type { SourceReads } from "../source-reads";
import { actionFormOf, type ActionDraft } from "./action-draft";
import { actionCheck, SourceActionError, type ActionBundle } from "./action-form";

/** The record and its context, both read while the journal stood at this revision. */
export interface LoadedAction {
  readonly bundle: ActionBundle;
  readonly journalRevision: number;
}

/** Said when the server refuses a record's context: it does so for good, and reading again would change nothing. */
const UNDECIDABLE =
  "This report can't be decided any more: its trip has changed, or its Driver has left. Have the same Driver report it again, from a trip of this customer.";
const CLOSED = "Nothing more can be recorded here: the trip has changed, or its Driver has left.";

/** All that an action reads before it is entered, before it is confirmed, and once more before it is sent. */
export function createActionReads(intent: ActionIntent, reads: SourceReads, mostTrips?: number) {
  const { view, sourceId, action } = intent;
  const isReview = action === "review" || action === "review-collection";

  async function requireJournalAt(revision: number, lease: WorkLease): Promise<void> {
    const current = await reads.journalRevision(lease);
    actionCheck(current === revision, "Retained work changed. Refresh before continuing.");
  }

  async function readRecord(lease: WorkLease): Promise<SourceDetail> {
    const detail = await reads.source({ view, sourceId }, lease);
    actionCheck(
      sourceActions(detail).includes(action),
      "This action is no longer available. Return to current source records.",
    );
    return detail;
  }

  async function readBoth(lease: WorkLease) {
    const detail = await readRecord(lease);
    try {
      return { detail, context: await reads.context(intent, lease) };
    } catch (failure) {
      if (reasonOf(failure) !== "conflict") throw failure;
      // If a colleague has just done the same, this refuses with a sentence that says so.
      await readRecord(lease);
      throw new SourceActionError(isReview ? UNDECIDABLE : CLOSED);
    }
  }

  return {
    requireJournalAt,

    async load(lease: WorkLease): Promise<LoadedAction> {
      const journalRevision = await reads.journalRevision(lease);
      let read = await readBoth(lease);
      // If a colleague saved something between the two readings, both are read again.
      for (let again = 0; again < 2 && !isOfOneBook(read); again += 1) read = await readBoth(lease);
      const { detail } = read;
      const context = parseActionContext(read.context, intent, detail, mostTrips);
      await requireJournalAt(journalRevision, lease);
      return { bundle: { detail, context }, journalRevision };
    },

    /**
     * The further records that the entries name, as they stood when the action was loaded. Null when a colleague
     * has saved something since.
     */
    async related(
      draft: ActionDraft,
      { bundle, journalRevision }: LoadedAction,
      lease: WorkLease,
    ): Promise<readonly CostSourceDetail[] | null> {
      const named = actionFormOf(draft).related?.(draft, bundle) ?? [];
      const details = await Promise.all(named.map((each) => reads.cost(each.view, each.sourceId, lease)));
      await requireJournalAt(journalRevision, lease);
      return details.every(({ revision }) => revision === bundle.detail.revision) ? details : null;
    },
  };
}

/** Whether nothing was saved between the two readings. Other faults of the context are found later. */
function isOfOneBook({ detail, context }: { detail: SourceDetail; context: unknown }): boolean {
  return !isRecord(context) || context["revision"] === detail.revision;
}

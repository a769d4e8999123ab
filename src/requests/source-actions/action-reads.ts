import { requireFinancial } from "../../money-book/financial-error";
import { parseActionContext } from "../../money-book/messages/action-context";
import type { CostSourceDetail } from "../../money-book/messages/cost-source";
import { sourceActions, type ActionIntent } from "../../money-book/messages/source-actions";
import type { WorkLease } from "../session-boundary";
import type { SourceReads } from "../source-reads";
import { actionFormOf, type ActionDraft } from "./action-draft";
import { actionCheck, type ActionBundle } from "./action-form";

/** The record and its context, both read while the journal stood at this revision. */
export interface LoadedAction {
  readonly bundle: ActionBundle;
  readonly journalRevision: number;
}

/** All that an action reads before it is entered, before it is confirmed, and once more before it is sent. */
export function createActionReads(intent: ActionIntent, reads: SourceReads, mostTrips?: number) {
  const { view, sourceId, action } = intent;

  async function requireJournalAt(revision: number, lease: WorkLease): Promise<void> {
    const current = await reads.journalRevision(lease);
    actionCheck(current === revision, "Retained work changed. Refresh before continuing.");
  }

  return {
    requireJournalAt,

    async load(lease: WorkLease): Promise<LoadedAction> {
      const journalRevision = await reads.journalRevision(lease);
      const detail = await reads.source({ view, sourceId }, lease);
      actionCheck(
        sourceActions(detail).includes(action),
        "This action is no longer available. Return to current source records.",
      );
      const context = parseActionContext(await reads.context(intent, lease), intent, detail, mostTrips);
      await requireJournalAt(journalRevision, lease);
      return { bundle: { detail, context }, journalRevision };
    },

    /** The further records that the entries name, as they stood when the action was loaded. */
    async related(
      draft: ActionDraft,
      { bundle, journalRevision }: LoadedAction,
      lease: WorkLease,
    ): Promise<readonly CostSourceDetail[]> {
      const named = actionFormOf(draft).related?.(draft, bundle) ?? [];
      const details = await Promise.all(named.map((each) => reads.cost(each.view, each.sourceId, lease)));
      requireFinancial(
        details.every(({ revision }) => revision === bundle.detail.revision),
        "conflict",
      );
      await requireJournalAt(journalRevision, lease);
      return details;
    },
  };
}

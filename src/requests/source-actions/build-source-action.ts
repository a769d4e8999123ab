import { CostError } from "../../money-book/cost-error";
import { parseOperationRequest, type OperationRequest } from "../../money-book/messages/operation-request";
import { sourceActions, type ActionIntent } from "../../money-book/messages/source-actions";
import { actionFormOf, type ActionDraft } from "./action-draft";
import { actionCheck, SourceActionError, type ActionFacts, type PreviewLine } from "./action-form";

export interface BuiltAction {
  readonly request: OperationRequest;
  readonly preview: readonly PreviewLine[];
}

/**
 * Makes the request that the user confirms, of what they entered and of the records as they were just read.
 * The same entries and records give the same request again. Fails with `SourceActionError` alone.
 */
export function buildSourceAction(
  intent: ActionIntent,
  draft: ActionDraft,
  requestId: string,
  facts: ActionFacts,
): BuiltAction {
  const { detail } = facts;
  actionCheck(
    draft.kind === intent.action && sourceActions(detail).includes(intent.action),
    "This action is no longer available. Refresh the source.",
  );
  try {
    const { command, preview = [] } = actionFormOf(draft).build(draft, facts);
    const request = parseOperationRequest({
      protocol: 1,
      companyId: detail.companyId,
      command: { kind: draft.kind, requestId, ...command },
    });
    return { request, preview };
  } catch (failure) {
    if (failure instanceof SourceActionError) throw failure;
    if (failure instanceof CostError) throw new SourceActionError(failure.message, failure.entry);
    throw new SourceActionError("Check the selected fields and references before review.");
  }
}

import { isIdentifier } from "../../basics/identifiers";
import { hasExactKeys, type NamesIn } from "../../basics/records";
import { requireFinancial } from "../financial-error";
import {
  parseCostSourceRequest,
  type CostSourceDetail,
  type CostSourceExpense,
  type CostSourceRequest,
  type CostSourceView,
} from "./cost-source";
import {
  parseMoneySourceRequest,
  type MoneySourceDetail,
  type MoneySourceRequest,
  type MoneySourceView,
} from "./money-source";
import { maySendOperation, type OperationKind } from "./operation-request";
import type { OfficeRole } from "./source-messages";

export type SourceView = CostSourceView | MoneySourceView;
export type SourceDetail = CostSourceDetail | MoneySourceDetail;

/** The record that somebody picked from a list. */
export interface SourceSelection {
  view: SourceView;
  sourceId: string;
}

/** What the user wants to do with the record. An action has the name of its command. */
export interface ActionIntent extends SourceSelection {
  action: SourceAction;
}

const ACTIONS = {
  expense: ["review", "allocate-fuel", "reverse-fuel"],
  trip: ["set-coverage"],
  collection: ["review-collection"],
  cash: ["record-driver-cash"],
  "driver-cash": ["record-driver-cash"],
  reimbursement: ["record-reimbursement"],
} as const satisfies Record<SourceView, readonly OperationKind[]>;

export type SourceAction = (typeof ACTIONS)[SourceView][number];

export function sourceRequest(companyId: string, selection: unknown): CostSourceRequest | MoneySourceRequest {
  exactActionFields(selection, "sourceId view");
  const request = { protocol: 1, companyId, ...selection };
  const isCost = selection.view === "expense" || selection.view === "trip";
  return isCost ? parseCostSourceRequest(request) : parseMoneySourceRequest(request);
}

/** What the reader of a record may do with it, as it stood when it was read. */
export function sourceActions(detail: SourceDetail): readonly SourceAction[] {
  switch (detail.view) {
    case "expense":
      return expenseActions(detail.expense, detail.trip.active, detail.role);
    case "collection": {
      const { status, tripActive } = detail.source;
      return status === "pending" && tripActive ? ACTIONS.collection : [];
    }
    case "reimbursement": {
      const { remainingCentavos, tripActive } = detail.source;
      return remainingCentavos > 0 && tripActive ? ACTIONS.reimbursement : [];
    }
    default:
      return ACTIONS[detail.view];
  }
}

export function parseActionIntent(value: unknown): ActionIntent {
  exactActionFields(value, "view sourceId action");
  const { view, sourceId, action } = value;
  requireFinancial(
    typeof view === "string" && Object.hasOwn(ACTIONS, view) && isIdentifier(sourceId),
    "invalid_request",
  );
  const actions: readonly unknown[] = ACTIONS[view as SourceView];
  requireFinancial(actions.includes(action), "invalid_request");
  return Object.freeze({ view, sourceId, action } as ActionIntent);
}

/** Refuses a record that doesn't have exactly these members. `names` lists them with blanks between. */
export function exactActionFields<Names extends string>(
  value: unknown,
  names: Names,
): asserts value is Record<NamesIn<Names>, unknown> {
  requireFinancial(hasExactKeys(value, names.split(" ")), "invalid_request");
}

/** An expense is reviewed while its trip goes on. Approved fuel can also be split later. */
function expenseActions(
  { status, fuel }: CostSourceExpense,
  isTripActive: boolean,
  role: OfficeRole,
): SourceAction[] {
  if (status === "pending") return isTripActive ? ["review"] : [];
  const actions: SourceAction[] = [];
  if (fuel && fuel.remainingCentavos > 0) actions.push("allocate-fuel");
  if (fuel && fuel.lines.length > 0 && maySendOperation(role, "reverse-fuel")) actions.push("reverse-fuel");
  return actions;
}

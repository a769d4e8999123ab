/*
 * Keeps the entries of one action as the user typed them, from an empty form through each edit
 * until a command is built. The kind of a draft selects its form in one table, which supplies both
 * the empty entries and the build step. Edits are checked for shape and size only; whether a trip
 * is offered or an amount is a valid sum is decided later by the form.
 */
import { deepFreeze, hasExactKeys } from "../../basics/records";
import { isTextUpTo } from "../../basics/texts";
import { editEntries } from "../../field-protocol/entries";
import { MAX_FUEL_TARGETS } from "../../money-book/book/limits";
import { requireFinancial } from "../../money-book/financial-error";
import type { SourceAction } from "../../money-book/messages/source-actions";
import type { ActionForm } from "./action-form";
import { coverageAction, type CoverageFields } from "./cost-coverage";
import { fuelSplitAction, fuelReversalAction, type FuelReversalFields, type FuelSplitFields } from "./fuel";
import {
  driverCashAction,
  reimbursementAction,
  type DriverCashFields,
  type ReimbursementFields,
} from "./payments";
import {
  collectionReviewAction,
  expenseReviewAction,
  type CollectionReviewFields,
  type ReviewFields,
} from "./reviews";

/** What is entered for each action, exactly as entered. */
interface ActionFields {
  review: ReviewFields;
  "allocate-fuel": FuelSplitFields;
  "reverse-fuel": FuelReversalFields;
  "set-coverage": CoverageFields;
  "review-collection": CollectionReviewFields;
  "record-driver-cash": DriverCashFields;
  "record-reimbursement": ReimbursementFields;
}

/**
 * Mapping over the actions and then indexing gives a union in which each kind stays tied to its
 * own fields, so checking `kind` narrows the rest.
 */
export type ActionDraftOf<Action extends SourceAction> = {
  [Each in Action]: Readonly<{ kind: Each } & ActionFields[Each]>;
}[Action];
export type ActionDraft = ActionDraftOf<SourceAction>;
/**
 * A patch carries no kind, so the types can't tie it to a draft. The check against the empty draft
 * in `changeActionDraft` does that when the program runs.
 */
export type ActionPatch = { [Action in SourceAction]: Partial<ActionFields[Action]> }[SourceAction];

/** Everything that can be done with a record of the company's money. */
const FORMS: { readonly [Action in SourceAction]: ActionForm<Action, ActionFields[Action]> } = {
  review: expenseReviewAction,
  "allocate-fuel": fuelSplitAction,
  "reverse-fuel": fuelReversalAction,
  "set-coverage": coverageAction,
  "review-collection": collectionReviewAction,
  "record-driver-cash": driverCashAction,
  "record-reimbursement": reimbursementAction,
};

const LONGEST_ID = 100;
const LONGEST_AMOUNT = 18;

/** A new form of this kind, or undefined when the kind is no action on a record. */
export function emptyActionDraft<Action extends SourceAction>(kind: Action): ActionDraftOf<Action>;
export function emptyActionDraft(kind: string): ActionDraft | undefined;
export function emptyActionDraft(kind: string): ActionDraft | undefined {
  // With a plain lookup, "constructor" would find an inherited function and yield a draft with no
  // fields.
  if (!Object.hasOwn(FORMS, kind)) return undefined;
  // The spread copies the top level only, so drafts of "allocate-fuel" share the form's first
  // `lines` array. Freezing keeps one draft from altering another.
  return deepFreeze({ kind, ...FORMS[kind as SourceAction].empty }) as ActionDraft;
}

/** The draft after an edit. An edit clears the user's word that they examined the evidence. */
export function changeActionDraft<Draft extends ActionDraft>(draft: Draft, patch: ActionPatch): Draft {
  return editEntries(draft, patch, emptyActionDraft(draft.kind as string), requireLines);
}

/**
 * The cast is needed because the compiler can't see that the form picked by `draft.kind` takes
 * that draft's fields.
 */
export function actionFormOf(draft: ActionDraft): ActionForm<SourceAction, ActionDraft> {
  return FORMS[draft.kind] as ActionForm<SourceAction, ActionDraft>;
}

function requireLines(lines: unknown): void {
  requireFinancial(
    Array.isArray(lines) &&
      lines.length >= 1 &&
      lines.length <= MAX_FUEL_TARGETS &&
      lines.every(
        (line) =>
          hasExactKeys(line, ["tripId", "amountPesos"]) &&
          isTextUpTo(line.tripId, LONGEST_ID) &&
          isTextUpTo(line.amountPesos, LONGEST_AMOUNT),
      ),
    "invalid_request",
  );
}

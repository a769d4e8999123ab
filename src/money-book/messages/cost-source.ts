/*
 * Checks requests for one expense or one trip's cost checklist, and the answers to them. A request
 * goes through the parser shared with the other source messages, limited to these two views. An
 * answer is checked from the outside in: the envelope against request and reader, then the trip,
 * then either the expense with its fuel split or the checklist, while the payload of the other
 * view must be null. A failed check throws, so a frozen copy is handed out only once the whole
 * answer has passed.
 */
import { frozenCopy, hasExactKeys } from "../../basics/records";
import { isWhole } from "../../basics/whole-numbers";
import { MAX_FUEL_TARGETS } from "../book/limits";
import { expenseDate, expenseText, PAYMENT_CLAIMS } from "../checks";
import { conflictWithCosts, COVERAGE_STATES, EXPENSE_STATUSES } from "../costs/cost-attribution";
import { MAX_EXPENSE_PHOTOS } from "../costs/photos";
import { requireFinancial } from "../financial-error";
import { financialId } from "../identifier";
import type { CoverageState, PaymentClaim } from "../model/commands";
import type { ExpenseRecord } from "../model/records";
import type { CompanyRole } from "../model/snapshots";
import { COST_CATEGORIES, sumCentavos, type Centavos, type CostCategory } from "../money";
import {
  parseSourceRequest,
  requireSourceReply,
  type SourceReply,
  type SourceRequest,
} from "./source-messages";

/** An expense, or the cost checklist of a trip. */
export type CostSourceView = "expense" | "trip";
export type CostSourceRequest = SourceRequest<CostSourceView>;

/**
 * The view decides which payload is there, so code that has tested the view can use expense or
 * checklist without a further null check.
 */
export type CostSourceDetail =
  | CostSourceReplyOf<"expense", CostSourceExpense, null>
  | CostSourceReplyOf<"trip", null, CostSourceChecklist>;

interface CostSourceReplyOf<View extends CostSourceView, Expense, Checklist> extends SourceReply<View> {
  /**
   * For the trip view this is the trip asked for; for the expense view it is the trip that the
   * expense belongs to.
   */
  trip: { id: string; active: boolean };
  expense: Expense;
  checklist: Checklist;
}

export interface CostSourceExpense {
  id: string;
  tripId: string;
  authorId: string;
  category: CostCategory;
  status: ExpenseRecord["status"];
  version: number;
  amountCentavos: Centavos;
  paymentClaim: PaymentClaim;
  description: string;
  incurredDate: string;
  attachmentCount: number;
  /** How the expense is split, for approved fuel alone. */
  fuel: CostSourceFuel | null;
}

/**
 * The lines add up to allocatedCentavos, and that plus remainingCentavos is the amount of the
 * expense. No trip has two lines.
 */
export interface CostSourceFuel {
  /**
   * While this is false there are no lines, so the whole amount remains. True without lines is
   * valid too.
   */
  split: boolean;
  allocatedCentavos: Centavos;
  remainingCentavos: Centavos;
  lines: readonly { requestId: string; tripId: string; amountCentavos: Centavos }[];
}

export interface CostSourceChecklist {
  id: string;
  categories: readonly CostSourceCategory[];
}

export interface CostSourceCategory {
  category: CostCategory;
  state: CoverageState;
  /**
   * Can be true only while the state is "unknown".
   */
  stale: boolean;
  approvedCentavos: Centavos;
  pendingCount: number;
  /** The reason of the latest decision, even if that doesn't hold any more. */
  reason: string | null;
}

const VIEWS: readonly CostSourceView[] = ["expense", "trip"];
/**
 * Answers must have exactly these members. A member added to CostSourceExpense has to be added
 * here too, or answers that carry it are refused.
 */
const EXPENSE = [
  "id",
  "tripId",
  "authorId",
  "category",
  "status",
  "version",
  "amountCentavos",
  "paymentClaim",
  "description",
  "incurredDate",
  "attachmentCount",
  "fuel",
] as const;
const CATEGORY = ["category", "state", "stale", "approvedCentavos", "pendingCount", "reason"] as const;

export function parseCostSourceRequest(value: unknown): CostSourceRequest {
  return parseSourceRequest(value, VIEWS);
}

/** Checks an answer against the request and its reader. Texts and dates are refused in the book's own sentences. */
export function parseCostSourceDetail(
  value: unknown,
  request: CostSourceRequest,
  userId: string,
  role: CompanyRole,
): CostSourceDetail {
  // Has to come first: value is unknown until this has established the three payload members that
  // are taken out of it next.
  requireSourceReply(value, ["trip", "expense", "checklist"], request, userId, role);
  const { trip, expense, checklist } = value;
  requireFinancial(hasExactKeys(trip, ["id", "active"]), "invalid_request");
  financialId(trip.id);
  requireFinancial(typeof trip.active === "boolean", "unavailable");
  if (request.view === "expense") {
    requireFinancial(checklist === null, "unavailable");
    requireExpense(expense, request.sourceId, trip.id);
  } else {
    requireFinancial(expense === null && trip.id === request.sourceId, "unavailable");
    requireChecklist(checklist, request.sourceId);
  }
  // The checks narrow single members and not the value as a whole, hence the cast by way of
  // unknown.
  return frozenCopy(value) as unknown as CostSourceDetail;
}

function requireExpense(expense: unknown, id: string, tripId: string): void {
  // Ties the expense to both the id asked for and the trip sent beside it. The casts only satisfy
  // the parameter type of includes, which does the real test. An amount starts at 1 centavo, while
  // 0 photos are fine.
  requireFinancial(
    hasExactKeys(expense, EXPENSE) &&
      expense.id === id &&
      expense.tripId === tripId &&
      COST_CATEGORIES.includes(expense.category as CostCategory) &&
      EXPENSE_STATUSES.includes(expense.status as ExpenseRecord["status"]) &&
      PAYMENT_CLAIMS.includes(expense.paymentClaim as PaymentClaim) &&
      isWhole(expense.version, 1) &&
      isWhole(expense.amountCentavos, 1) &&
      isWhole(expense.attachmentCount, 0) &&
      expense.attachmentCount <= MAX_EXPENSE_PHOTOS,
    "invalid_request",
  );
  financialId(expense.authorId);
  expenseText(expense.description, "description");
  expenseDate(expense.incurredDate);
  // Fuel that isn't approved yet, and approved costs of other categories, must have null here
  // rather than an empty split.
  if (expense.category === "fuel" && expense.status === "approved") {
    requireFuel(expense.fuel, expense.amountCentavos);
  } else {
    requireFinancial(expense.fuel === null, "invalid_request");
  }
}

function requireFuel(fuel: unknown, amountCentavos: Centavos): void {
  requireFinancial(
    hasExactKeys(fuel, ["split", "allocatedCentavos", "remainingCentavos", "lines"]) &&
      typeof fuel.split === "boolean" &&
      isWhole(fuel.allocatedCentavos, 0) &&
      isWhole(fuel.remainingCentavos, 0) &&
      Array.isArray(fuel.lines) &&
      fuel.lines.length <= MAX_FUEL_TARGETS,
    "invalid_request",
  );
  const { split, allocatedCentavos, remainingCentavos } = fuel;
  // Serves twice: its keys reveal a second line for the same trip, and its values are the amounts
  // to add up.
  const amountsByTrip = new Map<string, Centavos>();
  for (const line of fuel.lines as unknown[]) {
    requireFinancial(hasExactKeys(line, ["requestId", "tripId", "amountCentavos"]), "invalid_request");
    financialId(line.requestId);
    financialId(line.tripId);
    requireFinancial(isWhole(line.amountCentavos, 1) && !amountsByTrip.has(line.tripId), "invalid_request");
    amountsByTrip.set(line.tripId, line.amountCentavos);
  }
  // With an amount of 100,000 and lines of 60,000 and 25,000, allocatedCentavos must be 85,000 and
  // remainingCentavos 15,000. As the remainder can't be below 0, the lines can never exceed the
  // expense.
  requireFinancial(
    sumCentavos([...amountsByTrip.values()]) === allocatedCentavos &&
      sumCentavos([allocatedCentavos, remainingCentavos]) === amountCentavos &&
      (split || amountsByTrip.size === 0),
    "invalid_request",
  );
}

function requireChecklist(checklist: unknown, tripId: string): void {
  // The right length, known categories and no repeats together prove that every category is there
  // exactly once, so no separate search for a missing one is needed.
  requireFinancial(
    hasExactKeys(checklist, ["id", "categories"]) &&
      checklist.id === tripId &&
      Array.isArray(checklist.categories) &&
      checklist.categories.length === COST_CATEGORIES.length,
    "invalid_request",
  );
  const seen = new Set<unknown>();
  for (const entry of checklist.categories as unknown[]) {
    requireFinancial(
      hasExactKeys(entry, CATEGORY) &&
        COST_CATEGORIES.includes(entry.category as CostCategory) &&
        !seen.has(entry.category) &&
        COVERAGE_STATES.includes(entry.state as CoverageState) &&
        typeof entry.stale === "boolean" &&
        isWhole(entry.approvedCentavos, 0) &&
        isWhole(entry.pendingCount, 0),
      "invalid_request",
    );
    seen.add(entry.category);
    const { approvedCentavos, pendingCount } = entry;
    const state = entry.state as CoverageState;
    if (entry.reason !== null) expenseText(entry.reason, "reason");
    // A stale entry must have fallen back to "unknown". The state also has to agree with the
    // approved amount and the number of pending expenses, which conflictWithCosts reports by
    // returning null.
    requireFinancial(
      (!entry.stale || state === "unknown") &&
        conflictWithCosts(state, { approvedCentavos, pendingCount }) === null,
      "invalid_request",
    );
  }
}

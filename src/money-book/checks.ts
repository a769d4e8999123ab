import { hasDateForm, isCalendarDate } from "../basics/dates";
import { isRecord } from "../basics/records";
import { CostError, requireCost } from "./cost-error";
import { validateExpenseAttachments } from "./costs/photos";
import { expenseId } from "./identifier";
import type { PaymentClaim, PaymentMethod } from "./model/commands";
import type { ActorFacts } from "./model/snapshots";
import { COST_CATEGORIES, parsePesos, type Centavos, type CostCategory } from "./money";

const LONGEST_TEXT = 240;
export const PAYMENT_CLAIMS: readonly PaymentClaim[] = ["company_funds", "personal_funds", "unpaid"];
export const PAYMENT_METHODS: readonly unknown[] = ["cash", "bank_transfer"] satisfies PaymentMethod[];

/** Refuses a text that is blank, or longer than 240 characters with the spaces around it. */
export function expenseText(value: unknown, label: string): asserts value is string {
  requireCost(
    typeof value === "string" && value.trim() !== "" && value.length <= LONGEST_TEXT,
    `${label} is required (up to ${LONGEST_TEXT} characters).`,
    "note",
  );
}

/** Added when a date is refused. The clock that decides, of this phone or of the server, may be wrong. */
export const todayIs = (today: string) => `By the clock, today is ${today}.`;

export function requireDay(isRight: boolean, refusal: string, today: string): void {
  if (isRight) return;
  const sentence = `${refusal} ${todayIs(today)}`;
  throw new CostError(sentence, sentence, "date");
}

/** Checks every kind of business date, although its sentences always say "incurred date". */
export function expenseDate(value: unknown): asserts value is string {
  requireCost(hasDateForm(value), "Use an incurred date in YYYY-MM-DD format.", "date");
  requireCost(isCalendarDate(value), "Enter a real incurred date.", "date");
}

/** How money changed hands; each family refuses anything else in its own words. */
export function isPaymentMethod(value: unknown): value is PaymentMethod {
  return PAYMENT_METHODS.includes(value);
}

/** Drivers act at either assurance level, office staff and owners only after their authenticator. */
export function authorizeExpense(
  actor: unknown,
  companyId: unknown,
  officeOnly = false,
): asserts actor is ActorFacts {
  requireCost(isRecord(actor), "Expense access denied");
  const { userId, role, active, aal } = actor;
  expenseId(userId);
  expenseId(companyId);
  requireCost(
    actor["companyId"] === companyId &&
      active === true &&
      (aal === "aal2" || (aal === "aal1" && role === "driver")) &&
      (role === "owner" || role === "office" || role === "driver"),
    "Expense access denied",
  );
  requireCost(!officeOnly || role !== "driver", "Office review required");
}

/** Checks the fields of an expense claim and returns its amount. */
export function validateExpenseDraft(draft: unknown): Centavos {
  requireCost(isRecord(draft), "Expense details required");
  expenseId(draft["tripId"]);
  requireCost(
    COST_CATEGORIES.includes(draft["category"] as CostCategory),
    "Choose an expense category.",
    "category",
  );
  requireCost(
    PAYMENT_CLAIMS.includes(draft["paymentClaim"] as PaymentClaim),
    "Choose how this expense was funded.",
    "paymentClaim",
  );
  const amountCentavos = parsePesos(draft["amountPesos"]);
  requireCost(amountCentavos > 0, "Expense amount must be greater than zero.", "amount");
  validateExpenseAttachments(draft["attachments"]);
  expenseDate(draft["incurredDate"]);
  expenseText(draft["description"], "Description");
  return amountCentavos;
}

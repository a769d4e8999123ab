import { isIdentifier } from "../../basics/identifiers";
import { frozenCopy, hasExactKeys, isRecord } from "../../basics/records";
import { isWhole } from "../../basics/whole-numbers";
import { expenseText } from "../checks";
import { validateExpenseAttachments, type ExpenseAttachment } from "../costs/photos";
import { requireFinancial } from "../financial-error";
import { financialId } from "../identifier";
import type { CompanyRole } from "../model/snapshots";
import type { Centavos } from "../money";
import { maySendOperation } from "./operation-request";
import { exactActionFields, parseActionIntent, type ActionIntent, type SourceDetail } from "./source-actions";
import { isReplyTo, requireOfficeReader, type OfficeRole } from "./source-messages";
import { isUncountedCash, type UncountedCash } from "./unrecorded-money";

/** Asks for the choices that an action's form shows besides the record itself. */
export interface ActionContextRequest extends ActionIntent {
  protocol: 1;
  companyId: string;
}

export interface ActionContext extends ActionContextRequest {
  userId: string;
  role: OfficeRole;
  /** The same as that of the record: both are read at once. */
  revision: number;
  /** The trips that fuel can be split to. */
  trips: readonly TripChoice[];
  /** What the driver bought with company money and has not accounted for yet. */
  cashExpenses: readonly CashExpenseChoice[];
  /** The photos of an expense under review. */
  attachments: readonly ExpenseAttachment[];
  /** The uncounted cash of the driver whose cash is recorded. Older servers leave it out. */
  uncounted?: UncountedCash;
}

export interface TripChoice {
  id: string;
  label: string;
}

export interface CashExpenseChoice {
  id: string;
  tripId: string;
  description: string;
  amountCentavos: Centavos;
  version: number;
}

/** How many of one kind a form offers. */
export const MOST_CHOICES = 50;

export function parseActionContextRequest(value: unknown): ActionContextRequest {
  exactActionFields(value, "protocol companyId view sourceId action");
  const { protocol, companyId, ...intent } = value;
  requireFinancial(protocol === 1 && isIdentifier(companyId), "invalid_request");
  return Object.freeze({ protocol, companyId, ...parseActionIntent(intent) });
}

/** Checks a context against the record that was read with it. */
export function parseActionContext(
  value: unknown,
  intent: ActionIntent,
  detail: SourceDetail,
  mostTrips = MOST_CHOICES,
): ActionContext {
  const { view, sourceId, action } = intent;
  const request: ActionContextRequest = { protocol: 1, companyId: detail.companyId, view, sourceId, action };
  const context = parseActionContextResponse(value, request, detail.userId, detail.role, mostTrips);
  const photos = action === "review" && detail.view === "expense" ? detail.expense.attachmentCount : 0;
  requireFinancial(
    context.revision === detail.revision && context.attachments.length === photos,
    "unavailable",
  );
  return context;
}

/** Checks a context against its request and reader. Texts and photos are refused in the book's own sentences. */
export function parseActionContextResponse(
  value: unknown,
  request: ActionContextRequest,
  userId: string,
  role: CompanyRole,
  mostTrips = MOST_CHOICES,
): ActionContext {
  const asked = parseActionContextRequest(request);
  requireOfficeReader(userId, role);
  const { uncounted, ...known } = isRecord(value) ? value : {};
  exactActionFields(
    known,
    "protocol companyId userId role revision view sourceId action trips cashExpenses attachments",
  );
  const { action, trips, cashExpenses, attachments } = known;
  requireFinancial(
    isReplyTo(known, asked, userId, role) && action === asked.action && isWhole(known.revision, 0),
    "unavailable",
  );
  requireFinancial(uncounted === undefined || isUncountedCash(uncounted), "unavailable");
  requireFinancial(maySendOperation(role, asked.action), "forbidden");

  requireFinancial(Array.isArray(trips) && Array.isArray(cashExpenses), "unavailable");
  requireChoices(trips, mostTrips, ["label"], ({ label }) => expenseText(label, "Trip"));
  requireChoices(
    cashExpenses,
    MOST_CHOICES,
    ["tripId", "description", "amountCentavos", "version"],
    ({ tripId, description, amountCentavos, version }) => {
      financialId(tripId);
      expenseText(description, "Expense");
      // An expense is approved at version 2 at the earliest.
      requireFinancial(isWhole(amountCentavos, 1) && isWhole(version, 2), "unavailable");
    },
  );
  requireFinancial(
    (trips.length === 0 || action === "allocate-fuel") &&
      (cashExpenses.length === 0 || action === "record-driver-cash") &&
      Array.isArray(attachments),
    "unavailable",
  );
  validateExpenseAttachments(attachments);
  requireFinancial(attachments.length === 0 || action === "review", "unavailable");
  return frozenCopy<unknown>(value) as ActionContext;
}

function requireChoices<Member extends string>(
  choices: readonly unknown[],
  most: number,
  members: readonly Member[],
  requireRest: (choice: Record<Member, unknown>) => void,
): void {
  requireFinancial(choices.length <= most, "unavailable");
  const seen = new Set<string>();
  for (const choice of choices) {
    requireFinancial(hasExactKeys(choice, ["id", ...members]), "invalid_request");
    financialId(choice.id);
    requireFinancial(!seen.has(choice.id), "unavailable");
    seen.add(choice.id);
    requireRest(choice);
  }
}

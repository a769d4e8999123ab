import { isLeftAsPlanned, type DeliveryPayload, type ReportContent } from "../../../field-protocol/claim";
import type { FieldDownload } from "../../../field-protocol/download";
import type { FieldDraft } from "../../../field/draft";
import { formatPesos, parsePesos, type CostCategory } from "../../../money-book/money";
import { expenseCategory, tripNo } from "../../../ui/kit/trip-words";

export const deliveryOutcome: Readonly<Record<DeliveryPayload["outcome"], string>> = {
  delivered: "Delivered",
  failed: "Delivery failed",
};

export const paidWith: Readonly<Record<FieldDraft["paymentClaim"], string>> = {
  personal_funds: "Paid with personal funds",
  company_funds: "Paid with company funds",
};

/** Whose money an expense was, and what follows from it. In an unchanged form, the company owes the driver. */
export const whoseMoney: Readonly<Record<FieldDraft["paymentClaim"], string>> = {
  personal_funds: "Your own money: the company pays you back.",
  company_funds: "The company's money, also cash that you collected.",
};

export const receivedAs: Readonly<Record<FieldDraft["method"], string>> = {
  cash: "Received cash",
  bank_transfer: "Reported bank transfer",
};

/**
 * What a report says, in its driver's own words. They tell reports of money on one trip apart, and let the
 * driver tell the office of a report that never arrives.
 */
export function reportedWords(report: ReportContent, { lines }: FieldDownload): readonly string[] {
  if (report.kind !== "delivery") {
    const words = report.kind === "expense" ? report.payload.description : report.payload.note;
    return [`${words} · ${formatPesos(parsePesos(report.payload.amountPesos))}`];
  }
  const { outcome, receiver, reason } = report.payload;
  const loads = unloadedLines(report.payload, lines).map(
    ({ quantity, unit, label }) => `${quantity} ${unit} ${label}`,
  );
  const receivedBy = receiver.trim() === "" ? "No receiver named" : `Received by ${receiver}`;
  return [[deliveryOutcome[outcome], ...loads, receivedBy].join(" · "), reason].filter(Boolean);
}

/** What was unloaded, line by line. */
export const unloadedLines = (payload: DeliveryPayload, lines: FieldDownload["lines"]) =>
  lines.flatMap((line) => {
    const quantity = payload.actual.find(({ lineId }) => lineId === line.id)?.quantity ?? "0";
    return isLeftAsPlanned(payload, quantity, line.quantityMilli) ? [] : { ...line, quantity };
  });

/** Names a report that was just sent, in a few words. */
export function briefly(report: ReportContent, { tripId }: FieldDownload): string {
  const trip = `Trip ${tripNo(tripId)}`;
  if (report.kind === "delivery") return `${deliveryOutcome[report.payload.outcome]} · ${trip}`;
  const words: Readonly<Partial<Record<CostCategory, string>>> = expenseCategory;
  const kind = report.kind === "expense" ? words[report.payload.category] : "Collection";
  return [kind, formatPesos(parsePesos(report.payload.amountPesos)), trip].filter(Boolean).join(" · ");
}

/** The other choices in a report of money. The form has made most of them, so the driver may not know them. */
export function moneyChoices(draft: FieldDraft): string | undefined {
  const { kind, category, paymentClaim, method, reference, date } = draft;
  if (kind === "delivery") return undefined;
  const choices =
    kind === "expense"
      ? [expenseCategory[category], paidWith[paymentClaim]]
      : [receivedAs[method], reference];
  return [...choices, date].join(" · ");
}

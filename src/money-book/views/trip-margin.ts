import { deepFreeze, rememberFrozen } from "../../basics/records";
import type { MoneyBook } from "../book/money-book";
import { isSameCalculation } from "../charges/charge-calculation";
import {
  correctionsByCharge,
  effectiveChargeReviewOf,
  type EffectiveChargeReview,
} from "../charges/effective-charge";
import { authorizeExpense } from "../checks";
import { requireCost } from "../cost-error";
import { attributedExpenses } from "../costs/cost-attribution";
import { expenseId } from "../identifier";
import type { RecordCharges } from "../model/commands";
import type { ChargeCalculation, ChargeCorrection, ChargeRecord } from "../model/records";
import type { ActorFacts } from "../model/snapshots";
import { subtractCentavos, sumCentavos, type Centavos, type CostCategory } from "../money";
import { tripCostChecklist } from "./cost-checklist";

/** What a trip earned as far as the book knows: its charges less its approved costs. */
export interface TripChargeMargin {
  sheet: ChargeRecord;
  effectiveCharges: ChargeCalculation;
  effectiveCommand: RecordCharges;
  chargeVersion: number;
  corrections: readonly ChargeCorrection[];
  approvedCentavos: Centavos;
  /** Below zero for a loss. */
  marginCentavos: Centavos;
  pendingCount: number;
  missingCategories: readonly CostCategory[];
  completeness: "costs_checked" | "provisional";
  source: "local_sample";
}

/** Null for a trip that was not charged. If any charge in the book is damaged, this fails for every trip. */
export function tripChargeMargin(
  book: MoneyBook,
  actor: ActorFacts,
  tripId: string,
): TripChargeMargin | null {
  authorizeExpense(actor, book.companyId, true);
  expenseId(tripId);
  const charged = verifiedCharges(book).get(tripId);
  if (!charged) return null;

  const { sheet, effective } = charged;
  const expenses = attributedExpenses(book, tripId);
  const checklist = tripCostChecklist(book, actor, tripId);
  const approved = expenses.filter((expense) => expense.status === "approved");
  const approvedCentavos = sumCentavos(approved.map((expense) => expense.amountCentavos));
  return deepFreeze({
    sheet,
    effectiveCharges: effective.amounts,
    effectiveCommand: effective.command,
    chargeVersion: effective.version,
    corrections: effective.corrections,
    approvedCentavos,
    marginCentavos: subtractCentavos(effective.amounts.totalCentavos, approvedCentavos),
    pendingCount: expenses.filter((expense) => expense.status === "pending").length,
    missingCategories: checklist.categories
      .filter(({ state }) => state === "unknown")
      .map(({ category }) => category),
    completeness: checklist.complete ? "costs_checked" : "provisional",
    source: "local_sample",
  });
}

/** The charges of the book by trip, after checking that each follows from the delivery that is kept with it. */
const verifiedCharges = rememberFrozen((book: MoneyBook) => {
  const { companyId, charges = [], chargeCorrections = [] } = book;
  const chargesById = new Map<string, ChargeRecord>();
  const tripIds = new Set<string>();
  const reportIds = new Set<string>();
  for (const charge of charges) {
    const { id, tripId, source, command } = charge;
    requireCost(
      charge.companyId === companyId &&
        source.companyId === companyId &&
        id === command.requestId &&
        tripId === source.id &&
        !chargesById.has(id) &&
        !tripIds.has(tripId) &&
        !reportIds.has(source.report.id),
      "Invalid or duplicate saved charges",
    );
    requireCost(
      isSameCalculation(charge, effectiveChargeReviewOf(companyId, charge, []).amounts),
      "Saved charge amounts do not match their source",
    );
    chargesById.set(id, charge);
    tripIds.add(tripId);
    reportIds.add(source.report.id);
  }

  const correctionIds = new Set<string>();
  for (const { id, chargeId, tripId } of chargeCorrections) {
    requireCost(
      !correctionIds.has(id) && !chargesById.has(id) && chargesById.get(chargeId)?.tripId === tripId,
      "Orphan or duplicate charge correction",
    );
    correctionIds.add(id);
  }

  const corrections = correctionsByCharge(book);
  return new Map<string, { sheet: ChargeRecord; effective: EffectiveChargeReview }>(
    charges.map((sheet) => {
      const effective = effectiveChargeReviewOf(companyId, sheet, corrections.get(sheet.id) ?? []);
      return [sheet.tripId, { sheet, effective }];
    }),
  );
});

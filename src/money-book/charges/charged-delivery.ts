import { isRecord } from "../../basics/records";
import { expenseText } from "../checks";
import { requireCost } from "../cost-error";
import { expenseId } from "../identifier";
import { isMaterialUnit, isQuantityMilli } from "../model/materials";
import type { ChargeSource } from "../model/snapshots";

const MOST_LINES = 50;

/** Checks the snapshot of a confirmed delivery, as it came from outside. */
export function validateChargeSource(source: unknown, companyId: unknown): asserts source is ChargeSource {
  requireCost(isRecord(source), "Confirmed charge source required");
  const { id, version, state, customer, site, report, lines } = source;
  expenseId(companyId);
  expenseId(id);
  requireCost(
    source["companyId"] === companyId && state === "confirmed",
    "Only confirmed trips in this company can be charged.",
  );
  requireCost(Number.isSafeInteger(version) && (version as number) > 0, "Invalid confirmed trip version");
  requireCost(isRecord(customer) && isRecord(site) && isRecord(report), "Charge source references required");
  expenseId(customer["id"]);
  expenseId(site["id"]);
  expenseId(report["id"]);
  expenseText(customer["label"], "Customer");
  expenseText(site["label"], "Site");
  requireCost(
    [customer, site, report].every((reference) => reference["companyId"] === companyId) &&
      site["customerId"] === customer["id"] &&
      report["tripId"] === id &&
      report["confirmed"] === true,
    "Charge source relationship mismatch",
  );
  requireCost(
    Array.isArray(lines) && lines.length >= 1 && lines.length <= MOST_LINES,
    "Use one to fifty confirmed material lines",
  );

  const seen = new Set<unknown>();
  for (const line of lines as unknown[]) {
    requireCost(isRecord(line), "Duplicate or foreign charge source line");
    expenseId(line["id"]);
    expenseId(line["materialId"]);
    expenseText(line["label"], "Material");
    requireCost(
      line["companyId"] === companyId && line["tripId"] === id && !seen.has(line["id"]),
      "Duplicate or foreign charge source line",
    );
    seen.add(line["id"]);
    const { unit, quantityMilli } = line;
    requireCost(
      isMaterialUnit(unit) && isQuantityMilli(quantityMilli, unit, 0),
      "Invalid confirmed material quantity or unit",
    );
  }
}

/** Two snapshots show the same delivery at the same version of its trip exactly when these texts are equal. */
export function chargeSourceSignature(source: ChargeSource): string {
  const { id, companyId, version, state, customer, site, report, lines } = source;
  return JSON.stringify([
    id,
    companyId,
    version,
    state,
    customer.id,
    customer.companyId,
    customer.label,
    site.id,
    site.companyId,
    site.customerId,
    site.label,
    report.id,
    report.companyId,
    report.tripId,
    report.confirmed,
    lines.map((line) => [
      line.id,
      line.companyId,
      line.tripId,
      line.materialId,
      line.label,
      line.unit,
      line.quantityMilli,
    ]),
  ]);
}

/**
 * Whether a delivery is still what it was when it was charged. Its trip's version may have moved on:
 * planning a trip for the remainder raises it, and changes nothing of what the customer owes.
 */
export function isSameChargeSource(now: ChargeSource, charged: ChargeSource): boolean {
  return chargeSourceSignature({ ...now, version: charged.version }) === chargeSourceSignature(charged);
}

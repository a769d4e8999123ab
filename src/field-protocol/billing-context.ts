import { frozenCopy, hasExactKeys, isRecord } from "../basics/records";
import type { EffectiveChargeReview } from "../money-book/charges/effective-charge";
import { requireFinancial } from "../money-book/financial-error";
import { financialId } from "../money-book/identifier";
import { financialKinds, type FinancialKind } from "../money-book/messages/financial-request";
import type { OfficeRole } from "../money-book/messages/source-messages";
import type { ChargeSource, CustomerFacts, DriverFacts } from "../money-book/model/snapshots";
import type { CustomerSettlement, SettledFund } from "../money-book/views/customer-settlement";

/** What the office wants to bill, and the record that it starts from. */
export type BillingIntent =
  | { kind: Exclude<FinancialKind, "record-opening">; sourceId: string }
  | { kind: "record-opening"; sourceId: string; target: "customer" | "driver" };

/** What the server knows about an intent: all that the form shows, and that the request refers to. */
export interface BillingContext {
  intent: BillingIntent;
  /** The revision of the money book when this was read. */
  revision: number;
  role: OfficeRole;
  source: ChargeSource | null;
  customer: CustomerFacts | null;
  driver: DriverFacts | null;
  settlement: CustomerSettlement | null;
  /** The charge that is corrected or written off. `current` is null for an opening debt. */
  charge: { id: string; tripId: string; version: number; current: EffectiveChargeReview | null } | null;
  /** The receipt that is refunded. */
  receipt: SettledFund | null;
  /** The write-off that is taken back. */
  reversal: CustomerSettlement["writeOffs"][number] | null;
  cutoverDate: string | null;
  /** Whether it is too late for an opening balance. Only for an intent to enter one, and not from older servers. */
  hasHistory?: boolean;
  /** The reference of each receipt of the settlement, by the receipt's id. */
  references: Readonly<Record<string, string>>;
}

export function parseBillingIntent(value: unknown): BillingIntent {
  requireFinancial(isRecord(value), "invalid_request");
  const { kind, sourceId, target } = value;
  const isOpening = kind === "record-opening";
  requireFinancial(
    financialKinds.includes(kind as FinancialKind) &&
      hasExactKeys(value, ["kind", "sourceId", ...(isOpening ? ["target"] : [])]) &&
      (!isOpening || target === "customer" || target === "driver"),
    "invalid_request",
  );
  financialId(sourceId);
  return frozenCopy(value) as BillingIntent;
}

/*
 * Checks the messages that open one record of driver money: the request, which names a view and a
 * source id, and the detail that answers it. The view picks a checker from CHECKS, which compares
 * the record's members with a fixed list and then tests that its amounts, counts and states agree
 * with each other. The driver is checked before the record, because the driver's id is passed on
 * to that checker. A detail that passes is returned as a frozen copy.
 */
import { frozenCopy, hasExactKeys } from "../../basics/records";
import { isWhole } from "../../basics/whole-numbers";
import { expenseDate, expenseText, isPaymentMethod } from "../checks";
import { MAX_EXPENSE_PHOTOS } from "../costs/photos";
import { requireFinancial } from "../financial-error";
import { cashDelta, isCashMovement } from "../folds/cash-movements";
import { financialId } from "../identifier";
import type { PaymentMethod } from "../model/commands";
import type { CashEntry, CollectionRecord, ReimbursementPayment } from "../model/records";
import type { CompanyRole } from "../model/snapshots";
import type { Centavos } from "../money";
import {
  parseSourceRequest,
  requireSourceReply,
  type SourceReply,
  type SourceRequest,
} from "./source-messages";

/** The records of driver money that the office can open, by view. */
export interface MoneySources {
  collection: CollectionSource;
  cash: CashSource;
  "driver-cash": DriverCashSource;
  reimbursement: ReimbursementSource;
}

export type MoneySourceView = keyof MoneySources;
export type MoneySourceRequest = SourceRequest<MoneySourceView>;
/**
 * Pairs each view with its own kind of source. A plain MoneySourceReply<MoneySourceView> would
 * lose the tie between the view and the shape of the source.
 */
export type MoneySourceDetail = { [View in MoneySourceView]: MoneySourceReply<View> }[MoneySourceView];

interface MoneySourceReply<View extends MoneySourceView> extends SourceReply<View> {
  driver: Named;
  source: MoneySources[View];
}

interface Named {
  id: string;
  label: string;
}

/** A driver's claim to have received a customer's money. */
export interface CollectionSource extends Pick<
  CollectionRecord,
  "id" | "tripId" | "status" | "version" | "amountCentavos"
> {
  tripActive: boolean;
  customer: Named;
  receivedDate: string;
  method: PaymentMethod;
  reference: string;
  note: string;
  /**
   * Null while the collection is pending. Once it is decided a text is required, for an approval
   * as much as for a rejection.
   */
  reviewNote: string | null;
  /** The receipt that the approval made. */
  receiptId: string | null;
}

/** One entry of a driver's cash history, and what the driver holds by now. */
export interface CashSource extends Omit<CashEntry, "driverId" | "by" | "at" | "collectionId" | "expenseId"> {
  /**
   * Not compared with balanceAfter, which is the balance right after this entry; later entries may
   * have moved it since.
   */
  currentBalanceCentavos: Centavos;
  /**
   * Set when the action is "collection", and null for every other action.
   */
  collectionId: string | null;
  /**
   * Set when the action is "expense", and null for every other action.
   */
  expenseId: string | null;
}

export interface DriverCashSource {
  /** The driver's user id. */
  id: string;
  currentBalanceCentavos: Centavos;
  entryCount: number;
}

/** An approved expense that the driver paid, and how much of it was paid back. */
export interface ReimbursementSource {
  id: string;
  tripId: string;
  tripActive: boolean;
  version: number;
  description: string;
  incurredDate: string;
  attachmentCount: number;
  amountCentavos: Centavos;
  reimbursedCentavos: Centavos;
  /**
   * Exactly amountCentavos less reimbursedCentavos, and never below zero.
   */
  remainingCentavos: Centavos;
  paymentCount: number;
  /**
   * Null exactly when paymentCount is 0.
   */
  lastPayment: LastPayment | null;
}

export type LastPayment = Pick<
  ReimbursementPayment,
  "id" | "amountCentavos" | "totalCentavos" | "paidDate" | "method" | "reference" | "note"
>;

/**
 * The compiler does not compare these lists with the interfaces above. A member added to an
 * interface must be added to its list too, or replies that carry it are refused.
 */
const COLLECTION = [
  "id",
  "tripId",
  "tripActive",
  "customer",
  "status",
  "version",
  "amountCentavos",
  "receivedDate",
  "method",
  "reference",
  "note",
  "reviewNote",
  "receiptId",
] as const;
const CASH = [
  "id",
  "action",
  "amountCentavos",
  "deltaCentavos",
  "expectedBefore",
  "balanceAfter",
  "discrepancyCentavos",
  "currentBalanceCentavos",
  "occurredDate",
  "reference",
  "note",
  "collectionId",
  "expenseId",
] as const;
const REIMBURSEMENT = [
  "id",
  "tripId",
  "tripActive",
  "version",
  "description",
  "incurredDate",
  "attachmentCount",
  "amountCentavos",
  "reimbursedCentavos",
  "remainingCentavos",
  "paymentCount",
  "lastPayment",
] as const;
const LAST_PAYMENT = [
  "id",
  "amountCentavos",
  "totalCentavos",
  "paidDate",
  "method",
  "reference",
  "note",
] as const;

/**
 * The Record type demands a checker for each view, and VIEWS is taken from these keys, so a new
 * view becomes askable once it has its checker. Each checker is given the driver's id, but only
 * the one for driver cash uses it.
 */
const CHECKS: Readonly<Record<MoneySourceView, (source: unknown, driverId: string) => void>> = {
  collection: requireCollection,
  cash: requireCashEntry,
  "driver-cash": requireDriverCash,
  reimbursement: requireReimbursement,
};
const VIEWS = Object.keys(CHECKS) as MoneySourceView[];

export function parseMoneySourceRequest(value: unknown): MoneySourceRequest {
  return parseSourceRequest(value, VIEWS);
}

/** Checks an answer against the request and its reader. Texts and dates are refused in the book's own sentences. */
export function parseMoneySourceDetail(
  value: unknown,
  request: MoneySourceRequest,
  userId: string,
  role: CompanyRole,
): MoneySourceDetail {
  // The request is checked again in spite of its type, so that asked.view is sure to have an entry
  // in CHECKS.
  const asked = parseMoneySourceRequest(request);
  requireSourceReply(value, ["driver", "source"], asked, userId, role);
  const { driver, source } = value;
  requireNamed(driver, "Driver");
  CHECKS[asked.view](source, driver.id);
  // The checkers for collections, cash entries and reimbursements leave the id to this comparison.
  // For driver cash the id must also equal the driver's, so there the source asked for is the
  // driver.
  requireFinancial((source as { id: unknown }).id === asked.sourceId, "unavailable");
  return frozenCopy(value) as unknown as MoneySourceDetail;
}

function requireNamed(value: unknown, name: string): asserts value is Named {
  requireFinancial(hasExactKeys(value, ["id", "label"]), "invalid_request");
  financialId(value.id);
  expenseText(value.label, name);
}

function requireCollection(source: unknown): void {
  requireFinancial(hasExactKeys(source, COLLECTION), "invalid_request");
  financialId(source.tripId);
  requireFinancial(typeof source.tripActive === "boolean", "invalid_request");
  requireNamed(source.customer, "Customer");
  requireFinancial(isWhole(source.amountCentavos, 1), "invalid_request");
  expenseDate(source.receivedDate);
  requireFinancial(isPaymentMethod(source.method), "invalid_request");
  expenseText(source.reference, "Reference");
  expenseText(source.note, "Note");
  const { status, version, reviewNote, receiptId } = source;
  // The status fixes the rest: a pending collection has version 1 with neither review note nor
  // receipt.
  if (status === "pending") {
    requireFinancial(version === 1 && reviewNote === null && receiptId === null, "invalid_request");
    return;
  }
  // A decision brings the version to 2, and no later version is accepted.
  requireFinancial((status === "approved" || status === "rejected") && version === 2, "invalid_request");
  expenseText(reviewNote, "Review note");
  // An approved collection must name its receipt, and a rejected one must have null there.
  requireIdOnlyIf(status === "approved", receiptId);
}

function requireCashEntry(source: unknown): void {
  requireFinancial(hasExactKeys(source, CASH) && isCashMovement(source.action), "invalid_request");
  const { action, amountCentavos, deltaCentavos, expectedBefore, balanceAfter } = source;
  // A count or an opening may be of 0 centavos, while every other movement needs at least 1.
  const isCount = action === "count";
  // The entry must add up by itself: with 50000 centavos expected before and a delta of -12000,
  // balanceAfter must be 38000. The delta is not taken on trust either, but worked out again from
  // the action and the amount. An opening must start from 0.
  requireFinancial(
    isWhole(amountCentavos, isCount || action === "opening" ? 0 : 1) &&
      isWhole(deltaCentavos) &&
      isWhole(expectedBefore) &&
      isWhole(balanceAfter) &&
      isWhole(source.currentBalanceCentavos) &&
      deltaCentavos === cashDelta(action, amountCentavos) &&
      expectedBefore + deltaCentavos === balanceAfter &&
      (action !== "opening" || expectedBefore === 0),
    "invalid_request",
  );
  const { discrepancyCentavos } = source;
  // Only a count has a discrepancy, and it is negative when cash is short: 48000 counted where
  // 50000 was expected gives -2000.
  requireFinancial(
    isCount
      ? isWhole(discrepancyCentavos) && discrepancyCentavos === amountCentavos - expectedBefore
      : discrepancyCentavos === null,
    "invalid_request",
  );
  // An entry has one action, so these two lines let it name a collection or an expense, but not
  // both.
  requireIdOnlyIf(action === "collection", source.collectionId);
  requireIdOnlyIf(action === "expense", source.expenseId);
  expenseDate(source.occurredDate);
  expenseText(source.reference, "Reference");
  expenseText(source.note, "Note");
}

function requireDriverCash(source: unknown, driverId: string): void {
  requireFinancial(hasExactKeys(source, ["id", "currentBalanceCentavos", "entryCount"]), "invalid_request");
  const { id, currentBalanceCentavos, entryCount } = source;
  requireFinancial(id === driverId, "unavailable");
  requireFinancial(isWhole(currentBalanceCentavos) && isWhole(entryCount, 0), "invalid_request");
  // A driver without entries can hold nothing, so a count of 0 beside a balance of 500 is refused.
  requireFinancial(entryCount > 0 || currentBalanceCentavos === 0, "unavailable");
}

function requireReimbursement(source: unknown): void {
  requireFinancial(hasExactKeys(source, REIMBURSEMENT), "invalid_request");
  financialId(source.tripId);
  // Version 1 is refused, as it is for a collection that has been decided.
  requireFinancial(typeof source.tripActive === "boolean" && isWhole(source.version, 2), "invalid_request");
  expenseText(source.description, "Description");
  expenseDate(source.incurredDate);
  const { attachmentCount, amountCentavos, reimbursedCentavos, remainingCentavos, paymentCount } = source;
  // Since the remainder may not be negative, the equation also keeps the driver from being paid
  // back more than the expense: 100000 less 60000 must leave 40000. The tests of the single
  // numbers come first, so that the subtraction works on whole numbers.
  requireFinancial(
    isWhole(attachmentCount, 0) &&
      attachmentCount <= MAX_EXPENSE_PHOTOS &&
      isWhole(amountCentavos, 1) &&
      isWhole(reimbursedCentavos, 0) &&
      isWhole(remainingCentavos, 0) &&
      isWhole(paymentCount, 0) &&
      amountCentavos - reimbursedCentavos === remainingCentavos,
    "invalid_request",
  );
  // Payments and money paid back must appear together: without a payment the sum is 0 and there is
  // no last payment to show.
  if (paymentCount > 0) requireLastPayment(source.lastPayment, reimbursedCentavos, paymentCount);
  else requireFinancial(reimbursedCentavos === 0 && source.lastPayment === null, "invalid_request");
}

/**
 * The payment's totalCentavos is the running total up to and including it, so for the last payment
 * it must equal all that was reimbursed.
 */
function requireLastPayment(payment: unknown, reimbursedCentavos: Centavos, paymentCount: number): void {
  requireFinancial(hasExactKeys(payment, LAST_PAYMENT), "invalid_request");
  financialId(payment.id);
  const { amountCentavos, totalCentavos } = payment;
  requireFinancial(
    isWhole(amountCentavos, 1) && isWhole(totalCentavos, 1) && totalCentavos === reimbursedCentavos,
    "invalid_request",
  );
  // Each earlier payment was at least one centavo.
  const paidBefore = totalCentavos - amountCentavos;
  // With 3 payments and a total of 1000, a last payment of 998 leaves 2 for the two before it and
  // passes, while 999 leaves 1 and is refused. A single payment must be the whole total. A payment
  // larger than the total leaves a negative number and fails either way.
  requireFinancial(paymentCount === 1 ? paidBefore === 0 : paidBefore >= paymentCount - 1, "invalid_request");
  expenseDate(payment.paidDate);
  requireFinancial(isPaymentMethod(payment.method), "invalid_request");
  expenseText(payment.reference, "Reference");
  expenseText(payment.note, "Note");
}

/**
 * An id in the wrong place is refused as firmly as a missing one, and undefined does not count as
 * null.
 */
function requireIdOnlyIf(named: boolean, id: unknown): void {
  if (named) financialId(id);
  else requireFinancial(id === null, "invalid_request");
}

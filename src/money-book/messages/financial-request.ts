/*
 * Describes and checks the messages for customers' money and opening balances: the request on its
 * way to the book and the receipt that comes back. A table gives each kind of command its senders
 * and its members, and FORMAT hands that table to requireMoneyRequest together with the checkers
 * for rates and texts. A request that passes leaves as a frozen canonical copy. A receipt can be
 * judged only beside the request it answers, since its ids, kind and revision are compared with
 * those of the command.
 */
import { deepFreeze, frozenCopy, hasExactKeys } from "../../basics/records";
import { isWhole } from "../../basics/whole-numbers";
import { canonicalCopy } from "../canonical-json";
import { requireFinancial } from "../financial-error";
import { financialId } from "../identifier";
import type {
  AllocateReceipt,
  CommandTypes,
  CorrectCharges,
  RecordCharges,
  RecordCustomerReceipt,
  RecordOpening,
  RecordRefund,
  RecordWriteOff,
  ReverseWriteOff,
} from "../model/commands";
import type { CompanyRole } from "../model/snapshots";
import {
  isReceiptOf,
  maySend,
  OFFICE,
  OWNER,
  requireMoneyRequest,
  type CommandFormat,
  type KindFormat,
  type MoneyReceipt,
  type MoneyRequest,
} from "./money-request";

export type FinancialCommand =
  | RecordCharges
  | CorrectCharges
  | RecordCustomerReceipt
  | AllocateReceipt
  | RecordRefund
  | RecordOpening
  | RecordWriteOff
  | ReverseWriteOff;
export type FinancialKind = FinancialCommand["kind"];

/** A command about customers' money and opening balances, which the office sends. */
export type FinancialRequest = MoneyRequest<FinancialCommand>;

/** The server's word that a financial request stands in the book, and at which revision. */
export interface FinancialReceipt extends MoneyReceipt<FinancialKind> {
  /**
   * One more than the command's expectedRevision; parseFinancialReceipt refuses any other number.
   */
  revision: number;
}

const RATE_SHEET = ["rates", "haulingMode", "haulingPesos", "reviewed"] as const;
const WRITE_OFF = [
  "customerId",
  "chargeId",
  "expectedChargeVersion",
  "reference",
  "reason",
  "verified",
] as const;
const OPENING = ["target", "cutoverDate", "reference", "note", "verified"] as const;

/**
 * The mapped type ties each kind to its own command, so a missing kind or a member name that the
 * command lacks does not compile. A member left out of a list does compile, and requests that
 * carry it are then refused.
 */
const KINDS: Readonly<{ [Kind in FinancialKind]: KindFormat<CommandTypes[Kind]> }> = {
  "record-charges": { sentBy: OFFICE, members: ["tripId", "expectedTripVersion", ...RATE_SHEET, "note"] },
  "correct-charges": {
    sentBy: OWNER,
    members: ["chargeId", "tripId", "expectedVersion", ...RATE_SHEET, "reason"],
  },
  "record-customer-receipt": {
    sentBy: OFFICE,
    members: ["customerId", "amountPesos", "receivedDate", "method", "reference", "note", "verified"],
  },
  "allocate-receipt": {
    sentBy: OFFICE,
    members: [
      "receiptId",
      "chargeId",
      "customerId",
      "expectedChargeVersion",
      "totalAppliedPesos",
      "note",
      "reviewed",
    ],
  },
  "record-refund": {
    sentBy: OWNER,
    members: [
      "customerId",
      "receiptId",
      "totalRefundedPesos",
      "paidDate",
      "method",
      "reference",
      "reason",
      "verified",
    ],
  },
  "record-opening": {
    sentBy: OWNER,
    // Runs before the exact members are checked, so target may still be anything. Without the
    // refusal here, an unknown target would be treated as a driver's opening. With the three
    // common members, a customer's opening has 12 members and a driver's has 10.
    members({ target }) {
      requireFinancial(target === "customer" || target === "driver", "invalid_request");
      return target === "customer"
        ? [...OPENING, "customerId", "debtPesos", "depositPesos", "creditPesos"]
        : [...OPENING, "driverId", "custodyPesos"];
    },
  },
  "record-writeoff": { sentBy: OWNER, members: [...WRITE_OFF, "totalWrittenOffPesos"] },
  "reverse-writeoff": { sentBy: OWNER, members: [...WRITE_OFF, "writeOffId"] },
};

export const financialKinds = Object.freeze(Object.keys(KINDS) as FinancialKind[]);

/**
 * Every financial command carries expectedRevision, which may be 0; the other "expected" members
 * start at 1.
 */
const FORMAT: CommandFormat = {
  kinds: KINDS,
  everyKind: ["kind", "requestId", "expectedRevision"],
  lists: { rates: requireRates },
  text: requireText,
};

/**
 * Takes "1500", "0.5" and "007.50", but not "-5", ".50", "5." or "1,500". The anchors make the
 * whole text count, not just a part of it.
 */
const WIRE_PESOS = /^[0-9]{1,14}(\.[0-9]{1,2})?$/;
const LONGEST_TEXT = 240;
const MOST_RATES = 50;

/** Checks a financial request by its form alone, and returns its canonical copy. */
export function parseFinancialRequest(value: unknown): FinancialRequest {
  // The cast below rests on this call, which throws unless the value has the form of a request.
  requireMoneyRequest(value, FORMAT);
  return deepFreeze(canonicalCopy(value as FinancialRequest));
}

/** Checks the server's receipt against the request it must answer. */
export function parseFinancialReceipt(
  receipt: unknown,
  request: FinancialRequest,
  userId: string,
): FinancialReceipt {
  requireFinancial(
    hasExactKeys(receipt, ["protocol", "companyId", "requestId", "kind", "userId", "revision", "postedAt"]),
    "invalid_request",
  );
  // A command that expected revision 7 must be answered with revision 8. A wrong set of keys was
  // refused above as "invalid_request"; a receipt that has the right keys but does not fit the
  // request is "unavailable".
  requireFinancial(
    isReceiptOf(receipt, request, userId) &&
      isWhole(receipt.revision) &&
      receipt.revision === request.command.expectedRevision + 1,
    "unavailable",
  );
  return frozenCopy(receipt) as FinancialReceipt;
}

/**
 * The office may record charges, for example, but only the owner may correct them.
 */
export function maySendFinancial(role: CompanyRole, kind: FinancialKind): boolean {
  return maySend(role, kind, FORMAT);
}

/** Refuses an empty text. Blank ones, and pesos with leading zeros, are left for the book to refuse. */
function requireText(name: string, value: unknown): void {
  requireFinancial(
    typeof value === "string" && value.length >= 1 && value.length <= LONGEST_TEXT,
    "invalid_request",
  );
  if (name.endsWith("Pesos")) requireFinancial(WIRE_PESOS.test(value), "invalid_request");
}

/**
 * The generic checker hands over the whole list without looking inside, so each rate's members are
 * checked here.
 */
function requireRates(rates: unknown): void {
  requireFinancial(
    Array.isArray(rates) && rates.length >= 1 && rates.length <= MOST_RATES,
    "invalid_request",
  );
  for (const rate of rates as unknown[]) {
    requireFinancial(hasExactKeys(rate, ["sourceLineId", "ratePesos"]), "invalid_request");
    financialId(rate.sourceLineId);
    // The name matters: its ending "Pesos" is what makes requireText apply the pattern for
    // amounts.
    requireText("ratePesos", rate.ratePesos);
  }
}

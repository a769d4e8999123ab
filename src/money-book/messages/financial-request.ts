import { canonicalCopy } from "../canonical-json";
import { isCanonicalTime } from "../dates";
import { requireFinancial } from "../financial-error";
import { financialId } from "../identifier";
import type {
  AllocateReceipt,
  CorrectCharges,
  RecordCharges,
  RecordCustomerReceipt,
  RecordOpening,
  RecordRefund,
  RecordWriteOff,
  ReverseWriteOff,
} from "../model/commands";
import { frozenCopy, hasExactKeys, isRecord, type UnknownRecord } from "../records";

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

/** A customer-side money command on its way to the company's book. */
export interface FinancialRequest {
  protocol: 1;
  companyId: string;
  command: FinancialCommand;
}

/** The server's word that a financial request stands in the book. */
export interface FinancialReceipt {
  protocol: 1;
  companyId: string;
  requestId: string;
  kind: FinancialKind;
  userId: string;
  revision: number;
  postedAt: string;
}

const ENVELOPE = ["protocol", "companyId", "command"] as const;
const RECEIPT = ["protocol", "companyId", "requestId", "kind", "userId", "revision", "postedAt"] as const;
const EVERY_COMMAND = ["kind", "requestId", "expectedRevision"] as const;
const RATE_SHEET = ["rates", "haulingMode", "haulingPesos", "reviewed"] as const;
const OPENING = ["target", "cutoverDate", "reference", "note", "verified"] as const;

/** The members of each kind, beside those that every command has. */
const MEMBERS: Record<Exclude<FinancialKind, "record-opening">, readonly string[]> = {
  "record-charges": ["tripId", "expectedTripVersion", ...RATE_SHEET, "note"],
  "correct-charges": ["chargeId", "tripId", "expectedVersion", ...RATE_SHEET, "reason"],
  "record-customer-receipt": [
    "customerId",
    "amountPesos",
    "receivedDate",
    "method",
    "reference",
    "note",
    "verified",
  ],
  "allocate-receipt": [
    "receiptId",
    "chargeId",
    "customerId",
    "expectedChargeVersion",
    "totalAppliedPesos",
    "note",
    "reviewed",
  ],
  "record-refund": [
    "customerId",
    "receiptId",
    "totalRefundedPesos",
    "paidDate",
    "method",
    "reference",
    "reason",
    "verified",
  ],
  "record-writeoff": [
    "customerId",
    "chargeId",
    "expectedChargeVersion",
    "totalWrittenOffPesos",
    "reference",
    "reason",
    "verified",
  ],
  "reverse-writeoff": [
    "customerId",
    "chargeId",
    "expectedChargeVersion",
    "writeOffId",
    "reference",
    "reason",
    "verified",
  ],
};
const OPENING_MEMBERS = {
  customer: [...OPENING, "customerId", "debtPesos", "depositPesos", "creditPesos"],
  driver: [...OPENING, "driverId", "custodyPesos"],
};

export const financialKinds: readonly FinancialKind[] = Object.freeze([
  "record-charges",
  "correct-charges",
  "record-customer-receipt",
  "allocate-receipt",
  "record-refund",
  "record-opening",
  "record-writeoff",
  "reverse-writeoff",
]);

const WIRE_PESOS = /^[0-9]{1,14}(\.[0-9]{1,2})?$/;
const LONGEST_TEXT = 240;
const MOST_RATES = 50;

/** Checks a request by its form alone, and returns its canonical copy. The book judges what it says. */
export function parseFinancialRequest(value: unknown): FinancialRequest {
  requireFinancial(hasExactKeys(value, ENVELOPE) && value.protocol === 1, "invalid_request");
  financialId(value.companyId);
  const { command } = value;
  requireFinancial(
    isRecord(command) && hasExactKeys(command, [...EVERY_COMMAND, ...membersOf(command)]),
    "invalid_request",
  );
  for (const [name, member] of Object.entries(command)) requireMember(name, member);
  return canonicalCopy(value) as unknown as FinancialRequest;
}

/** Checks the server's receipt against the request it must answer. */
export function parseFinancialReceipt(
  receipt: unknown,
  { companyId, command }: FinancialRequest,
  userId: string,
): FinancialReceipt {
  requireFinancial(hasExactKeys(receipt, RECEIPT), "invalid_request");
  requireFinancial(
    receipt.protocol === 1 &&
      receipt.companyId === companyId &&
      receipt.requestId === command.requestId &&
      receipt.kind === command.kind &&
      receipt.userId === userId &&
      Number.isSafeInteger(receipt.revision) &&
      receipt.revision === command.expectedRevision + 1 &&
      isCanonicalTime(receipt.postedAt),
    "unavailable",
  );
  return frozenCopy(receipt) as FinancialReceipt;
}

function membersOf({ kind, target }: UnknownRecord): readonly string[] {
  requireFinancial(financialKinds.includes(kind as FinancialKind), "invalid_request");
  if (kind !== "record-opening") return MEMBERS[kind as keyof typeof MEMBERS];
  requireFinancial(target === "customer" || target === "driver", "invalid_request");
  return OPENING_MEMBERS[target];
}

/** Every member is judged by its name: the first rule that fits it. */
function requireMember(name: string, value: unknown): void {
  if (name === "rates") requireRates(value);
  else if (name.endsWith("Id")) financialId(value);
  else if (name.startsWith("expected")) {
    const least = name === "expectedRevision" ? 0 : 1;
    requireFinancial(Number.isSafeInteger(value) && (value as number) >= least, "invalid_request");
  } else if (name === "verified" || name === "reviewed") {
    requireFinancial(typeof value === "boolean", "invalid_request");
  } else {
    requireFinancial(
      typeof value === "string" && value.length >= 1 && value.length <= LONGEST_TEXT,
      "invalid_request",
    );
    if (name.endsWith("Pesos")) requireFinancial(WIRE_PESOS.test(value), "invalid_request");
  }
}

function requireRates(rates: unknown): void {
  requireFinancial(
    Array.isArray(rates) && rates.length >= 1 && rates.length <= MOST_RATES,
    "invalid_request",
  );
  for (const rate of rates as unknown[]) {
    requireFinancial(hasExactKeys(rate, ["sourceLineId", "ratePesos"]), "invalid_request");
    financialId(rate.sourceLineId);
    requireFinancial(
      typeof rate.ratePesos === "string" && WIRE_PESOS.test(rate.ratePesos),
      "invalid_request",
    );
  }
}

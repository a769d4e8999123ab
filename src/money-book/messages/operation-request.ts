/*
 * Describes and checks the messages about trip costs and the cash that drivers carry. The table of
 * kinds gives each command its senders and members, some of them depending on the command's own
 * values, and requireMoneyRequest walks through the members with the checkers in FORMAT. Texts,
 * dates and amounts meet the book's own rules already here, and an expense is then checked once
 * more as a whole. Whatever fails in a request is reported as "invalid_request". Receipts carry no
 * revision and are compared with the request and its sender only.
 */
import { isIdentifier } from "../../basics/identifiers";
import { deepFreeze, frozenCopy, hasExactKeys, type UnknownRecord } from "../../basics/records";
import { CASH_ACTIONS, MAX_FUEL_TARGETS } from "../book/limits";
import { canonicalCopy } from "../canonical-json";
import { expenseDate, expenseText, PAYMENT_METHODS, validateExpenseDraft } from "../checks";
import { COVERAGE_STATES } from "../costs/cost-attribution";
import { MAX_EXPENSE_PHOTOS, validateExpenseAttachments } from "../costs/photos";
import { FinancialError, requireFinancial } from "../financial-error";
import { financialId } from "../identifier";
import type {
  AllocateFuel,
  RecordDriverCash,
  RecordReimbursement,
  ReverseFuel,
  ReviewCollection,
  ReviewDecision,
  ReviewExpense,
  SetCoverage,
  SubmitCollection,
  SubmitExpense,
} from "../model/commands";
import type { CompanyRole } from "../model/snapshots";
import { COST_CATEGORIES, parsePesos } from "../money";
import { isOpeningSourceId } from "../receipts/opening-parts";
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

/** A driver reports a collection without having read the book: its revision is added on admission. */
export type CollectionReport = Omit<SubmitCollection, "expectedRevision">;

export type OperationCommand =
  | SubmitExpense
  | ReviewExpense
  | CollectionReport
  | ReviewCollection
  | RecordDriverCash
  | RecordReimbursement
  | AllocateFuel
  | ReverseFuel
  | SetCoverage;
export type OperationKind = OperationCommand["kind"];

/** A command about the costs of trips and the money that drivers carry. */
export type OperationRequest = MoneyRequest<OperationCommand>;

/** The server's word that an operation request stands in the book. */
export type OperationReceipt = MoneyReceipt<OperationKind>;

/**
 * Used for expenses alone. A collection can be reported only by a driver, and the other kinds are
 * closed to drivers.
 */
const EVERYONE: readonly CompanyRole[] = ["owner", "office", "driver"];
const PAYMENT = ["method", "reference", "note"] as const;

const KINDS: Readonly<{
  /**
   * Extract takes each command from the union above, so "submit-collection" is typed as
   * CollectionReport and cannot list expectedRevision.
   */
  [Kind in OperationKind]: KindFormat<Extract<OperationCommand, { kind: Kind }>>;
}> = {
  submit: {
    sentBy: EVERYONE,
    // Photos may be left out altogether. The key is expected only if the command has it, and its
    // value is then checked as a list.
    members: (command) => [
      "tripId",
      "category",
      "amountPesos",
      "incurredDate",
      "description",
      "paymentClaim",
      ...whenGiven("attachments", command),
    ],
  },
  review: {
    sentBy: OFFICE,
    members: (command) => [
      "expenseId",
      "expectedVersion",
      "decision",
      "note",
      ...whenGiven("viewedAttachmentIds", command),
    ],
  },
  "submit-collection": {
    sentBy: ["driver"],
    members: ["tripId", "customerId", "amountPesos", "receivedDate", ...PAYMENT],
  },
  "review-collection": {
    sentBy: OFFICE,
    members: ["collectionId", "expectedRevision", "expectedVersion", "decision", "note", "verified"],
  },
  "record-driver-cash": {
    sentBy: OFFICE,
    // The action has not been checked yet at this point. An unknown one gets the short list of
    // eight members and is refused later by CHOICES. Only "expense" adds the two members that name
    // the expense and its version.
    members: ({ action }) => [
      "driverId",
      "expectedRevision",
      "action",
      "amountPesos",
      "occurredDate",
      "reference",
      "note",
      "verified",
      ...(action === "expense" ? (["expenseId", "expectedExpenseVersion"] as const) : []),
    ],
  },
  "record-reimbursement": {
    sentBy: OFFICE,
    members: [
      "driverId",
      "expenseId",
      "expectedExpenseVersion",
      "expectedRevision",
      "totalReimbursedPesos",
      "paidDate",
      ...PAYMENT,
      "verified",
    ],
  },
  "allocate-fuel": { sentBy: OFFICE, members: ["expenseId", "expectedVersion", "note", "lines"] },
  "reverse-fuel": {
    sentBy: OWNER,
    members: ["expenseId", "expectedVersion", "allocationRequestId", "tripId", "reason"],
  },
  "set-coverage": {
    sentBy: OFFICE,
    members: ["tripId", "category", "state", "reason", "expectedRevision"],
  },
};

/**
 * Keeps the order in which the table is written, and is frozen because all importers share the one
 * array.
 */
export const operationKinds = Object.freeze(Object.keys(KINDS) as OperationKind[]);

/**
 * Unlike in the financial protocol, expectedRevision is not common to every kind; the kinds that
 * need it list it themselves. Names under lists are looked up before the rules for name endings.
 */
const FORMAT: CommandFormat = {
  kinds: KINDS,
  everyKind: ["kind", "requestId"],
  lists: {
    lines: requireFuelLines,
    attachments: validateExpenseAttachments,
    viewedAttachmentIds: requireViewedPhotos,
  },
  text: requireText,
};

/** Members that must have one of a few values, the same in all kinds of commands. */
const CHOICES: Readonly<Record<string, readonly unknown[]>> = {
  category: COST_CATEGORIES,
  decision: ["approved", "rejected"] satisfies ReviewDecision[],
  state: COVERAGE_STATES,
  method: PAYMENT_METHODS,
  action: CASH_ACTIONS,
};

/** Checks an operation request by its form and by the book's own rules for texts, and returns its canonical copy. */
export function parseOperationRequest(value: unknown): OperationRequest {
  // The whole check stands inside the try, the copying included, so that no other error gets out.
  try {
    requireMoneyRequest(value, FORMAT);
    const request = value as OperationRequest;
    // Covers what single members cannot show. An amount of "0" passes as pesos but not as an
    // expense, and paymentClaim is missing from CHOICES, so a claim such as "gift" is stopped
    // here.
    if (request.command.kind === "submit") validateExpenseDraft(request.command);
    // Ids such as "opening-source-1" are reserved, so no command may use one as its request id;
    // "opening-1" is still free.
    requireFinancial(!isOpeningSourceId(request.command.requestId), "invalid_request");
    return deepFreeze(canonicalCopy(request));
  } catch {
    // The book's rules throw sentences for users. A broken message gets a reason instead.
    throw new FinancialError("invalid_request");
  }
}

/** Checks the server's receipt against the request it must answer. */
export function parseOperationReceipt(
  receipt: unknown,
  request: OperationRequest,
  userId: string,
): OperationReceipt {
  // All faults share one reason, a wrong set of keys included. The keys are tested first, because
  // isReceiptOf reads the members without asking whether they exist. The caller's userId must
  // itself be a well-formed identifier, so a match between two malformed ones is not enough.
  requireFinancial(
    hasExactKeys(receipt, ["protocol", "companyId", "requestId", "kind", "userId", "postedAt"]) &&
      isIdentifier(userId) &&
      isReceiptOf(receipt, request, userId),
    "unavailable",
  );
  return frozenCopy(receipt) as OperationReceipt;
}

export function maySendOperation(role: CompanyRole, kind: OperationKind): boolean {
  return maySend(role, kind, FORMAT);
}

/**
 * Asks for the key and not for its value: a member set to undefined counts as given and must then
 * pass its own check.
 */
function whenGiven<Name extends string>(name: Name, command: UnknownRecord): Name[] {
  return Object.hasOwn(command, name) ? [name] : [];
}

/**
 * The name decides which rules apply, so a new member gets the checks for amounts or dates by
 * ending in "Pesos" or "Date". The general rule for texts comes first, and the later ones build on
 * it.
 */
function requireText(name: string, value: unknown): void {
  expenseText(value, name);
  // Called only for what it throws; the parsed amount is dropped. Zero passes here, and callers
  // that need more must test for it.
  if (name.endsWith("Pesos")) parsePesos(value);
  if (name.endsWith("Date")) expenseDate(value);
  if (Object.hasOwn(CHOICES, name)) requireFinancial(CHOICES[name]!.includes(value), "invalid_request");
}

function requireFuelLines(lines: unknown): void {
  requireFinancial(
    Array.isArray(lines) && lines.length >= 1 && lines.length <= MAX_FUEL_TARGETS,
    "invalid_request",
  );
  // A trip may appear once per request. The command "reverse-fuel" names an allocationRequestId
  // and a tripId, a pair that points to a single line only if trips do not repeat.
  const trips = new Set<unknown>();
  for (const line of lines as unknown[]) {
    requireFinancial(hasExactKeys(line, ["tripId", "amountPesos"]), "invalid_request");
    financialId(line.tripId);
    requireText("amountPesos", line.amountPesos);
    // "0.00" is a valid amount for requireText, so the comparison with zero is what refuses it,
    // while "0.01" passes.
    requireFinancial(!trips.has(line.tripId) && parsePesos(line.amountPesos) > 0, "invalid_request");
    trips.add(line.tripId);
  }
}

/**
 * An empty list is allowed. Duplicates show in the size of the set: ["a", "a"] has length 2 but
 * only 1 distinct id, and is refused.
 */
function requireViewedPhotos(ids: unknown): void {
  requireFinancial(
    Array.isArray(ids) && ids.length <= MAX_EXPENSE_PHOTOS && new Set(ids).size === ids.length,
    "invalid_request",
  );
  for (const id of ids as unknown[]) financialId(id);
}

/*
 * Declares the shape of every command a book takes, as types alone with no code at run time. The
 * `kind` text tells the commands apart: an admitted one is wrapped in a MoneyEvent, and isEventOf
 * uses the kind to narrow it back to its interface here. Commands on existing records also say
 * which state their writer saw, by the book's revision, a record's version or both. Amounts become
 * centavos only in the records worked out from the events.
 */
import type { ExpenseAttachment } from "../costs/photos";
import type { CostCategory } from "../money";

/** The commands that change a book, as members send them. Amounts are texts in pesos, exactly as entered. */
export interface CommandTypes {
  /**
   * Each key has to equal the `kind` of its interface. isEventOf compares the kind with the key
   * and then trusts this map for the type, so a mismatched pair would narrow events to the wrong
   * command.
   */
  submit: SubmitExpense;
  review: ReviewExpense;
  "allocate-fuel": AllocateFuel;
  "reverse-fuel": ReverseFuel;
  "set-coverage": SetCoverage;
  "record-charges": RecordCharges;
  "correct-charges": CorrectCharges;
  "record-customer-receipt": RecordCustomerReceipt;
  "allocate-receipt": AllocateReceipt;
  "record-driver-cash": RecordDriverCash;
  "submit-collection": SubmitCollection;
  "review-collection": ReviewCollection;
  "record-reimbursement": RecordReimbursement;
  "record-refund": RecordRefund;
  "record-opening": RecordOpening;
  "record-writeoff": RecordWriteOff;
  "reverse-writeoff": ReverseWriteOff;
}

export type CommandKind = keyof CommandTypes;
export type MoneyCommand = CommandTypes[CommandKind];

export type PaymentClaim = "company_funds" | "personal_funds" | "unpaid";
/**
 * A Fund can also have the method "historical" or "noncash", which no command can send.
 */
export type PaymentMethod = "cash" | "bank_transfer";
/**
 * Has no "pending": that is the status of a record before its decision, and records add it
 * themselves.
 */
export type ReviewDecision = "approved" | "rejected";
export type HaulingMode = "included" | "separate" | "none";
export type CoverageState = "unknown" | "complete" | "not_applicable";
/**
 * Cash entries know two more actions, "collection" and "opening", which can't be sent as a driver
 * cash command.
 */
export type CashAction = "advance" | "handover" | "expense" | "count";

interface Command<Kind extends string> {
  kind: Kind;
  /** Also the id of the record that the command creates. */
  requestId: string;
}

/** A command that holds only while the book is as its writer read it. */
interface RevisionedCommand<Kind extends string> extends Command<Kind> {
  /**
   * Covers the whole book, unlike the expected versions below, which each concern a single record.
   */
  expectedRevision: number;
}

/**
 * Carries no expected revision or version, since a new claim builds on no earlier record.
 */
export interface SubmitExpense extends Command<"submit"> {
  tripId: string;
  category: CostCategory;
  amountPesos: string;
  incurredDate: string;
  description: string;
  paymentClaim: PaymentClaim;
  attachments?: readonly ExpenseAttachment[];
}

export interface ReviewExpense extends Command<"review"> {
  expenseId: string;
  /**
   * An expense's version follows from its reviews, splits and reversals, so any of these makes an
   * older number stale.
   */
  expectedVersion: number;
  decision: ReviewDecision;
  note: string;
  viewedAttachmentIds?: readonly string[];
}

export interface AllocateFuel extends Command<"allocate-fuel"> {
  expenseId: string;
  expectedVersion: number;
  note: string;
  lines: readonly { tripId: string; amountPesos: string }[];
}

/**
 * One allocation can hold lines for several trips, so the request id and the trip together point
 * to the line to take back.
 */
export interface ReverseFuel extends Command<"reverse-fuel"> {
  expenseId: string;
  expectedVersion: number;
  allocationRequestId: string;
  tripId: string;
  reason: string;
}

export interface SetCoverage extends RevisionedCommand<"set-coverage"> {
  tripId: string;
  category: CostCategory;
  state: CoverageState;
  reason: string;
}

/** What a whole rate sheet says: a rate for each material line, and how hauling is charged. */
export interface RateSheet {
  /**
   * Quantities aren't sent. They stand in the delivery's source lines, which `sourceLineId` refers
   * to.
   */
  rates: readonly { sourceLineId: string; ratePesos: string }[];
  haulingMode: HaulingMode;
  haulingPesos: string;
  reviewed: boolean;
}

export interface RecordCharges extends RevisionedCommand<"record-charges">, RateSheet {
  tripId: string;
  expectedTripVersion: number;
  note: string;
}

/**
 * Brings a full rate sheet and not a difference. The correction record keeps the previous total
 * and the delta.
 */
export interface CorrectCharges extends RevisionedCommand<"correct-charges">, RateSheet {
  chargeId: string;
  tripId: string;
  expectedVersion: number;
  reason: string;
}

export interface RecordCustomerReceipt extends RevisionedCommand<"record-customer-receipt"> {
  customerId: string;
  amountPesos: string;
  receivedDate: string;
  method: PaymentMethod;
  reference: string;
  note: string;
  verified: boolean;
}

/**
 * With 300 pesos of a receipt already on a charge, applying 200 more is sent as a total of 500.
 */
export interface AllocateReceipt extends RevisionedCommand<"allocate-receipt"> {
  receiptId: string;
  chargeId: string;
  customerId: string;
  expectedChargeVersion: number;
  /** The new total from this receipt to this charge, not the addition: a repeat cannot apply twice. */
  totalAppliedPesos: string;
  note: string;
  reviewed: boolean;
}

export interface RecordDriverCash extends RevisionedCommand<"record-driver-cash"> {
  driverId: string;
  action: CashAction;
  amountPesos: string;
  occurredDate: string;
  reference: string;
  note: string;
  verified: boolean;
  /** This and the next are for the action "expense" alone. */
  expenseId?: string;
  expectedExpenseVersion?: number;
}

/**
 * Has no `verified` member, unlike the office's review below: a collection starts out pending and
 * waits for that decision.
 */
export interface SubmitCollection extends RevisionedCommand<"submit-collection"> {
  tripId: string;
  customerId: string;
  amountPesos: string;
  receivedDate: string;
  method: PaymentMethod;
  reference: string;
  note: string;
}

export interface ReviewCollection extends RevisionedCommand<"review-collection"> {
  collectionId: string;
  expectedVersion: number;
  decision: ReviewDecision;
  note: string;
  verified: boolean;
}

/**
 * For an expense of 1000 pesos with 400 repaid, paying the other 600 is sent as a total of 1000.
 */
export interface RecordReimbursement extends RevisionedCommand<"record-reimbursement"> {
  driverId: string;
  expenseId: string;
  expectedExpenseVersion: number;
  /** The new total for this expense, this payment included. */
  totalReimbursedPesos: string;
  paidDate: string;
  method: PaymentMethod;
  reference: string;
  note: string;
  verified: boolean;
}

export interface RecordRefund extends RevisionedCommand<"record-refund"> {
  customerId: string;
  receiptId: string;
  /** The new total refunded from this receipt, this refund included. */
  totalRefundedPesos: string;
  paidDate: string;
  method: PaymentMethod;
  reference: string;
  reason: string;
  verified: boolean;
}

interface Opening extends RevisionedCommand<"record-opening"> {
  cutoverDate: string;
  reference: string;
  note: string;
  verified: boolean;
}

export interface CustomerOpening extends Opening {
  target: "customer";
  customerId: string;
  /**
   * The three amounts become separate parts of the opening: the debt is paid like a charge, while
   * deposit and credit are used like receipts.
   */
  debtPesos: string;
  depositPesos: string;
  creditPesos: string;
}

export interface DriverOpening extends Opening {
  target: "driver";
  driverId: string;
  custodyPesos: string;
}

/**
 * Both forms share one kind, so after isEventOf a reader still has to check `target` before using
 * the customer or driver members.
 */
export type RecordOpening = CustomerOpening | DriverOpening;

export interface RecordWriteOff extends RevisionedCommand<"record-writeoff"> {
  customerId: string;
  chargeId: string;
  expectedChargeVersion: number;
  /** The charge's new written-off total. */
  totalWrittenOffPesos: string;
  reference: string;
  reason: string;
  verified: boolean;
}

/**
 * Names the write-off and carries no amount, so reversing just a part can't be expressed.
 */
export interface ReverseWriteOff extends RevisionedCommand<"reverse-writeoff"> {
  customerId: string;
  chargeId: string;
  expectedChargeVersion: number;
  writeOffId: string;
  reference: string;
  reason: string;
  verified: boolean;
}

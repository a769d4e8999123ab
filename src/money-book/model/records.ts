import type { ExpenseAttachment } from "../costs/photos";
import type { Centavos, CostCategory } from "../money";
import type {
  CashAction,
  CorrectCharges,
  CoverageState,
  PaymentClaim,
  PaymentMethod,
  RecordCharges,
  RecordCustomerReceipt,
  RecordOpening,
  ReviewDecision,
  SubmitCollection,
} from "./commands";
import type { MoneyEvent } from "./events";
import type { MaterialUnit } from "./materials";
import type { ChargeSource, CustomerFacts } from "./snapshots";

/**
 * The type of each kind of record in a book. The first six are stored with the book. The rest is worked out
 * from its events.
 */
export interface EntityValues {
  expense: ExpenseRecord;
  collection: CollectionRecord;
  charge: ChargeRecord;
  correction: ChargeCorrection;
  receipt: CustomerReceipt;
  coverage: CoverageDecision;
  "coverage-latest": CoverageDecision;
  /**
   * The places in the journal where an expense was reviewed, split or taken back. They tell its version at
   * any time.
   */
  "expense-touches": readonly number[];
  opening: MoneyEvent<RecordOpening>;
  "opening-source": OpeningSource;
  fund: Fund;
  "fund-use": FundUse;
  "charge-state": ChargeState;
  "charge-use": ChargeUse;
  application: ReceiptApplication;
  "application-active": Centavos;
  /** How much of one fund is applied to one charge now. */
  pair: Centavos;
  release: ApplicationRelease;
  refund: Refund;
  "refund-total": Centavos;
  writeoff: WriteOff;
  "writeoff-active": Centavos;
  "writeoff-reversal": WriteOffReversal;
  "writeoff-total": Centavos;
  "cash-entry": CashEntry;
  "driver-cash": DriverCashState;
  reimbursement: ReimbursementPayment;
  /** The total reimbursed for one expense. */
  reimbursed: Centavos;
  "reimbursement-total": Centavos;
}

export type EntityKind = keyof EntityValues;

/** What happened to a claim when the office reviewed it. */
export interface ExpenseDecision {
  by: string;
  at: string;
  note: string;
  status: ReviewDecision;
  viewedAttachmentIds?: readonly string[];
}

export interface ExpenseRecord {
  id: string;
  companyId: string;
  tripId: string;
  authorId: string;
  category: CostCategory;
  amountCentavos: Centavos;
  incurredDate: string;
  description: string;
  paymentClaim: PaymentClaim;
  attachments?: readonly ExpenseAttachment[];
  submittedAt: string;
  status: "pending" | ReviewDecision;
  version: number;
  decision: ExpenseDecision | null;
  fuelAllocations?: readonly FuelAllocationLine[];
  fuelReversals?: readonly FuelReversal[];
}

export interface FuelAllocationLine {
  tripId: string;
  amountCentavos: Centavos;
  requestId: string;
  by: string;
  at: string;
  note: string;
}

export interface FuelReversal {
  allocationRequestId: string;
  tripId: string;
  requestId: string;
  by: string;
  at: string;
  reason: string;
}

export interface CoverageDecision {
  tripId: string;
  category: CostCategory;
  state: CoverageState;
  reason: string;
  requestId: string;
  by: string;
  at: string;
  /** The costs it was decided on: a decision goes stale when they change. */
  basis: string;
}

export interface ChargeLine {
  sourceLineId: string;
  label: string;
  unit: MaterialUnit;
  quantityMilli: number;
  rateCentavos: Centavos;
  amountCentavos: Centavos;
}

export interface ChargeCalculation {
  lines: readonly ChargeLine[];
  haulingCentavos: Centavos;
  totalCentavos: Centavos;
}

export interface ChargeRecord extends ChargeCalculation {
  id: string;
  companyId: string;
  tripId: string;
  /** The delivery as it was charged: every later reader computes from this copy. */
  source: ChargeSource;
  command: RecordCharges;
  by: string;
  at: string;
}

export interface ChargeCorrection extends ChargeCalculation {
  id: string;
  companyId: string;
  chargeId: string;
  tripId: string;
  version: number;
  previousTotalCentavos: Centavos;
  deltaCentavos: Centavos;
  command: CorrectCharges;
  by: string;
  at: string;
}

export interface CustomerReceipt {
  id: string;
  companyId: string;
  customer: CustomerFacts;
  sourceCollectionId?: string;
  amountCentavos: Centavos;
  origin: "cash";
  command: RecordCustomerReceipt;
  by: string;
  at: string;
}

export interface CollectionRecord {
  id: string;
  companyId: string;
  driverId: string;
  tripId: string;
  customer: CustomerFacts;
  command: SubmitCollection;
  amountCentavos: Centavos;
  submittedAt: string;
  status: "pending" | ReviewDecision;
  version: number;
  decision: { id: string; by: string; at: string; note: string; status: ReviewDecision } | null;
}

export type OpeningPart = "debt" | "deposit" | "credit";

/**
 * One part of a customer's opening balance. A debt is paid like a charge, a deposit or credit is used like a
 * receipt.
 */
export interface OpeningSource {
  event: MoneyEvent<RecordOpening>;
  part: OpeningPart;
  amount: Centavos;
  customerId: string;
  id: string;
}

/** Money of a customer that can pay charges: a receipt, or an opening deposit or credit. */
export interface Fund {
  customerId: string;
  amount: Centavos;
  method: PaymentMethod | "historical" | "noncash";
  opening?: "deposit" | "credit";
  reference?: string;
  receivedDate?: string;
}

export interface FundUse {
  applied: Centavos;
  refunded: Centavos;
}

/** What a customer owes for one trip, or owed before the book began. */
export interface ChargeState {
  customerId: string;
  /** Empty for an opening debt. */
  tripId: string;
  total: Centavos;
  version: number;
  sourceSignature: string;
  opening?: true;
}

export interface ChargeUse {
  applied: Centavos;
  writtenOff: Centavos;
}

export interface ReceiptApplication {
  requestId: string;
  receiptId: string;
  chargeId: string;
  customerId: string;
  amountCentavos: Centavos;
  targetCentavos: Centavos;
  origin: "cash" | "noncash";
  method: Fund["method"];
  by: string;
  at: string;
  note: string;
}

/** Applied money that a charge correction gave back to its fund. */
export interface ApplicationRelease {
  correctionId: string;
  allocationId: string;
  receiptId: string;
  chargeId: string;
  amountCentavos: Centavos;
  origin: "cash" | "noncash";
  method: Fund["method"];
  by: string;
  at: string;
  reason: string;
}

export interface Refund {
  id: string;
  customerId: string;
  receiptId: string;
  amountCentavos: Centavos;
  totalCentavos: Centavos;
  remainingCentavos: Centavos;
  paidDate: string;
  method: PaymentMethod;
  origin: "cash";
  reference: string;
  reason: string;
  by: string;
  at: string;
}

export interface WriteOff {
  id: string;
  customerId: string;
  chargeId: string;
  reference: string;
  reason: string;
  by: string;
  at: string;
  amountCentavos: Centavos;
  targetCentavos: Centavos;
}

export interface WriteOffReversal {
  id: string;
  customerId: string;
  chargeId: string;
  reference: string;
  reason: string;
  by: string;
  at: string;
  writeOffId: string;
  amountCentavos: Centavos;
}

export interface CashEntry {
  id: string;
  driverId: string;
  action: CashAction | "collection" | "opening";
  amountCentavos: Centavos;
  deltaCentavos: Centavos;
  expectedBefore: Centavos;
  balanceAfter: Centavos;
  /** A count's difference from the tracked balance. */
  discrepancyCentavos: Centavos | null;
  reference: string;
  note: string;
  occurredDate: string;
  by: string;
  at: string;
  collectionId?: string;
  expenseId?: string;
}

export interface DriverCashState {
  balance: Centavos;
  totals: Readonly<Partial<Record<"advance" | "handover" | "expense" | "collection", Centavos>>>;
}

export interface ReimbursementPayment {
  id: string;
  driverId: string;
  expenseId: string;
  tripId: string;
  amountCentavos: Centavos;
  totalCentavos: Centavos;
  remainingCentavos: Centavos;
  paidDate: string;
  method: PaymentMethod;
  reference: string;
  note: string;
  by: string;
  at: string;
}

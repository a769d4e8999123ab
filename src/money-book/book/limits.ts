/** How much one book takes of each kind of command. A book only grows, so each kind has its end. */
export interface BookLimits {
  expenses: number;
  /** "submit" and "review" events together. */
  remainder: number;
  allocations: number;
  coverage: number;
  charges: number;
  corrections: number;
  receipts: number;
  applications: number;
  /** "record-driver-cash" events of one cash action. */
  cashPerAction: number;
  collectionClaims: number;
  reimbursements: number;
  refunds: number;
  openings: number;
  writeOffs: number;
  reversals: number;
  cashEvents: number;
  collectionEvents: number;
}

export const MAX_FUEL_TARGETS = 20;
export const MAX_ALLOCATION_EVENTS = 200;
/** The most allocation lines in the history of one expense. */
export const MAX_REVERSAL_EVENTS = MAX_ALLOCATION_EVENTS * MAX_FUEL_TARGETS;
export const MAX_COVERAGE_EVENTS = 200;
export const MAX_CHARGE_EVENTS = 100;
export const MAX_CHARGE_CORRECTIONS = 200;
export const MAX_CUSTOMER_RECEIPTS = 200;
export const MAX_RECEIPT_APPLICATIONS = 400;
export const MAX_CASH_PER_ACTION = 200;
export const CASH_ACTIONS = ["advance", "handover", "expense", "count"] as const;
export const MAX_COLLECTION_CLAIMS = 100;
export const MAX_REIMBURSEMENT_EVENTS = 400;
export const MAX_REFUND_EVENTS = 400;
export const MAX_OPENINGS = 200;
export const MAX_WRITE_OFF_EVENTS = 400;

/** Books on the phone and on the in-process field server. */
export const SAMPLE_BOOK_LIMITS = bookLimits(1, { expenses: 100, remainder: 200 });

/** Books on the hosted field server. */
export const PILOT_BOOK_LIMITS = bookLimits(5, { expenses: 1000, remainder: 2000 });

/** The most events that a book with these limits can hold. */
export function mostEvents(limits: BookLimits): number {
  return (
    limits.remainder +
    limits.allocations +
    limits.reversals +
    limits.coverage +
    limits.charges +
    limits.corrections +
    limits.receipts +
    limits.applications +
    limits.cashEvents +
    limits.collectionEvents +
    limits.reimbursements +
    limits.refunds +
    limits.openings +
    limits.writeOffs
  );
}

function bookLimits(factor: number, own: { expenses: number; remainder: number }): Readonly<BookLimits> {
  const allocations = MAX_ALLOCATION_EVENTS * factor;
  const cashPerAction = MAX_CASH_PER_ACTION * factor;
  const collectionClaims = MAX_COLLECTION_CLAIMS * factor;
  return Object.freeze({
    ...own,
    allocations,
    coverage: MAX_COVERAGE_EVENTS * factor,
    charges: MAX_CHARGE_EVENTS * factor,
    corrections: MAX_CHARGE_CORRECTIONS * factor,
    receipts: MAX_CUSTOMER_RECEIPTS * factor,
    applications: MAX_RECEIPT_APPLICATIONS * factor,
    cashPerAction,
    collectionClaims,
    reimbursements: MAX_REIMBURSEMENT_EVENTS * factor,
    refunds: MAX_REFUND_EVENTS * factor,
    openings: MAX_OPENINGS * factor,
    writeOffs: MAX_WRITE_OFF_EVENTS * factor,
    reversals: allocations * MAX_FUEL_TARGETS,
    cashEvents: CASH_ACTIONS.length * cashPerAction,
    collectionEvents: collectionClaims * 2,
  });
}

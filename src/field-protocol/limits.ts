import { deepFreeze } from "../basics/records";
import { PILOT_BOOK_LIMITS, SAMPLE_BOOK_LIMITS, type BookLimits } from "../money-book/book/limits";

/**
 * How many trips a phone accepts. It refuses a longer list whole, and its driver then has no trips at all: so
 * before the server may send more, the phones in use must accept more.
 */
export const MOST_DOWNLOADS = 50;

/** How much one field server holds for a company. */
export interface FieldLimits {
  trips: number;
  claims: number;
  /** Drivers' money claims taken into the money book. */
  admissions: number;
  downloads: number;
  /** When the log has so many entries, dispatch refuses. Reports and their reviews go on. */
  audit: number;
  downloadsPerDriver: number;
  book: BookLimits;
  /** What one customer's billing context loads. */
  settlement: { receipts: number; charges: number; writeOffs: number };
}

/** The in-process server of preview builds. */
export const SAMPLE_FIELD_LIMITS: Readonly<FieldLimits> = deepFreeze({
  trips: 50,
  claims: 1000,
  admissions: 1000,
  downloads: 2000,
  audit: 4000,
  downloadsPerDriver: MOST_DOWNLOADS,
  book: SAMPLE_BOOK_LIMITS,
  settlement: { receipts: 50, charges: 50, writeOffs: 100 },
});

/** The hosted server. */
export const PILOT_FIELD_LIMITS: Readonly<FieldLimits> = deepFreeze({
  trips: 500,
  claims: 1400,
  admissions: 1400,
  downloads: 4000,
  audit: 10_000,
  downloadsPerDriver: MOST_DOWNLOADS,
  book: PILOT_BOOK_LIMITS,
  settlement: allOfOneCustomer(PILOT_BOOK_LIMITS),
});

/**
 * One customer may have all receipts and charges of a book. If they couldn't be loaded, nobody could bill that
 * customer or take their money.
 */
function allOfOneCustomer(book: BookLimits): FieldLimits["settlement"] {
  // An opening balance adds a charge for its debt, and receipts for its deposit and its credit. A driver's
  // collection becomes a receipt, too.
  return {
    receipts: book.receipts + book.collectionClaims + 2,
    charges: book.charges + 1,
    writeOffs: book.writeOffs,
  };
}

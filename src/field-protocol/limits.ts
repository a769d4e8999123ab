import { deepFreeze } from "../basics/records";
import { PILOT_BOOK_LIMITS, SAMPLE_BOOK_LIMITS, type BookLimits } from "../money-book/book/limits";

/** Phones refuse a longer list whole, so that their driver has no trips at all: those in use must take more first. */
export const MOST_DOWNLOADS = 50;

/** How much one field server holds for a company. */
export interface FieldLimits {
  trips: number;
  claims: number;
  /** Drivers' money claims taken into the money book. */
  admissions: number;
  downloads: number;
  /** Entries after which dispatch refuses; reports and their reviews go on. */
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

/** All that a book takes can be one customer's. Whoever could not load it could not bill them, nor take their money. */
function allOfOneCustomer(book: BookLimits): FieldLimits["settlement"] {
  // An opening balance has a debt, a deposit and a credit. What a driver collects is a receipt, too.
  return {
    receipts: book.receipts + book.collectionClaims + 2,
    charges: book.charges + 1,
    writeOffs: book.writeOffs,
  };
}

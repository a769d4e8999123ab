/*
 * Describes the three groups of records that the office can look through: how each is named, how
 * its rows are taken from a book, and where a record of it is acted on. The table is keyed by the
 * view's name, and the list of names is derived from it, so a new group needs one entry here. The
 * row's id is what later selects the record and travels to the other screen.
 */
import type { MoneyBook } from "../../money-book/book/money-book";
import type { MoneySourceView } from "../../money-book/messages/money-source";
import { driverCashLedger } from "../../money-book/views/driver-cash";
import { cashSourceLabels } from "../../ui/kit/money-words";

/**
 * Leaves out the one source view that has no group of its own here. The Record type below then
 * demands an entry for each remaining view.
 */
export type MoneyView = Exclude<MoneySourceView, "driver-cash">;

interface MoneyRecords {
  label: string;
  /** In the order of the book. Fails with the book's refusal. */
  recordsOf(book: MoneyBook): readonly { id: string; label: string }[];
  /** The screen on which such a record is acted on. */
  path: "/collection-review-preview" | "/cash-review-preview" | "/reimbursements-preview";
  action: string;
}

/** The records of the sample drivers' money, as the office looks through them. */
export const moneyViews: Readonly<Record<MoneyView, MoneyRecords>> = {
  collection: {
    label: "Collection reports",
    // A book without collections counts as having none and gives an empty list.
    recordsOf: ({ collections = [] }) =>
      collections.map(({ id, tripId, command, status }) => ({
        id,
        label: `${tripId} · ${command.reference} · ${status}`,
      })),
    path: "/collection-review-preview",
    action: "Open this collection review",
  },
  cash: {
    label: "Driver cash entries",
    recordsOf: (book) =>
      driverCashLedger(book).entries.map(({ id, action, reference }) => ({
        id,
        label: `${cashSourceLabels[action]} · ${reference}`,
      })),
    path: "/cash-review-preview",
    action: "Open cash workspace for this driver",
  },
  reimbursement: {
    label: "Personal expenses",
    // Both conditions must hold: an expense still awaiting approval, or one not claimed as paid
    // from personal funds, is left out.
    recordsOf: ({ records }) =>
      records
        .filter(({ status, paymentClaim }) => status === "approved" && paymentClaim === "personal_funds")
        .map(({ id, tripId, description }) => ({ id, label: `${tripId} · ${description}` })),
    path: "/reimbursements-preview",
    action: "Open this reimbursement",
  },
};

/**
 * Object.keys returns plain strings, hence the cast. The order of the entries above is the order
 * of the buttons on the screen.
 */
export const moneyViewNames = Object.keys(moneyViews) as MoneyView[];

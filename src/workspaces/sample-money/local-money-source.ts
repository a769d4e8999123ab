import type { MoneyBook } from "../../money-book/book/money-book";
import type { MoneySourceDetail, MoneySourceView } from "../../money-book/messages/money-source";
import { projectMoneySource } from "../../money-book/projections/money-source";
import { driverCashLedger } from "../../money-book/views/driver-cash";
import {
  cashDrivers,
  collectionTrips,
  expenseCompany,
  expenseTrip,
  receiptCustomers,
  sampleExpenseOffice,
} from "./fixtures";

/** One record of the sample drivers' money, as the office reads it. Fails where the sample knows no such record. */
export function localMoneySource(
  book: MoneyBook,
  view: Exclude<MoneySourceView, "driver-cash">,
  sourceId: string,
): MoneySourceDetail {
  const isAsked = ({ id }: { id: string }) => id === sourceId;
  const claim = view === "collection" ? book.collections?.find(isAsked) : undefined;
  const entry = view === "cash" ? driverCashLedger(book).entries.find(isAsked) : undefined;
  const expense = view === "reimbursement" ? book.records.find(isAsked) : undefined;
  const driverId = claim?.driverId ?? entry?.driverId ?? expense?.authorId;
  const driver = cashDrivers.find(({ id }) => id === driverId);
  if (!driver) throw new Error("Source unavailable");
  const subjects = {
    driver,
    collectionTrip: collectionTrips.find(({ id }) => id === claim?.tripId) ?? null,
    customer: receiptCustomers.find(({ id }) => id === claim?.customer.id) ?? null,
    expenseTrip: expense ? expenseTrip(expense.tripId) : null,
  };
  const request = { protocol: 1, companyId: expenseCompany, view, sourceId };
  return projectMoneySource(book, sampleExpenseOffice, subjects, request);
}

/*
 * Builds a book by posting eleven commands, one after the other, to an empty one. Each command
 * becomes an event through the given sources and is applied to the book so far, as real money
 * operations would be. Later commands name the versions and revisions that earlier ones produced,
 * so their order is part of the data. Names and amounts come from the caller, which lets several
 * workspaces share the same history.
 */
import { operationEvent, type AdmissionSources } from "../../money-book/admission";
import { applyExpenseCommand, emptyExpenseBook } from "../../money-book/book/book";
import type { MoneyBook } from "../../money-book/book/money-book";
import { canonicalCopy } from "../../money-book/canonical-json";
import type { OperationCommand } from "../../money-book/messages/operation-request";
import type { SubmitExpense } from "../../money-book/model/commands";
import type { ActorFacts, CustomerFacts, DriverFacts } from "../../money-book/model/snapshots";

/** The amounts in which the books of a workspace's two companies differ. */
export interface OpeningAmounts {
  /**
   * Amounts are decimal text in pesos, such as "75.25". The book's records count in centavos.
   */
  tollPesos: string;
  fuelPesos: string;
  advancePesos: string;
}

/** The names and amounts of a workspace's examples. */
export interface OpeningExamples extends OpeningAmounts {
  /** The beginning of every id. */
  name: string;
  /** The id of the fuel split. */
  splitId: string;
  postedAt: string;
  /** The description of each example. */
  words: Readonly<
    Record<"claim" | "fuel" | "personal" | "companyToll" | "collection" | "advance" | "payment", string>
  >;
}

export interface OpeningSubjects {
  owner: ActorFacts;
  driver: DriverFacts;
  customer: CustomerFacts;
  sources: AdmissionSources;
}

/** A toll that waits for its review, and beside it one example of each kind of money on a trip. */
export async function openingBook(
  { tollPesos, fuelPesos, advancePesos, name, splitId, postedAt, words }: OpeningExamples,
  { owner, driver, customer, sources }: OpeningSubjects,
): Promise<MoneyBook> {
  // The company, the active state and the assurance level stay those of the owner. Only the person
  // and the role change.
  const byDriver: ActorFacts = { ...owner, userId: driver.id, role: "driver" };
  // "2026-11-03T00:00:00.000Z" gives "2026-11-03", the day of every expense, collection and
  // payment below.
  const day = postedAt.slice(0, 10);
  const capitals = name.toUpperCase();
  let book = emptyExpenseBook(owner.companyId);

  // Every call must be awaited before the next. The event is made from the book as it stands, and
  // two overlapping calls would both build on the same revision.
  async function post(actor: ActorFacts, command: OperationCommand) {
    const event = await operationEvent(sources, book, actor, command, postedAt, book.revision);
    book = applyExpenseCommand(book, canonicalCopy(event));
  }
  const submit = (
    requestId: string,
    bought: Pick<SubmitExpense, "category" | "amountPesos" | "description" | "paymentClaim">,
  ) => post(byDriver, { kind: "submit", requestId, tripId: `${capitals}-001`, incurredDate: day, ...bought });
  // A new expense has version 1, and its approval makes that 2, which the fuel split and the
  // reimbursement expect. This works only once, directly after the submission.
  const approve = (expenseId: string) =>
    post(owner, {
      kind: "review",
      requestId: `${expenseId}-review`,
      expenseId,
      expectedVersion: 1,
      decision: "approved",
      note: "Synthetic fixture approval",
    });

  // No approval follows, so this claim stays pending and gives the office something to review.
  await submit(`${name}-claim`, {
    category: "toll",
    amountPesos: tollPesos,
    description: words.claim,
    paymentClaim: "unpaid",
  });
  await submit(`${name}-fuel`, {
    category: "fuel",
    amountPesos: fuelPesos,
    description: words.fuel,
    paymentClaim: "company_funds",
  });
  await approve(`${name}-fuel`);
  await submit(`${name}-personal`, {
    category: "toll",
    amountPesos: "300",
    description: words.personal,
    paymentClaim: "personal_funds",
  });
  await approve(`${name}-personal`);
  await submit(`${name}-company-toll`, {
    category: "toll",
    amountPesos: "75.25",
    description: words.companyToll,
    paymentClaim: "company_funds",
  });
  await approve(`${name}-company-toll`);
  // Of the fuel bought on the first trip, 300 pesos are assigned to the second. With a purchase of
  // 1000, the other 700 are not named in any line. The expense must be approved already, for
  // version 2 is expected.
  await post(owner, {
    kind: "allocate-fuel",
    requestId: splitId,
    expenseId: `${name}-fuel`,
    expectedVersion: 2,
    note: "Synthetic fixture allocation",
    lines: [{ tripId: `${capitals}-002`, amountPesos: "300" }],
  });
  // Left without a review, so the collection stays pending. The customer must be the one that the
  // sources give for this trip.
  await post(byDriver, {
    kind: "submit-collection",
    requestId: `${name}-collection`,
    tripId: `${capitals}-001`,
    customerId: customer.id,
    amountPesos: "250",
    receivedDate: day,
    method: "cash",
    reference: `${capitals}-COL-1`,
    note: words.collection,
  });
  // The revision is read when the command is built, after all earlier posts are done: 9 here, and
  // 10 for the reimbursement. Reading it once at the top would give an outdated number.
  await post(owner, {
    kind: "record-driver-cash",
    requestId: `${name}-advance`,
    expectedRevision: book.revision,
    driverId: driver.id,
    action: "advance",
    amountPesos: advancePesos,
    occurredDate: day,
    reference: `${capitals}-ADV-1`,
    note: words.advance,
    verified: true,
  });
  // Pays back 100 of the 300 pesos that the driver spent, so the example shows a reimbursement
  // that is only begun. It needs the personal toll in its approved version.
  await post(owner, {
    kind: "record-reimbursement",
    requestId: `${name}-payment`,
    expectedRevision: book.revision,
    driverId: driver.id,
    expenseId: `${name}-personal`,
    expectedExpenseVersion: 2,
    totalReimbursedPesos: "100",
    paidDate: day,
    method: "cash",
    reference: `${capitals}-PAY-1`,
    note: words.payment,
    verified: true,
  });
  return book;
}

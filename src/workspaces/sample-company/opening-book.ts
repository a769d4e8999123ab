import { operationEvent, type AdmissionSources } from "../../money-book/admission";
import { applyExpenseCommand, emptyExpenseBook } from "../../money-book/book/book";
import type { MoneyBook } from "../../money-book/book/money-book";
import { canonicalCopy } from "../../money-book/canonical-json";
import type { OperationCommand } from "../../money-book/messages/operation-request";
import type { SubmitExpense } from "../../money-book/model/commands";
import type { ActorFacts, CustomerFacts, DriverFacts } from "../../money-book/model/snapshots";

/** What the books of the two companies differ in. */
export interface OpeningAmounts {
  tollPesos: string;
  fuelPesos: string;
  advancePesos: string;
}

export interface OpeningSubjects {
  owner: ActorFacts;
  driver: DriverFacts;
  customer: CustomerFacts;
  sources: AdmissionSources;
}

const DAY = "2026-11-03";
const POSTED_AT = `${DAY}T00:00:00.000Z`;

/** A toll that waits for its review, and beside it one example of each kind of money on a trip. */
export async function openingBook(
  { tollPesos, fuelPesos, advancePesos }: OpeningAmounts,
  { owner, driver, customer, sources }: OpeningSubjects,
): Promise<MoneyBook> {
  const byDriver: ActorFacts = { ...owner, userId: driver.id, role: "driver" };
  let book = emptyExpenseBook(owner.companyId);

  async function post(actor: ActorFacts, command: OperationCommand) {
    const event = await operationEvent(sources, book, actor, command, POSTED_AT, book.revision);
    book = applyExpenseCommand(book, canonicalCopy(event));
  }
  const submit = (
    requestId: string,
    bought: Pick<SubmitExpense, "category" | "amountPesos" | "description" | "paymentClaim">,
  ) => post(byDriver, { kind: "submit", requestId, tripId: "WORK-001", incurredDate: DAY, ...bought });
  const approve = (expenseId: string) =>
    post(owner, {
      kind: "review",
      requestId: `${expenseId}-review`,
      expenseId,
      expectedVersion: 1,
      decision: "approved",
      note: "Synthetic fixture approval",
    });

  await submit("work-claim", {
    category: "toll",
    amountPesos: tollPesos,
    description: "Toll claim awaiting review",
    paymentClaim: "unpaid",
  });
  await submit("work-fuel", {
    category: "fuel",
    amountPesos: fuelPesos,
    description: "Fuel purchase",
    paymentClaim: "company_funds",
  });
  await approve("work-fuel");
  await submit("work-personal", {
    category: "toll",
    amountPesos: "300",
    description: "Personal toll awaiting reimbursement",
    paymentClaim: "personal_funds",
  });
  await approve("work-personal");
  await submit("work-company-toll", {
    category: "toll",
    amountPesos: "75.25",
    description: "Company-cash toll",
    paymentClaim: "company_funds",
  });
  await approve("work-company-toll");
  await post(owner, {
    kind: "allocate-fuel",
    requestId: "work-fuel-split",
    expenseId: "work-fuel",
    expectedVersion: 2,
    note: "Synthetic fixture allocation",
    lines: [{ tripId: "WORK-002", amountPesos: "300" }],
  });
  await post(byDriver, {
    kind: "submit-collection",
    requestId: "work-collection",
    tripId: "WORK-001",
    customerId: customer.id,
    amountPesos: "250",
    receivedDate: DAY,
    method: "cash",
    reference: "WORK-COL-1",
    note: "Synthetic collection",
  });
  await post(owner, {
    kind: "record-driver-cash",
    requestId: "work-advance",
    expectedRevision: book.revision,
    driverId: driver.id,
    action: "advance",
    amountPesos: advancePesos,
    occurredDate: DAY,
    reference: "WORK-ADV-1",
    note: "Synthetic advance",
    verified: true,
  });
  await post(owner, {
    kind: "record-reimbursement",
    requestId: "work-payment",
    expectedRevision: book.revision,
    driverId: driver.id,
    expenseId: "work-personal",
    expectedExpenseVersion: 2,
    totalReimbursedPesos: "100",
    paidDate: DAY,
    method: "cash",
    reference: "WORK-PAY-1",
    note: "Synthetic first reimbursement",
    verified: true,
  });
  return book;
}

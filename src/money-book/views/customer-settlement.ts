/*
 * Builds the money picture of one customer from the settlement state of a whole book. The three
 * public entries check the reader and the customer in their own way, then hand over to the same
 * function, which does no such checks. That function takes the customer's records from groups made
 * once per frozen state, adds the figures of each receipt and charge, and sums them into totals.
 * The result is frozen with all it holds.
 */
import { groupedBy } from "../../basics/grouped";
import { deepFreeze, rememberFrozen } from "../../basics/records";
import type { MoneyBook } from "../book/money-book";
import { authorizeExpense } from "../checks";
import { requireCost } from "../cost-error";
import { expenseId } from "../identifier";
import type {
  ApplicationRelease,
  ChargeState,
  Fund,
  ReceiptApplication,
  Refund,
  WriteOff,
  WriteOffReversal,
} from "../model/records";
import type { ActorFacts, CustomerFacts } from "../model/snapshots";
import { subtractCentavos, sumCentavos, type Centavos } from "../money";
import { validateReceiptCustomer } from "../subjects";
import { receiptSettlement, type SettlementState } from "./settlement";

/** What one customer paid, owes and settled. Every list is in posting order. */
export interface CustomerSettlement {
  /**
   * Opening deposits and credits are in this list too; their opening field tells them apart from
   * money received later.
   */
  receipts: readonly SettledFund[];
  charges: readonly SettledCharge[];
  /**
   * The active amount is looked up by the request id of the application, and is 0 when the state
   * has none for it.
   */
  applications: readonly (ReceiptApplication & { activeCentavos: Centavos })[];
  writtenOff: Centavos;
  writeOffs: readonly (WriteOff & { activeCentavos: Centavos })[];
  writeOffReversals: readonly WriteOffReversal[];
  releases: readonly ApplicationRelease[];
  refunds: readonly Refund[];
  refunded: Centavos;
  /** Money received since the book began. */
  received: Centavos;
  /**
   * The full amount at the opening, whatever has been applied or refunded since.
   */
  openingDeposit: Centavos;
  openingCredit: Centavos;
  openingDebt: Centavos;
  /** Unapplied money that could be paid back. */
  cashAvailable: Centavos;
  /** Unapplied credit, which is no money. */
  creditAvailable: Centavos;
  /**
   * The sum of cashAvailable and creditAvailable.
   */
  unapplied: Centavos;
  /** The opening debt included. */
  totalCharges: Centavos;
  applied: Centavos;
  /**
   * The sum of what is due on each charge. Unapplied money is not taken off, so a customer can
   * have both: 50,000 outstanding beside 15,000 unapplied.
   */
  outstanding: Centavos;
}

export interface SettledFund extends Fund {
  id: string;
  applied: Centavos;
  refunded: Centavos;
  unapplied: Centavos;
}

/**
 * A charge with its figures from the settlement state. The opening debt takes this form as well,
 * with its opening field set.
 */
export interface SettledCharge extends ChargeState {
  id: string;
  applied: Centavos;
  writtenOff: Centavos;
  due: Centavos;
}

/** The settlement of an active customer. */
export function customerSettlement(
  book: MoneyBook,
  actor: ActorFacts,
  customer: CustomerFacts,
): CustomerSettlement {
  // Passing true asks for an office reader; a driver is refused.
  authorizeExpense(actor, book.companyId, true);
  validateReceiptCustomer(customer, book.companyId);
  return settlementOf(receiptSettlement(book), customer);
}

/** The settlement of any customer of the company, also one who is no longer active. */
export function historicalCustomerSettlement(
  book: MoneyBook,
  actor: ActorFacts,
  customer: Pick<CustomerFacts, "id" | "companyId">,
): CustomerSettlement {
  authorizeExpense(actor, book.companyId, true);
  // The full customer check would refuse someone inactive, so the id and the company are checked
  // here one by one.
  expenseId(customer.id);
  requireCost(customer.companyId === book.companyId, "Same company customer history required");
  return settlementOf(receiptSettlement(book), customer);
}

/** The settlement of an active customer, where their records were read without the book. */
export function customerSettlementOf(
  settlement: SettlementState,
  companyId: string,
  actor: ActorFacts,
  customer: CustomerFacts,
): CustomerSettlement {
  // The state doesn't come with a book here, so the company to check against has to be passed in.
  // The caller must see to it that both belong together.
  authorizeExpense(actor, companyId, true);
  validateReceiptCustomer(customer, companyId);
  return settlementOf(settlement, customer);
}

/** Groups the records by customer once, so that a list of many customers doesn't go through all records for each. */
const groupsOf = rememberFrozen((settlement: SettlementState) => {
  // Funds and charges are maps by id, so their groups hold pairs of id and record. A release names
  // a receipt and not a customer, so it is grouped under the customer of that receipt's fund.
  const { funds, charges, writeOffs, applications, releases, refunds } = settlement;
  const customerOf = (record: { customerId: string }) => record.customerId;
  return {
    funds: groupedBy(funds, ([, fund]) => fund.customerId),
    charges: groupedBy(charges, ([, charge]) => charge.customerId),
    applications: groupedBy(applications, customerOf),
    writeOffs: groupedBy(writeOffs.entries, customerOf),
    reversals: groupedBy(writeOffs.reversals, customerOf),
    releases: groupedBy(releases, (release) => funds.get(release.receiptId)?.customerId ?? ""),
    refunds: groupedBy(refunds, customerOf),
  };
});

/**
 * Checks neither the reader nor the customer: the caller must have done so. A customer without
 * records gets empty lists and zeros.
 */
export function settlementOf(
  settlement: SettlementState,
  customer: Pick<CustomerFacts, "id">,
): CustomerSettlement {
  const groups = groupsOf(settlement);
  const { writeOffs } = settlement;
  const receipts = (groups.funds.get(customer.id) ?? []).map(([id, fund]) => ({
    id,
    ...fund,
    applied: settlement.appliedFromReceipt(id),
    refunded: settlement.refundedFromReceipt(id),
    unapplied: settlement.availableFromReceipt(id),
  }));
  const charges = (groups.charges.get(customer.id) ?? []).map(([id, charge]) => ({
    id,
    ...charge,
    applied: settlement.appliedToCharge(id),
    writtenOff: writeOffs.forCharge(id),
    due: settlement.dueFromCharge(id),
  }));
  // Adds up whole amounts, not what is left of them. The filter picks the funds: those without an
  // opening field count as received, the others as deposit or credit.
  const amountOf = (isCounted: (fund: Fund) => boolean) => sumOf(receipts.filter(isCounted), "amount");
  const unapplied = sumOf(receipts, "unapplied");
  // Funds with the method "noncash" are credit, and everything else counts as cash. With 15,000
  // unapplied, of which 5000 is noncash, 10,000 could be paid back.
  const creditAvailable = sumOf(
    receipts.filter((fund) => fund.method === "noncash"),
    "unapplied",
  );

  // Reversals, releases and refunds are the grouped lists themselves, not copies. Since the groups
  // may be remembered, a change to such a list would show up in later results; freezing prevents
  // that.
  return deepFreeze({
    receipts,
    charges,
    applications: (groups.applications.get(customer.id) ?? []).map((application) => ({
      ...application,
      activeCentavos: settlement.active.get(application.requestId) ?? 0,
    })),
    writtenOff: sumOf(charges, "writtenOff"),
    writeOffs: (groups.writeOffs.get(customer.id) ?? []).map((writeOff) => ({
      ...writeOff,
      activeCentavos: writeOffs.active.get(writeOff.id) ?? 0,
    })),
    writeOffReversals: groups.reversals.get(customer.id) ?? [],
    releases: groups.releases.get(customer.id) ?? [],
    refunds: groups.refunds.get(customer.id) ?? [],
    refunded: sumOf(receipts, "refunded"),
    received: amountOf((fund) => !fund.opening),
    openingDeposit: amountOf((fund) => fund.opening === "deposit"),
    openingCredit: amountOf((fund) => fund.opening === "credit"),
    openingDebt: sumOf(
      charges.filter((charge) => charge.opening),
      "total",
    ),
    cashAvailable: subtractCentavos(unapplied, creditAvailable),
    creditAvailable,
    unapplied,
    totalCharges: sumOf(charges, "total"),
    applied: sumOf(charges, "applied"),
    outstanding: sumOf(charges, "due"),
  });
}

/**
 * The type admits just those members that hold an amount in every item, so a misspelt or textual
 * member doesn't compile.
 */
function sumOf<Member extends string>(
  items: readonly Readonly<Record<Member, Centavos>>[],
  member: Member,
): Centavos {
  return sumCentavos(items.map((item) => item[member]));
}

/*
 * Replays money events in one pass into simple tables of funds, debts, payments, write-offs and
 * expenses, and writes a statement line wherever money moves. When the pass ends, the returned
 * functions work out a customer's or driver's figures from those tables on request. Amounts are
 * whole centavos from the moment they are read. The replay checks no rules, so it needs events in
 * posting order that the book accepts; a command naming an unknown record throws or gives
 * meaningless figures.
 */
import type { RateSheet, SubmitCollection } from "../../src/money-book/model/commands";
import type { MoneyEvent } from "../../src/money-book/model/events";

/**
 * A company's money as a bookkeeper would work it out from the same events, line by line, on paper. Tests compare
 * the book with it, so it shares no calculation with the book's own code.
 */
export interface PlainLedger {
  customer(id: string): { figures: Record<string, number>; lines: Line[] };
  driver(id: string): { figures: Record<string, number>; lines: CashLine[] };
  /** What the driver paid themselves, and got back. */
  reimbursements(id: string): { figures: Record<string, number>; lines: Line[] };
  pendingCollections: number;
}
/**
 * The amount is a change in centavos and can be negative, as when a correction lowers a charge.
 */
type Line = [kind: string, amount: number];
/**
 * Here amount is what was written down and moved is its signed effect on the balance; balance is
 * the cash after the line. The difference is null except on a count.
 */
type CashLine = [kind: string, amount: number, moved: number, balance: number, difference: number | null];

/**
 * Money held for a customer. The amount stays as received; refunds add up in refunded and payments
 * live in their own list, so what is left is derived when asked for.
 */
interface Fund {
  customer: string;
  amount: number;
  from: "receipt" | "deposit" | "credit";
  refunded: number;
}

/**
 * Unlike a fund's amount, this one is overwritten by a correction.
 */
interface Debt {
  customer: string;
  amount: number;
  from: "trip" | "opening";
  /**
   * Kept from the original charge, because a correction is priced from these quantities. An
   * opening debt has none.
   */
  delivery?: NonNullable<MoneyEvent["chargeTrip"]>;
}

interface Expense {
  driver: string;
  amount: number;
  /**
   * Holds the paymentClaim, which decides whether the expense shows in the driver's cash figures
   * or among reimbursements.
   */
  paidFrom: string;
  approved: boolean;
  /** How much of it was entered in the driver's cash, or given back to them. */
  settled: number;
}

export function plainLedger(events: readonly MoneyEvent[]): PlainLedger {
  // Keyed by the request that brought the money in; for a collection that is its review, and an
  // opening uses a composed key.
  const funds = new Map<string, Fund>();
  const debts = new Map<string, Debt>();
  // Kept in posting order, which a correction relies on to release the newest payment first.
  const paid: { fund: string; debt: string; amount: number }[] = [];
  const givenUp: { id: string; debt: string; amount: number }[] = [];
  const expenses = new Map<string, Expense>();
  /** Collections that the office has not decided on. */
  const waiting = new Map<string, SubmitCollection & { driver: string }>();
  const statements = { customer: pages<Line>(), driver: pages<CashLine>(), reimbursements: pages<Line>() };

  const paidOf = (debt: string) => total(paid.filter((payment) => payment.debt === debt));
  const givenUpOf = (debt: string) => total(givenUp.filter((entry) => entry.debt === debt));
  const note = (customer: string, kind: string, amount: number) =>
    statements.customer(customer).push([kind, amount]);
  // Extends the driver's running balance from the last line, or from zero. After an opening of
  // ₱1,000 and an expense of ₱300 the balance is ₱700; a count of ₱650 then moves nothing, keeps
  // ₱700 and records a difference of -₱50.
  const cash = (driver: string, kind: string, amount: number, moved: number) => {
    const lines = statements.driver(driver);
    const before = lines.at(-1)?.[3] ?? 0;
    lines.push([kind, amount, moved, before + moved, kind === "count" ? amount - before : null]);
  };
  const receive = (id: string, customer: string, pesos: string) => {
    funds.set(id, { customer, amount: cents(pesos), from: "receipt", refunded: 0 });
    note(customer, "receipt", cents(pesos));
  };

  for (const { command, actor, chargeTrip: delivery } of events) {
    const id = command.requestId;
    switch (command.kind) {
      case "submit": {
        const { amountPesos, paymentClaim: paidFrom } = command;
        const driver = actor.userId;
        expenses.set(id, { driver, amount: cents(amountPesos), paidFrom, approved: false, settled: 0 });
        break;
      }
      case "review":
        // Set from the decision, so an expense that is not approved stays in the table but out of
        // the figures.
        expenses.get(command.expenseId)!.approved = command.decision === "approved";
        break;
      case "submit-collection":
        waiting.set(id, { ...command, driver: actor.userId });
        break;
      case "review-collection": {
        const { driver, customerId, amountPesos, method } = waiting.get(command.collectionId)!;
        // Removed whatever the decision, since pendingCollections counts what is left here.
        waiting.delete(command.collectionId);
        if (command.decision !== "approved") break;
        receive(id, customerId, amountPesos);
        const amount = cents(amountPesos);
        // The customer is credited for any method, but the driver holds the money just when it was
        // cash.
        if (method === "cash") cash(driver, "collection", amount, amount);
        break;
      }
      case "record-customer-receipt":
        receive(id, command.customerId, command.amountPesos);
        break;
      case "record-opening": {
        if (command.target === "driver") {
          const amount = cents(command.custodyPesos);
          cash(command.driverId, "opening", amount, amount);
          break;
        }
        const { customerId: customer } = command;
        const parts = { debt: command.debtPesos, deposit: command.depositPesos, credit: command.creditPesos };
        // Runs through debt, deposit and credit in that order and writes a line even for a zero
        // part. Keys look like "opening-source-opening-1-debt", which is how a payment must name
        // an opening debt or fund.
        for (const [part, pesos] of Object.entries(parts) as [keyof typeof parts, string][]) {
          const amount = cents(pesos);
          note(customer, `opening-${part}`, amount);
          const place = `opening-source-${id}-${part}`;
          if (part === "debt") debts.set(place, { customer, amount, from: "opening" });
          else funds.set(place, { customer, amount, from: part, refunded: 0 });
        }
        break;
      }
      case "record-charges": {
        const customer = delivery!.customer.id;
        const amount = priceOf(command, delivery!);
        debts.set(id, { customer, amount, from: "trip", delivery: delivery! });
        note(customer, "charge", amount);
        break;
      }
      case "correct-charges": {
        const debt = debts.get(command.chargeId)!;
        const amount = priceOf(command, debt.delivery!);
        // Writes the change, not the new price: from ₱1,050 to ₱850 gives -20000.
        note(debt.customer, "correction", amount - debt.amount);
        debt.amount = amount;
        // Payments beyond the new amount are released, the last one first.
        let excess = paidOf(command.chargeId) + givenUpOf(command.chargeId) - amount;
        // Write-offs count towards the excess, but just payments are cut back. With payments of
        // ₱400 and then ₱500 on a charge corrected to ₱850, the excess is ₱50 and the second
        // payment drops to ₱450. The filtered list holds the same objects as paid, so the cut
        // frees money in the fund too.
        for (const payment of paid.filter((one) => one.debt === command.chargeId).toReversed()) {
          // A negative excess means the charge still covers everything, and becomes zero so that
          // no payment grows.
          const back = Math.min(Math.max(excess, 0), payment.amount);
          if (back === 0) continue;
          payment.amount -= back;
          excess -= back;
          note(debt.customer, "release", back);
        }
        break;
      }
      case "allocate-receipt": {
        const { receiptId: fund, chargeId: debt } = command;
        const before = total(paid.filter((payment) => payment.fund === fund && payment.debt === debt));
        // The command gives a total for this fund and debt, so earlier payments come off first.
        // Those cut back by a correction count at their reduced amount.
        const amount = cents(command.totalAppliedPesos) - before;
        paid.push({ fund, debt, amount });
        note(command.customerId, "application", amount);
        break;
      }
      case "record-refund": {
        const fund = funds.get(command.receiptId)!;
        const refunded = cents(command.totalRefundedPesos);
        note(command.customerId, "refund", refunded - fund.refunded);
        fund.refunded = refunded;
        break;
      }
      case "record-writeoff": {
        const { chargeId: debt } = command;
        // Measured against all standing write-offs of the debt; reversed ones count as zero.
        const amount = cents(command.totalWrittenOffPesos) - givenUpOf(debt);
        givenUp.push({ id, debt, amount });
        note(command.customerId, "writeoff", amount);
        break;
      }
      case "reverse-writeoff": {
        const entry = givenUp.find((one) => one.id === command.writeOffId)!;
        note(command.customerId, "writeoff-reversal", entry.amount);
        // The entry stays with nothing in it, after its amount has gone into the statement line.
        entry.amount = 0;
        break;
      }
      case "record-driver-cash": {
        const { driverId, action } = command;
        const amount = cents(command.amountPesos);
        cash(
          driverId,
          action,
          amount,
          { advance: amount, handover: -amount, expense: -amount, count: 0 }[action],
        );
        // Marks a company-funds expense as entered in the driver's cash, which takes it off the
        // unverified count.
        if (command.expenseId) expenses.get(command.expenseId)!.settled = amount;
        break;
      }
      case "record-reimbursement": {
        const expense = expenses.get(command.expenseId)!;
        const given = cents(command.totalReimbursedPesos);
        // The statement shows this payment alone, the new total less what was given before: ₱300
        // and then a total of ₱500 writes ₱200.
        statements.reimbursements(command.driverId).push(["reimbursement", given - expense.settled]);
        expense.settled = given;
      }
    }
  }

  const approvedOf = (driver: string, paidFrom: string) =>
    [...expenses.values()].filter(
      (expense) => expense.approved && expense.driver === driver && expense.paidFrom === paidFrom,
    );
  return {
    pendingCollections: waiting.size,

    customer(id) {
      const held = [...funds].filter(([, fund]) => fund.customer === id);
      const owed = [...debts].filter(([, debt]) => debt.customer === id);
      // Payments and write-offs name a debt, not a customer, so the customer's debts select them.
      const ids = new Set(owed.map(([debt]) => debt));
      const heldFrom = (...from: Fund["from"][]) => held.filter(([, fund]) => from.includes(fund.from));
      const leftIn = (some: typeof held) =>
        sum(
          some.map(([fund, { amount, refunded }]) => {
            // A receipt of ₱2,000 with ₱300 refunded and ₱400 applied leaves ₱1,300.
            return amount - refunded - total(paid.filter((payment) => payment.fund === fund));
          }),
        );
      const amountOf = (some: [string, { amount: number }][]) => total(some.map(([, record]) => record));
      const applied = total(paid.filter(({ debt }) => ids.has(debt)));
      const writtenOff = total(givenUp.filter(({ debt }) => ids.has(debt)));
      // Outstanding is what was charged or opened, less payments and write-offs: ₱1,050 - ₱400 -
      // ₱200 = ₱450. Unapplied equals creditAvailable plus cashAvailable, since those two cover
      // the three kinds of fund.
      return {
        lines: statements.customer(id),
        figures: {
          writtenOff,
          openingDebt: amountOf(owed.filter(([, { from }]) => from === "opening")),
          openingDeposit: amountOf(heldFrom("deposit")),
          openingCredit: amountOf(heldFrom("credit")),
          creditAvailable: leftIn(heldFrom("credit")),
          cashAvailable: leftIn(heldFrom("receipt", "deposit")),
          charges: amountOf(owed.filter(([, { from }]) => from === "trip")),
          received: amountOf(heldFrom("receipt")),
          applied,
          outstanding: amountOf(owed) - applied - writtenOff,
          unapplied: leftIn(held),
          refunded: sum(held.map(([, { refunded }]) => refunded)),
        },
      };
    },

    driver(id) {
      const lines = statements.driver(id);
      // Adds the amounts as written, not the signed movements, so handovers and expenses come out
      // positive.
      const of = (kind: string) => sum(lines.filter((line) => line[0] === kind).map((line) => line[1]));
      // A count that matched has a difference of 0 and is dropped along with the nulls, so just
      // mismatched counts are unresolved.
      return {
        lines,
        figures: {
          opening: of("opening"),
          balance: lines.at(-1)?.[3] ?? 0,
          advances: of("advance"),
          collections: of("collection"),
          expenses: of("expense"),
          handovers: of("handover"),
          unresolvedCounts: lines.filter((line) => line[4]).length,
          unverifiedExpenses: approvedOf(id, "company_funds").filter(({ settled }) => settled === 0).length,
        },
      };
    },

    reimbursements(id) {
      const own = approvedOf(id, "personal_funds");
      const approved = total(own);
      const reimbursed = sum(own.map(({ settled }) => settled));
      return {
        lines: statements.reimbursements(id),
        figures: { approved, reimbursed, payable: approved - reimbursed },
      };
    },
  };
}

/** Each quantity at its rate, to the nearest centavo, and the hauling. */
function priceOf(
  { rates, haulingPesos }: RateSheet,
  { lines }: NonNullable<MoneyEvent["chargeTrip"]>,
): number {
  // The delivery's lines drive the pricing, so each needs a rate; a missing one throws here.
  const rateOf = (lineId: string) =>
    cents(rates.find(({ sourceLineId }) => sourceLineId === lineId)!.ratePesos);
  // Thousandths times centavos, divided by 1000: 2500 × 10000 / 1000 = 25000, or ₱250. Each line
  // is rounded before adding, as rounding the sum instead could differ by a centavo.
  return (
    cents(haulingPesos) + sum(lines.map((line) => Math.round((line.quantityMilli * rateOf(line.id)) / 1000)))
  );
}

/** Pesos as people write them. */
function cents(pesos: string): number {
  // Rounding removes binary fraction error: 4.35 * 100 falls just below 435. A thousands comma
  // would give NaN.
  return Math.round(Number(pesos) * 100);
}

function sum(amounts: readonly number[]): number {
  return amounts.reduce((before, amount) => before + amount, 0);
}

function total(records: readonly { amount: number }[]): number {
  return sum(records.map(({ amount }) => amount));
}

/** A page for each name, begun when somebody first turns to it. */
function pages<Entry>() {
  const written = new Map<string, Entry[]>();
  return (name: string) => {
    // Returns the stored array itself, so a caller's push lands on the page. An unknown name gets
    // an empty page, which lets figures for someone without events come out as zeros.
    const page = written.get(name) ?? [];
    written.set(name, page);
    return page;
  };
}

/*
 * Works out how far one step of the book moves the running figures of customers, drivers and
 * reimbursements. `summaryMoves` sets the state before the step against the state after it and
 * gathers the changes under the key of each summary row, and `movedSummary` adds such a move to
 * the stored figures. Funds and charges are figured on both sides and only the difference is kept,
 * while cash entries, approvals and reimbursements add their amounts directly. Since these are
 * changes and not totals, each move must be applied exactly once.
 */
import { deepFreeze } from "../../basics/records";
import { bookKey } from "../../money-book/book/book-keys";
import type { BookChangeSet, BookState } from "../../money-book/book/book-state";
import { approvedDriverExpense } from "../../money-book/costs/driver-expense";
import { availableIn, dueOn } from "../../money-book/folds/settlement/balances";
import { financialSummaryKeys, type FinancialSummaries } from "../../money-book/messages/financial-read";
import type {
  CashEntry,
  ChargeState,
  ChargeUse,
  EntityKind,
  EntityValues,
  ExpenseRecord,
  Fund,
  FundUse,
} from "../../money-book/model/records";
import { subtractCentavos, sumSignedCentavos } from "../../money-book/money";
import type { SummaryView } from "../ports";
import { afterStep } from "./after-step";

export type Summary<View extends SummaryView = SummaryView> = FinancialSummaries[View];

/** What one event adds to the figures of one subject, or takes from them. */
export interface SummaryMove {
  view: SummaryView;
  subject: string;
  /**
   * Signed changes by the name of the figure. Two changes that cancel out leave an entry of 0.
   */
  changes: ReadonlyMap<string, number>;
}

type Changes<View extends SummaryView> = { readonly [Figure in keyof Summary<View>]?: number };
type Move = <View extends SummaryView>(view: View, subject: string, changes: Changes<View>) => void;

/** The figures of a subject that nothing has moved yet. */
export function startingSummary<View extends SummaryView>(view: View): Summary<View> {
  return Object.fromEntries(financialSummaryKeys[view].map((figure) => [figure, 0])) as Summary<View>;
}

export function movedSummary(stored: Summary | null, { view, changes }: SummaryMove): Summary {
  // The copy keeps the stored figures as they were. Every figure that is moved must be one of the
  // view's own, since the sum takes its old value as present.
  const figures: Record<string, number> = { ...(stored ?? startingSummary(view)) };
  for (const [figure, change] of changes) figures[figure] = sumSignedCentavos(figures[figure]!, change);
  return deepFreeze(figures) as Summary;
}

/** How a step moves the figures of its subjects, by the keys of their rows. */
export function summaryMoves(before: BookState, step: BookChangeSet): ReadonlyMap<string, SummaryMove> {
  const { entities } = step;
  const after = afterStep(before, step);
  const moves = new Map<string, SummaryMove & { changes: Map<string, number> }>();
  const move: Move = (view, subject, changes) => {
    for (const [figure, change] of Object.entries(changes) as [string, number][]) {
      // Skipping zeros before the entry is made means that a subject whose figures all stay the
      // same gets no move at all.
      if (change === 0) continue;
      const key = bookKey.summary(view, subject);
      let moved = moves.get(key);
      if (!moved) moves.set(key, (moved = { view, subject, changes: new Map() }));
      moved.changes.set(figure, sumSignedCentavos(moved.changes.get(figure) ?? 0, change));
    }
  };

  // A step may write both a fund and its use, or a charge's state and its use. Sets of ids make
  // sure that each is compared once, as a second pass would double the difference.
  const funds = new Set<string>();
  const charges = new Set<string>();
  for (const [kind, id] of entities.values()) {
    if (kind === "fund" || kind === "fund-use") funds.add(id);
    else if (kind === "charge-state" || kind === "charge-use") charges.add(id);
    else if (kind === "cash-entry") moveCash(move, after.entity(kind, id)!);
    else if (kind === "expense") moveApproved(move, before, after, after.entity(kind, id)!);
    else if (kind === "reimbursement") {
      const { driverId, amountCentavos } = after.entity(kind, id)!;
      // Paying a driver back undoes part of what approval added: after an approved expense of 300,
      // a reimbursement of 100 leaves 200 payable.
      move("reimbursements", driverId, { reimbursed: amountCentavos, payable: 0 - amountCentavos });
    }
  }

  // Gives the value that this step itself wrote, or undefined if it left the entity alone. The key
  // must join kind and id just as the change set does.
  const written = <Kind extends EntityKind>(kind: Kind, id: string) =>
    entities.get(`${kind}\0${id}`)?.[2] as EntityValues[Kind] | undefined;
  for (const id of funds) {
    const fund = after.entity("fund", id)!;
    // A fund written in this step counts as new, so its full figures are added. Later steps change
    // only its use: if 1000 unapplied becomes 600, the move is -400 and `received` stays put.
    const earlier = written("fund", id) ? null : fundFigures(fund, before.entity("fund-use", id)!);
    move("customer", fund.customerId, difference(fundFigures(fund, after.entity("fund-use", id)!), earlier));
  }
  for (const id of charges) {
    const charge = after.entity("charge-state", id)!;
    // A correction writes the charge state again under a higher version, so being written does not
    // make a charge new as it does a fund. A total that goes from 900 to 700 moves `charges` by
    // -200.
    const isNew = written("charge-state", id)?.version === 1;
    const earlier = isNew
      ? null
      : chargeFigures(before.entity("charge-state", id)!, before.entity("charge-use", id)!);
    const now = chargeFigures(charge, after.entity("charge-use", id)!);
    move("customer", charge.customerId, difference(now, earlier));
  }
  return moves;
}

/** Which figure each action of a driver's cash adds to. */
const CASH_FIGURES: Readonly<Record<CashEntry["action"], keyof Summary<"driver"> | null>> = {
  opening: "opening",
  advance: "advances",
  collection: "collections",
  expense: "expenses",
  handover: "handovers",
  count: null,
};

function moveCash(move: Move, entry: CashEntry): void {
  const { driverId, action, amountCentavos, deltaCentavos, discrepancyCentavos } = entry;
  const figure = CASH_FIGURES[action];
  if (figure) move("driver", driverId, { [figure]: amountCentavos });
  // Whatever the action, the balance follows the signed delta. A count adds to no figure of its
  // own but can leave a discrepancy to resolve, and an expense entry takes back the 1 that
  // approval added to `unverifiedExpenses`.
  move("driver", driverId, {
    balance: deltaCentavos,
    unresolvedCounts: discrepancyCentavos ? 1 : 0,
    unverifiedExpenses: action === "expense" ? -1 : 0,
  });
}

/** Adds an expense that was just approved to what the driver has to account for, or to what they are owed. */
function moveApproved(move: Move, before: BookState, after: BookState, expense: ExpenseRecord): void {
  const { id, authorId, amountCentavos, status } = expense;
  // Only the change to approved counts. An expense that is written again while already approved
  // would otherwise be added twice.
  const isApproval = status === "approved" && before.entity("expense", id)?.status !== status;
  if (!isApproval) return;
  // This asks the state after the step, in which the expense is already approved. An expense that
  // fits neither way of paying moves nothing.
  if (approvedDriverExpense(after, id, authorId, "company_funds")) {
    move("driver", authorId, { unverifiedExpenses: 1 });
  } else if (approvedDriverExpense(after, id, authorId, "personal_funds")) {
    move("reimbursements", authorId, { approved: amountCentavos, payable: amountCentavos });
  }
}

function fundFigures(fund: Fund, use: FundUse): Changes<"customer"> {
  const { amount, method, opening } = fund;
  // The unapplied money goes to either credit or cash by its method, so those two figures together
  // equal `unapplied`. Opening money is kept out of `received`.
  const unapplied = availableIn(fund, use);
  return {
    openingDeposit: opening === "deposit" ? amount : 0,
    openingCredit: opening === "credit" ? amount : 0,
    creditAvailable: method === "noncash" ? unapplied : 0,
    cashAvailable: method === "noncash" ? 0 : unapplied,
    received: opening ? 0 : amount,
    unapplied,
    refunded: use.refunded,
  };
}

function chargeFigures(charge: ChargeState, use: ChargeUse): Changes<"customer"> {
  // The total lands in `openingDebt` or in `charges`, never in both, while what is applied,
  // written off or still due is figured alike for the two.
  const { total, opening } = charge;
  return {
    writtenOff: use.writtenOff,
    openingDebt: opening ? total : 0,
    charges: opening ? 0 : total,
    applied: use.applied,
    outstanding: dueOn(charge, use),
  };
}

function difference(now: Changes<"customer">, earlier: Changes<"customer"> | null): Changes<"customer"> {
  // Without earlier figures everything counts from 0, so a new fund or charge moves by its full
  // amounts.
  const earlierOf = (figure: string) => earlier?.[figure as keyof Changes<"customer">] ?? 0;
  return Object.fromEntries(
    Object.entries<number>(now).map(([figure, amount]) => [
      figure,
      subtractCentavos(amount, earlierOf(figure)),
    ]),
  );
}

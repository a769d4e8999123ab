/*
 * Builds the office's answer about one source, either an expense or a trip's cost checklist. The
 * request is parsed first, then the actor and the companies are checked, and after that the
 * matching detail is read from the book. The finished answer passes through the message parser
 * before it is returned, so the rules of the message bind the sender too. Nothing here changes the
 * book.
 */
import type { MoneyBook } from "../book/money-book";
import { authorizeExpense } from "../checks";
import { activeFuelAllocations, fuelAllocationBalance } from "../costs/fuel-history";
import { requireFinancial } from "../financial-error";
import {
  parseCostSourceDetail,
  parseCostSourceRequest,
  type CostSourceChecklist,
  type CostSourceDetail,
  type CostSourceExpense,
  type CostSourceFuel,
} from "../messages/cost-source";
import type { ExpenseRecord } from "../model/records";
import type { ActorFacts, TripFacts } from "../model/snapshots";
import { tripCostChecklist } from "../views/cost-checklist";

/** What the projection reads of a book. A server over rows loads no more than the view needs. */
export type CostSourceBook = Pick<MoneyBook, "companyId" | "revision" | "records" | "coverage">;

/** Shows an expense or a trip's cost checklist to the office, with the trip as it is known now. */
export function projectCostSource(
  book: CostSourceBook,
  actor: ActorFacts,
  trip: Pick<TripFacts, "id" | "companyId" | "active">,
  request: unknown,
): CostSourceDetail {
  const asked = parseCostSourceRequest(request);
  const { companyId, view, sourceId } = asked;
  authorizeExpense(actor, book.companyId, true);
  // The request, the trip and the book must name the same company. A trip whose `active` isn't a
  // boolean is refused as well, since the answer has to state it.
  requireFinancial(
    companyId === book.companyId && trip.companyId === book.companyId && typeof trip.active === "boolean",
    "forbidden",
  );
  // One of `expense` and `checklist` is filled and the other is null, as the view asks; the parser
  // refuses an answer with both.
  const detail = {
    ...asked,
    userId: actor.userId,
    role: actor.role,
    revision: book.revision,
    trip: { id: trip.id, active: trip.active },
    expense: view === "expense" ? expenseDetail(book, trip.id, sourceId) : null,
    checklist: view === "trip" ? checklistDetail(book, actor, trip.id, sourceId) : null,
  };
  return parseCostSourceDetail(detail, asked, actor.userId, actor.role);
}

function expenseDetail(book: CostSourceBook, tripId: string, id: string): CostSourceExpense {
  const expense = book.records.find((record) => record.id === id);
  // An unknown id and an expense of another trip get the same refusal.
  requireFinancial(expense && expense.tripId === tripId, "forbidden");
  return {
    id,
    tripId,
    authorId: expense.authorId,
    category: expense.category,
    status: expense.status,
    version: expense.version,
    amountCentavos: expense.amountCentavos,
    paymentClaim: expense.paymentClaim,
    description: expense.description,
    incurredDate: expense.incurredDate,
    attachmentCount: expense.attachments?.length ?? 0,
    fuel: expense.category === "fuel" && expense.status === "approved" ? fuelDetail(expense) : null,
  };
}

function fuelDetail(expense: ExpenseRecord): CostSourceFuel {
  const balance = fuelAllocationBalance(expense);
  // Reversed allocations are left out, so the lines may be empty although the expense was split.
  // Copying three named members keeps the rest of an allocation out of the answer.
  const lines = activeFuelAllocations(expense).map(({ requestId, tripId, amountCentavos }) => ({
    requestId,
    tripId,
    amountCentavos,
  }));
  return { ...balance, lines };
}

function checklistDetail(
  book: CostSourceBook,
  actor: ActorFacts,
  tripId: string,
  id: string,
): CostSourceChecklist {
  // In this view the source is the trip itself, so the trip that was loaded must be the one asked
  // for.
  requireFinancial(tripId === id, "forbidden");
  const { categories } = tripCostChecklist(book, actor, tripId);
  // The decision is replaced by its reason, which is kept even when the decision is stale; null
  // means that there is no decision.
  return {
    id,
    categories: categories.map(({ decision, ...category }) => ({
      ...category,
      reason: decision?.reason ?? null,
    })),
  };
}

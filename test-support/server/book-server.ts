/*
 * Answers the office's reads and postings from one `desk` in memory, with the money book's own
 * projections and event code behind it. `send` looks for an earlier event with the same request
 * id, or else builds a new one and puts the resulting book on `desk`. The `readers` look at `desk`
 * anew on each call, so a read after a posting shows it. Both take trips from `desk.trips`, which
 * a test can change between calls.
 */
import type { SendMode } from "../../src/field-protocol/checks";
import { operationEvent, type AdmissionSources } from "../../src/money-book/admission";
import { applyExpenseCommand } from "../../src/money-book/book/book";
import { FinancialError } from "../../src/money-book/financial-error";
import type { OperationRequest } from "../../src/money-book/messages/operation-request";
import type { MoneyEvent } from "../../src/money-book/model/events";
import type { CompanyRole } from "../../src/money-book/model/snapshots";
import { projectCostSource } from "../../src/money-book/projections/cost-source";
import { projectMoneySource } from "../../src/money-book/projections/money-source";
import type { SourceReaders } from "../../src/requests/source-reads";
import {
  actor,
  at,
  bookOf,
  cashDriver,
  collectionFacts,
  COMPANY,
  customer,
  inOrder,
  trip,
} from "../records/money";

/** What the office's forms ask of the company's server: a real book with these events, and the trips around it. */
export function createBookServer(events: readonly MoneyEvent[] = []) {
  // One shared object, because `send` replaces `book`: a reader that kept the first book in a
  // variable of its own would go on showing that one.
  const desk = {
    book: bookOf(inOrder(events)),
    trips: [trip(), trip({ id: "trip-2" }), trip({ id: "trip-3" })],
    /** What was asked for, in order. */
    asked: [] as string[],
  };
  // An id that no trip has gives an inactive trip instead of undefined, so callers need no case of
  // their own for it.
  const tripOf = (id: string) => desk.trips.find((found) => found.id === id) ?? trip({ active: false });
  const collectionTrip = () => ({ ...collectionFacts().collectionTrip, active: tripOf("trip-1").active });
  const member = (userId: string, role: CompanyRole) => actor(role, { userId });

  const readers: SourceReaders = {
    cost: {
      async read(request, userId, role) {
        desk.asked.push(request.view);
        const expense = desk.book.records.find(({ id }) => id === request.sourceId);
        // The source of a cost request can be an expense or a trip. A known expense leads to its
        // trip; any other id is itself taken for a trip's.
        const about = tripOf(expense?.tripId ?? request.sourceId);
        return projectCostSource(desk.book, member(userId, role), about, request);
      },
    },
    money: {
      async read(request, userId, role) {
        desk.asked.push(request.view);
        const subjects = {
          driver: cashDriver(),
          collectionTrip: collectionTrip(),
          customer: customer(),
          expenseTrip: tripOf("trip-1"),
        };
        return projectMoneySource(desk.book, member(userId, role), subjects, request);
      },
    },
    context: {
      async read(request, userId, role) {
        desk.asked.push("context");
        const { records, revision } = desk.book;
        // Whether a driver has paid is read from the events, not from the record. The `in` test
        // comes first because not every command has an `expenseId`.
        const isPaidByDriver = (id: string) =>
          desk.book.events.some(
            ({ command }) =>
              "expenseId" in command && command.expenseId === id && command.kind === "record-driver-cash",
          );
        const payable = records.filter(
          ({ id, status, paymentClaim }) =>
            status === "approved" && paymentClaim === "company_funds" && !isPaidByDriver(id),
        );
        const { action, sourceId } = request;
        return {
          ...request,
          userId,
          role,
          revision,
          trips: action === "allocate-fuel" ? desk.trips.map(({ id }) => ({ id, label: id })) : [],
          cashExpenses:
            action === "record-driver-cash"
              ? payable.map(({ id, tripId, description, amountCentavos, version }) => ({
                  id,
                  tripId,
                  description,
                  amountCentavos,
                  version,
                }))
              : [],
          attachments:
            action === "review" ? (records.find(({ id }) => id === sourceId)?.attachments ?? []) : [],
        };
      },
    },
  };

  const sources: AdmissionSources = {
    customer: async () => customer(),
    driver: async () => cashDriver(),
    operations: {
      expenseTrip: async (id) => tripOf(id),
      collectionTrip: async () => collectionTrip(),
      evidence: async () => true,
    },
  };

  async function send(bytes: string, userId: string, _token: string, mode: SendMode) {
    const { command } = JSON.parse(bytes) as OperationRequest;
    const { requestId, kind } = command;
    const committed = ({ at: postedAt }: MoneyEvent) => ({
      status: "committed",
      receipt: { protocol: 1, companyId: COMPANY, requestId, kind, userId, postedAt },
    });
    // A request id that is already in the book gets its first receipt again, with the time of that
    // posting, and nothing is posted. This holds in each mode, whatever else the command says.
    const earlier = desk.book.events.find((event) => event.command.requestId === requestId);
    if (earlier) return committed(earlier);
    // The id is unknown here, so a mere question for the result ends without a change to the book.
    if (mode === "result") return { status: "not_found" };
    const { book } = desk;
    const role = userId.startsWith("owner") ? "owner" : "office";
    // The book's revision also serves as the clock: at revision 4 the event gets the time `at(4)`.
    // Errors from this call reach the caller as they are, while those of the step below become a
    // conflict.
    const event = await operationEvent(
      sources,
      book,
      member(userId, role),
      command,
      at(book.revision),
      book.revision,
    );
    try {
      desk.book = applyExpenseCommand(book, event);
    } catch {
      throw new FinancialError("conflict");
    }
    return committed(event);
  }

  return { desk, readers, send };
}

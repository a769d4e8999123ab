import { json } from "../../src/field-protocol/checks";
import type { FieldClaim } from "../../src/field-protocol/claim";
import type { DispatchCommand } from "../../src/field-protocol/dispatch/commands";
import { scheduleOf } from "../../src/field-protocol/dispatch/work-dates";
import { schedulesOf, type FieldState } from "../../src/field-protocol/state";
import type { MemoryBookState } from "../../src/money-book/book/memory-book";
import { financialViews } from "../../src/money-book/messages/financial-read";
import { financialKinds } from "../../src/money-book/messages/financial-request";
import type { MoneyCommand } from "../../src/money-book/model/commands";
import type { EntityKind, EntityValues } from "../../src/money-book/model/records";
import { COST_CATEGORIES, type Centavos } from "../../src/money-book/money";
import type { Random } from "../random";
import { createTrip, dispatch, SETUP } from "../records/dispatch";
import { deliveryClaim, photo, sealed, uuid } from "../records/field";
import {
  allocateFuel,
  allocateReceipt,
  COMPANY,
  correctCharges,
  customerOpening,
  driver,
  driverOpening,
  office,
  owner,
  recordCharges,
  recordDriverCash,
  recordReceipt,
  recordRefund,
  recordReimbursement,
  recordWriteOff,
  reverseFuel,
  reverseWriteOff,
  reviewCollection,
  reviewExpense,
  setCoverage,
} from "../records/money";
import { CUSTOMERS, DRIVERS, trips, type CompanyServices } from "./company-services";

/** What a random request is made from: the company's field work and its book, as they are now. */
export interface Now {
  random: Random;
  /** The number of this request. */
  n: number;
  state: FieldState;
  book: MemoryBookState;
}
export type Ask = (company: CompanyServices) => unknown;

const pesos = (centavos: Centavos) => (centavos / 100).toFixed(2);
/** The id of a record of this kind, now and then of something else. */
function anyId<Kind extends EntityKind>(
  { random, book }: Now,
  kind: Kind,
  fits: (record: EntityValues[Kind]) => boolean = () => true,
): string {
  const fitting = [...book.all(kind)].filter(([, record]) => fits(record)).map(([id]) => id);
  const others = [...CUSTOMERS, "trip-1", driver.userId];
  return random.pick(fitting.length === 0 || random.chance(0.05) ? others : fitting);
}

/** The office's requests of each kind: mostly about what is there, at times not. */
const COMMANDS: readonly ((now: Now) => MoneyCommand)[] = [
  (now) => {
    const expenseId = anyId(now, "expense", ({ status }) => status === "pending");
    const { attachments = [] } = now.book.entity("expense", expenseId) ?? {};
    const viewed = attachments.map(({ id }) => id);
    const decision = now.random.chance(0.8) ? "approved" : "rejected";
    return reviewExpense({ expenseId, decision, ...(viewed.length > 0 && { viewedAttachmentIds: viewed }) });
  },
  (now) => reviewCollection({ collectionId: anyId(now, "collection", ({ status }) => status === "pending") }),
  (now) => {
    const expenseId = anyId(now, "expense");
    const expectedVersion = now.book.entity("expense", expenseId)?.version ?? 1;
    const lines = [{ tripId: now.random.pick(trips).id, amountPesos: "1" }];
    return allocateFuel({ expenseId, expectedVersion, lines });
  },
  (now) => {
    const expenseId = anyId(now, "expense");
    const { version = 1, fuelAllocations = [] } = now.book.entity("expense", expenseId) ?? {};
    const line = fuelAllocations.at(-1);
    return reverseFuel({
      expenseId,
      expectedVersion: version,
      ...(line && { allocationRequestId: line.requestId, tripId: line.tripId }),
    });
  },
  ({ random }) =>
    setCoverage({
      tripId: random.pick(trips).id,
      category: random.pick(COST_CATEGORIES),
      state: random.pick(["unknown", "complete", "not_applicable"]),
    }),
  (now) => {
    const expenseId = anyId(now, "expense", ({ paymentClaim }) => paymentClaim === "company_funds");
    const expense = now.book.entity("expense", expenseId);
    const driverId = expense?.authorId ?? driver.userId;
    if (now.random.chance(0.5)) {
      const action = now.random.pick(["advance", "handover", "count"] as const);
      return recordDriverCash({ driverId, action, amountPesos: String(1 + now.random.below(90)) });
    }
    return recordDriverCash({
      driverId,
      action: "expense",
      amountPesos: pesos(expense?.amountCentavos ?? 100),
      expenseId,
      expectedExpenseVersion: expense?.version ?? 1,
    });
  },
  (now) => {
    const expenseId = anyId(now, "expense", ({ paymentClaim }) => paymentClaim === "personal_funds");
    const {
      authorId = driver.userId,
      amountCentavos = 100,
      version = 1,
    } = now.book.entity("expense", expenseId) ?? {};
    return recordReimbursement({
      driverId: authorId,
      expenseId,
      expectedExpenseVersion: version,
      totalReimbursedPesos: pesos(1 + now.random.below(amountCentavos)),
    });
  },
  ({ random, state }) => {
    const { id, version } = random.pick(state.trips);
    return recordCharges({ tripId: id, expectedTripVersion: version });
  },
  (now) => {
    const chargeId = anyId(now, "charge");
    const { tripId = "trip-1" } = now.book.entity("charge", chargeId) ?? {};
    const expectedVersion = now.book.entity("charge-state", chargeId)?.version ?? 1;
    const rates = recordCharges().rates.map((rate) => ({
      ...rate,
      ratePesos: pesos(now.random.below(20_000)),
    }));
    const hauling = now.random.chance(0.5)
      ? { haulingMode: "separate" as const, haulingPesos: pesos(1 + now.random.below(9000)) }
      : {};
    return correctCharges({ chargeId, tripId, expectedVersion, rates, ...hauling });
  },
  ({ random }) =>
    recordReceipt({ customerId: random.pick(CUSTOMERS), amountPesos: String(1 + random.below(2000)) }),
  (now) => {
    const chargeId = anyId(now, "charge-state");
    const { customerId = "customer-1", version = 1 } = now.book.entity("charge-state", chargeId) ?? {};
    const receiptId = anyId(now, "fund", (fund) => fund.customerId === customerId);
    const totalAppliedPesos = String(1 + now.random.below(900));
    return allocateReceipt({
      customerId,
      receiptId,
      chargeId,
      expectedChargeVersion: version,
      totalAppliedPesos,
    });
  },
  (now) => {
    const receiptId = anyId(now, "fund");
    const { customerId = "customer-1" } = now.book.entity("fund", receiptId) ?? {};
    return recordRefund({ customerId, receiptId, totalRefundedPesos: String(1 + now.random.below(400)) });
  },
  ({ random }) => customerOpening({ customerId: random.pick(CUSTOMERS) }),
  ({ random }) => driverOpening({ driverId: random.pick(DRIVERS).userId }),
  (now) => {
    const chargeId = anyId(now, "charge-state");
    const { customerId = "customer-1", version = 1 } = now.book.entity("charge-state", chargeId) ?? {};
    const totalWrittenOffPesos = String(1 + now.random.below(300));
    return recordWriteOff({ customerId, chargeId, expectedChargeVersion: version, totalWrittenOffPesos });
  },
  (now) => {
    const writeOffId = anyId(now, "writeoff");
    const { customerId = "customer-1", chargeId = "charge-1" } =
      now.book.entity("writeoff", writeOffId) ?? {};
    const expectedChargeVersion = now.book.entity("charge-state", chargeId)?.version ?? 1;
    return reverseWriteOff({ writeOffId, customerId, chargeId, expectedChargeVersion });
  },
];

/** The text of a request. Now and then its revision, its id or its reference is one that the book refuses. */
function requestText({ random, n, book }: Now, command: MoneyCommand) {
  const revision = book.head().revision - (random.chance(0.05) ? 1 : 0);
  const posted = {
    ...command,
    requestId: random.chance(0.05) ? `post-${n - 1}` : `post-${n}`,
    ...("expectedRevision" in command && { expectedRevision: Math.max(0, revision) }),
    ...("reference" in command && { reference: `No ${random.chance(0.1) ? 1 : n}` }),
  };
  return { protocol: 1, companyId: COMPANY, command: posted };
}

/** The office sends a request; where it can, it first looks at what that would do. */
function send(now: Now): Ask {
  const wanted = requestText(now, now.random.pick(COMMANDS)(now));
  const member = now.random.chance(0.8) ? owner : office;
  const mode = now.random.chance(0.9) ? "post" : "result";
  const isBilled = (financialKinds as readonly string[]).includes(wanted.command.kind);
  return async (company) => {
    company.seat(member);
    const sender = isBilled ? company.billing : company.service;
    return [
      isBilled && (await outcomeOf(() => company.billingReads.preview(wanted))),
      await outcomeOf(() => sender.send(json(wanted), member.userId, member.userId, mode)),
    ];
  };
}

/** What people do around drivers' reports: money only moves when the office has decided on one. */
const REPORTS: readonly ((now: Now) => Ask)[] = [
  // A driver reports money.
  ({ random, n, state }) => {
    const download = random.pick(state.downloads);
    const amountPesos = String(1 + random.below(900));
    const paymentClaim = random.pick(["company_funds", "personal_funds", "unpaid"]);
    const expense = {
      amountPesos,
      paymentClaim,
      category: random.pick(["fuel", "toll"]),
      description: "Road",
    };
    const payment = {
      amountPesos,
      method: random.pick(["cash", "bank_transfer"]),
      reference: `CR ${n}`,
      note: "Paid",
    };
    const content = random.chance(0.7)
      ? { kind: "expense", payload: { ...expense, incurredDate: "2027-03-01" } }
      : { kind: "collection", payload: { ...payment, receivedDate: "2027-03-01" } };
    const evidence = content.kind === "expense" && random.chance(0.2) ? [photo(n)] : [];
    const claim = deliveryClaim(download, n, { ...content, evidence } as Partial<FieldClaim>);
    return ({ intake }) => intake.intake(COMPANY, download.userId, sealed(claim), "post");
  },
  // The office opens a report, looks at its photos, and decides on it.
  ({ random, state }) => {
    const reports = state.claims.filter(({ claim }) => claim.kind !== "delivery" || random.chance(0.1));
    const { sourceId, evidence } = random.pick(reports.length > 0 ? reports : state.claims).claim;
    const mayAdmit = random.chance(0.9);
    return async ({ service }) => {
      for (const { id } of evidence) {
        await (await service.openProof(COMPANY, office.userId, sourceId, id)).loaded();
      }
      return service.prepare(sourceId, mayAdmit);
    };
  },
];

const ASKS: readonly ((now: Now) => Ask)[] = [
  ...REPORTS,
  // Somebody reads a statement or a list.
  ({ random }) => {
    const view = random.pick(financialViews);
    const member = random.chance(0.7) ? owner : random.pick(DRIVERS);
    const subjects = { customer: CUSTOMERS, trip: trips.map(({ id }) => id) } as Record<string, string[]>;
    const isList = view === "expenses" || view === "collections";
    const subjectId = isList ? null : random.pick(subjects[view] ?? DRIVERS.map(({ userId }) => userId));
    const asked = { protocol: 1, companyId: COMPANY, view, subjectId, from: null, to: null } as const;
    return async ({ seat, readers }) => {
      seat(member);
      const read = (page: number, snapshot: string | null) =>
        readers.financial.read({ ...asked, page, snapshot }, member.userId, member.role, member.userId);
      const first = await read(0, null);
      const pages = first.pages > 1 ? [first, await read(1, first.snapshot)] : [first];
      // The fingerprints of the pages differ between the two storages.
      return pages.map((page) => ({ ...page, snapshot: null }));
    };
  },
  // The office opens a record, and the form of something that can be done with it.
  (now) => {
    const [view, kind] = now.random.pick([
      ["expense", "expense"],
      ["collection", "collection"],
      ["cash", "cash-entry"],
      ["driver-cash", "driver-cash"],
      ["reimbursement", "expense"],
      ["trip", null],
    ] as const);
    const sourceId = kind ? anyId(now, kind) : now.random.pick(trips).id;
    const source = { protocol: 1, companyId: COMPANY, view, sourceId };
    const action = now.random.pick(["review", "allocate-fuel", "record-driver-cash", "record-reimbursement"]);
    return async ({ seat, readers }) => {
      seat(owner);
      const member = [owner.userId, owner.role, owner.userId] as const;
      const { read } = view === "expense" || view === "trip" ? readers.cost : readers.money;
      return [
        await outcomeOf(() => read(source as never, ...member)),
        await outcomeOf(() => readers.context.read({ ...source, action } as never, ...member)),
      ];
    };
  },
  // The office begins a bill, or a payment.
  (now) => {
    const kind = now.random.pick(financialKinds);
    const sourceId = anyId(
      now,
      now.random.pick(["charge", "receipt", "opening-source", "writeoff"] as const),
    );
    const target = now.random.pick(["customer", "driver"]);
    const intent = { kind, sourceId, ...(kind === "record-opening" && { target }) };
    return ({ seat, billingReads }) => {
      seat(owner);
      return billingReads.context(intent);
    };
  },
  // The office reads the overviews of the company's money, and a driver those of their own.
  ({ random }) => {
    const byDriver = random.pick(DRIVERS);
    return async ({ seat, service, readers, billingReads }) => {
      seat(owner);
      const reads = [service.decisions, readers.companyMoney, readers.directory, billingReads.directory];
      const overviews = [];
      for (const read of reads) overviews.push(await read());
      seat(byDriver);
      return [...overviews, await service.outcomes()];
    };
  },
  // The office plans another trip, changes a planned one, or edits its setup list.
  ({ random, n, state }) => {
    const { id: tripId, version: expectedVersion } = random.pick(state.trips);
    const { version: expectedScheduleVersion } = scheduleOf(schedulesOf(state), tripId);
    const workDate = random.pick([null, "2027-03-03", "2027-03-04"]);
    const driverId = random.pick([null, ...DRIVERS.map(({ userId }) => userId)]);
    const record = random.pick(SETUP);
    const { id: recordId, companyId: _companyId, version: _version, legacy: _legacy, ...kept } = record;
    const status = random.pick(["active", "archived"] as const);
    const command = random.pick<DispatchCommand>([
      createTrip(n, { workDate }),
      { kind: "schedule-trip", tripId, expectedScheduleVersion, workDate },
      { kind: "assign-trip", tripId, expectedVersion, driverId },
      { kind: "cancel-trip", tripId, expectedVersion, reason: "Rain" },
      { kind: "save-setup", recordId, expectedVersion: 0, definition: { ...kept, label: `No ${n}`, status } },
    ]);
    return async ({ seat, planner }) => {
      seat(office);
      if (command.kind !== "save-setup")
        return planner.send(dispatch(command, { requestId: uuid(n) }), "post");
      const known = (await planner.directory()).records.find(({ id }) => id === recordId);
      const change = { ...command, expectedVersion: known?.version ?? 0 };
      return planner.send(dispatch(change, { requestId: uuid(n) }), "post");
    };
  },
];

/** Anything that people ask a company's server for, or tell it. */
export function randomAsk(now: Now): Ask {
  const { random } = now;
  return random.chance(0.5) ? send(now) : random.pick(ASKS)(now);
}

/** A random request that can move money. */
export function randomMove(now: Now): Ask {
  const { random } = now;
  return random.chance(0.7) ? send(now) : random.pick(REPORTS)(now);
}

export async function outcomeOf(ask: () => unknown): Promise<unknown> {
  try {
    return { answer: await ask() };
  } catch (refusal) {
    return { refusal: (refusal as Error).message };
  }
}

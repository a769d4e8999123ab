import { expect, onTestFinished, test, vi } from "vitest";
import { forSeeds } from "../../../test-support/random";
import {
  COMPANY,
  customerOpening,
  driverOpening,
  owner,
  recordCharges,
  recordDriverCash,
  recordReceipt,
} from "../../../test-support/records/money";
import { plainLedger, type PlainLedger } from "../../../test-support/records/plain-ledger";
import {
  CUSTOMERS,
  deliverTrips,
  DRIVERS,
  openCompanyServices,
  type CompanyServices,
} from "../../../test-support/server/company-services";
import { outcomeOf, randomMove } from "../../../test-support/server/random-asks";
import { memoryOf } from "../../money-book/book/memory-book";
import type { FinancialReadRow } from "../../money-book/messages/financial-read";

const STEPS = 130;

test("people read the balances, cash, payables and lines that a plain ledger makes of the same events", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  await forSeeds(1, async (random) => {
    const company = await openCompanyServices("rows");
    await deliverTrips(company);
    await beginBooks(company);
    for (let n = 10; n < STEPS; n += 1) {
      const { state, book } = await recordsOf(company);
      company.desk.seconds = n * 100;
      await outcomeOf(() => randomMove({ random, n, state, book: memoryOf(book) })(company));
    }
    const { events } = (await recordsOf(company)).book;
    await requireSameFigures(company, plainLedger(events));
  });
});

/** Opening balances, a charge for each delivery, and money that came and went: without them, little can follow. */
async function beginBooks(company: CompanyServices) {
  const { state } = await recordsOf(company);
  const charged = state.trips.filter((trip) => trip.state === "confirmed");
  company.seat(owner);
  for (const command of [
    customerOpening(),
    driverOpening(),
    ...charged.map(({ id, version }) =>
      recordCharges({ requestId: `charge-${id}`, tripId: id, expectedTripVersion: version }),
    ),
    ...CUSTOMERS.map((customerId) =>
      recordReceipt({ requestId: `first-of-${customerId}`, customerId, reference: customerId }),
    ),
  ]) {
    const bytes = await company.request(command);
    await company.billing.send(bytes, owner.userId, owner.userId, "post");
  }
  for (const action of ["advance", "handover"] as const) {
    await company.post(recordDriverCash({ requestId: `first-${action}`, reference: action, action }));
  }
}

const SUBJECTS = [
  ...CUSTOMERS.map((id) => ["customer", id] as const),
  ...DRIVERS.flatMap(({ userId }) => [["driver", userId] as const, ["reimbursements", userId] as const]),
];

async function requireSameFigures(company: CompanyServices, ledger: PlainLedger) {
  company.seat(owner);
  for (const [view, id] of SUBJECTS) {
    const expected = ledger[view](id);
    expect(await statementOf(company, view, id)).toEqual({ ...expected, lines: expected.lines.toReversed() });
  }

  const { followUp } = await company.readers.companyMoney();
  expect(followUp.pendingCollections).toBe(ledger.pendingCollections);
  const rows = followUp.rows.map(({ label: _label, active: _active, ...figures }) => figures);
  const open = [...CUSTOMERS.map(customerRow), ...DRIVERS.map(({ userId }) => driverRow(userId))].filter(
    ({ kind: _kind, id: _id, ...figures }) => Object.values(figures).some((figure) => figure !== 0),
  );
  expect(new Set(rows)).toEqual(new Set(open));

  for (const member of DRIVERS) {
    company.seat(member);
    const { figures: cash } = ledger.driver(member.userId);
    const { figures: own } = ledger.reimbursements(member.userId);
    expect((await company.service.outcomes()).totals).toEqual({
      custodyCentavos: cash["balance"],
      personalPayableCentavos: own["payable"],
      reimbursedCentavos: own["reimbursed"],
    });
  }

  function customerRow(id: string) {
    const { outstanding, unapplied, cashAvailable, creditAvailable } = ledger.customer(id).figures;
    return { kind: "customer", id, outstanding, unapplied, cashAvailable, creditAvailable };
  }

  function driverRow(id: string) {
    const {
      balance: cash,
      unresolvedCounts: differences,
      unverifiedExpenses: unverified,
    } = ledger.driver(id).figures;
    const { payable: personalPayable } = ledger.reimbursements(id).figures;
    return { kind: "driver", id, cash, differences, unverified, personalPayable };
  }
}

/** All pages of it, as the ledger writes them. */
async function statementOf({ readers }: CompanyServices, view: keyof typeof LINES, subjectId: string) {
  const asked = { protocol: 1, companyId: COMPANY, view, subjectId, from: null, to: null } as const;
  const read = (page: number, snapshot: string | null) =>
    readers.financial.read({ ...asked, page, snapshot }, owner.userId, owner.role, owner.userId);
  const first = await read(0, null);
  const rows = [...first.rows];
  for (let page = 1; page < first.pages; page += 1) rows.push(...(await read(page, first.snapshot)).rows);
  return { figures: first.summary, lines: rows.map(LINES[view]) };
}

const plainLine = ({ kind, amountCentavos }: FinancialReadRow) => [kind, amountCentavos];
const LINES = {
  customer: plainLine,
  reimbursements: plainLine,
  driver: (row: FinancialReadRow) => [
    ...plainLine(row),
    row.cashDelta,
    row.cashBalanceAfter,
    row.countDifference,
  ],
};

function recordsOf({ store }: CompanyServices) {
  return store.financial.transaction(
    COMPANY,
    async ({ state, money }) => ({ result: { state, book: await money.whole() } }),
    () => {},
  );
}

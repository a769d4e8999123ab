/*
 * Measures how the cost of money work grows with the length of a company's history or with its
 * number of people. The async generators set up a company before they yield, so that the building
 * stays outside the functions they hand over to be run. `atSizes` gives one generator three sizes
 * of history, and `benchmarks` puts the resulting runs beside the growth they must stay within.
 */
import { again, type Benchmark } from "../../../test-support/benchmark";
import { companyEvents, type Company } from "../../../test-support/records/big-books";
import { cashDriver, COMPANY, office, recordDriverCash } from "../../../test-support/records/money";
import type { MoneyMode } from "../../../test-support/server/field-server";
import { createMoneyServices } from "../../../test-support/server/money-services";
import { PILOT_FIELD_LIMITS as limits } from "../../field-protocol/limits";
import { createFieldFinancialHistory } from "./financial-history";

const SMALL_COMPANY: Company = { customers: 10, drivers: 10 };

/** A company after so many events, whose drivers all still drive. */
async function deskAfter(size: number, company = SMALL_COMPANY, money: MoneyMode = "document") {
  const made = await createMoneyServices({ events: companyEvents(size, company), limits, money });
  // Ids run from `driver-0` up, so a company needs at least two drivers for the advances below,
  // which go to `driver-1`.
  made.desk.drivers = Array.from({ length: company.drivers }, (_, n) => cashDriver({ id: `driver-${n}` }));
  return { ...made, history: createFieldFinancialHistory(made.deps) };
}

/** Records one advance after another, each time in the book as it was at the start. */
async function* advances(size: number) {
  const { database, service, request } = await deskAfter(size);
  const [book] = (await database.rows())["field_financial_books"]!;
  const { revision, payload, sha256 } = book!;
  const advance = recordDriverCash({ requestId: "advance", driverId: "driver-1", reference: "New advance" });
  const bytes = await request(advance);
  const send = (mode: "post" | "result") => service.send(bytes, office.userId, office.userId, mode);
  for (;;) {
    // Without this step the second run would find its request id already used and get the stored
    // receipt back, with no work done. The update names no row, so it relies on the database
    // holding a single book.
    await database.execute("UPDATE field_financial_books SET revision=?,payload=?,sha256=?", [
      revision!,
      payload!,
      sha256!,
    ]);
    // Has the server read its book first, as a server at work has.
    await send("result");
    yield () => send("post");
  }
}

/** Records one advance after another, in a book that grows with each. */
async function* advancesInRows(size: number) {
  const { post } = await deskAfter(size, SMALL_COMPANY, "rows");
  for (let n = 0; ; n += 1) {
    // The number makes each request id new; a repeated one would be answered from the earlier
    // receipt and the book would stop growing.
    const advance = { requestId: `advance-${n}`, driverId: "driver-1", reference: `New advance ${n}` };
    yield () => post(recordDriverCash(advance));
  }
}

async function* pages(size: number) {
  const { history } = await deskAfter(size);
  const request = {
    protocol: 1,
    companyId: COMPANY,
    view: "expenses",
    subjectId: null,
    page: 0,
    snapshot: null,
    from: null,
    to: null,
  } as const;
  yield* again(() => history.financial.read(request, office.userId, "office", office.userId));
}

/**
 * The history stays at 7,900 events while the company varies, so a difference between runs comes
 * from the customers and drivers.
 */
async function* overviews(company: Company) {
  const { history } = await deskAfter(7900, company);
  yield* again(() => history.companyMoney());
}

/**
 * Making this list builds no company: each entry is a function, and a generator's body waits until
 * it is first asked for a value.
 */
const atSizes = (prepare: (size: number) => AsyncIterable<() => unknown>) => ({
  "after 500 events": () => prepare(500),
  "after 2,000 events": () => prepare(2000),
  "after 7,900 events": () => prepare(7900),
});

export const benchmarks: Benchmark[] = [
  {
    work: "An operation request carried out",
    mustHold: "linear at most: the book is read and written whole",
    runs: atSizes(advances),
  },
  {
    work: "An operation request carried out, over a book in rows",
    mustHold: "hardly more in a large book: field work alone is read whole",
    runs: atSizes(advancesInRows),
  },
  {
    work: "A page of the company's expenses",
    mustHold: "linear at most: the book and its reports are read whole",
    runs: atSizes(pages),
  },
  {
    work: "The company's money at a glance, after 7,900 events",
    mustHold: "hardly more for five times as many customers and drivers",
    runs: {
      "10 customers and 10 drivers": () => overviews(SMALL_COMPANY),
      "50 customers and 50 drivers": () => overviews({ customers: 50, drivers: 50 }),
    },
  },
];

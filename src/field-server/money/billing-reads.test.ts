/*
 * These tests run the office's billing reads against a made-up company whose book is filled
 * through named entries. Entries are posted first, then a context, preview or directory is read
 * and compared with what those entries left behind. Refusals are told apart by their reason, so a
 * read that fails for another cause does not pass. The helper object shares one store, sign-in and
 * set of deps, so a change made in the middle of a test shows in the reads that follow it.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { cashDriver, COMPANY, driver, office } from "../../../test-support/records/money";
import { createBilledCompany, ENTRIES } from "../../../test-support/server/billed-company";
import type { BillingContext, BillingIntent } from "../../field-protocol/billing-context";
import { SAMPLE_FIELD_LIMITS } from "../../field-protocol/limits";
import { createFieldBillingReads } from "./billing-reads";

/**
 * The entry "opening" leaves one source per part, and its id is built from the part's name, as in
 * "opening-source-opening-debt". The tests use debt, deposit and credit.
 */
const part = (name: string) => `opening-source-opening-${name}`;
const customer = { id: "customer-1", companyId: COMPANY, label: "customer-1 label", active: true };
/**
 * Spread first in an expected form, so that a case overrides just the fields its kind fills, and
 * all others must really be null.
 */
const NOTHING = { source: null, driver: null, charge: null, receipt: null, reversal: null };

test("the form of each kind is told what it is about", async () => {
  const { reads, enter } = await createBilledCompany();
  // Compared with toEqual on a book without entries, so an unexpected extra field fails too. The
  // later cases use toMatchObject and would let it through.
  expect(await reads.context(ENTRIES.custody.intent)).toEqual({
    ...NOTHING,
    intent: ENTRIES.custody.intent,
    revision: 0,
    role: "owner",
    customer: null,
    driver: cashDriver(),
    settlement: null,
    cutoverDate: null,
    hasHistory: false,
    references: {},
  });

  await enter("opening", "charge", "correction", "receipt", "writeoff");
  // The charge began at 200,000 centavos. The correction brings it to 150,000 and its version to
  // 2.
  const current = { version: 2, amounts: { totalCentavos: 150_000 }, corrections: [{ id: "correction" }] };
  const source = { id: "trip-1", state: "confirmed" };
  const cases: [BillingIntent, Partial<Record<keyof BillingContext, unknown>>][] = [
    [ENTRIES.charge.intent, { source }],
    [ENTRIES.correction.intent, { source, charge: { id: "charge", tripId: "trip-1", version: 2, current } }],
    [ENTRIES.receipt.intent, {}],
    [ENTRIES.application.intent, {}],
    [ENTRIES.refund.intent, { receipt: { id: "receipt", unapplied: 90_000 } }],
    [
      { kind: "record-refund", sourceId: part("deposit") },
      { receipt: { id: part("deposit"), unapplied: 10_000 } },
    ],
    [ENTRIES.opening.intent, { hasHistory: true }],
    [ENTRIES.writeoff.intent, { charge: { id: "charge", current } }],
    [
      { kind: "record-writeoff", sourceId: part("debt") },
      { charge: { id: part("debt"), tripId: "", version: 1, current: null } },
    ],
    [
      ENTRIES.reversal.intent,
      { charge: { id: "charge" }, reversal: { id: "writeoff", activeCentavos: 40_000 } },
    ],
  ];
  // Five entries make revision 5. The references name the deposit, the credit and the receipt,
  // since these are money paid in. The debt part is owed and so is no receipt.
  for (const [intent, filled] of cases) {
    expect(await reads.context(intent)).toMatchObject({
      ...NOTHING,
      intent,
      revision: 5,
      customer,
      settlement: { received: 90_000 },
      cutoverDate: "2027-02-28",
      references: { [part("deposit")]: "L 12 · deposit", [part("credit")]: "L 12 · credit", receipt: "OR 1" },
      ...filled,
    });
  }
});

test("an id of something else is nobody's to bill", async () => {
  // The reversal is entered too, so that the write-off has nothing active left and taking it back
  // again is a conflict.
  const { reads, enter, changeCustomer } = await createBilledCompany();
  await enter("opening", "charge", "receipt", "writeoff", "reversal");
  // Ids of the right form but the wrong part are included: a credit can't be refunded, a deposit
  // can't be written off, and a debt has no charge sheet to correct. The last intent has no source
  // id and already fails when it is parsed.
  const refused: [BillingIntent, string][] = [
    [{ kind: "record-charges", sourceId: "trip-2" }, "conflict"],
    [{ kind: "correct-charges", sourceId: part("debt") }, "forbidden"],
    [{ kind: "record-customer-receipt", sourceId: "site-1" }, "forbidden"],
    [{ kind: "record-refund", sourceId: part("credit") }, "forbidden"],
    [{ kind: "record-refund", sourceId: "charge" }, "forbidden"],
    [{ kind: "record-opening", sourceId: "customer-1", target: "driver" }, "conflict"],
    [{ kind: "record-writeoff", sourceId: part("deposit") }, "forbidden"],
    [{ kind: "reverse-writeoff", sourceId: "receipt" }, "forbidden"],
    [{ kind: "reverse-writeoff", sourceId: "writeoff" }, "conflict"],
    [{ kind: "reverse-writeoff" } as BillingIntent, "invalid_request"],
  ];
  for (const [intent, reason] of refused) await expect(reads.context(intent)).rejects.toThrow(reason);
  // The same intent is answered while the customer is active, so the refusal comes from the
  // archiving alone.
  await changeCustomer({ status: "archived" });
  await expect(reads.context(ENTRIES.receipt.intent)).rejects.toThrow("conflict");
});

test.each(["receipts", "charges", "writeOffs"] as const)(
  "an account with more %s than are loaded is not shown",
  async (list) => {
    const { deps, enter } = await createBilledCompany();
    await enter("charge", "receipt", "writeoff");
    const contextWith = (most: number) => {
      const settlement = { ...SAMPLE_FIELD_LIMITS.settlement, [list]: most };
      const reads = createFieldBillingReads({ ...deps, limits: { ...SAMPLE_FIELD_LIMITS, settlement } });
      return reads.context(ENTRIES.receipt.intent);
    };
    // Each list holds exactly one record here. A limit of 1 is reached but not passed, while 0 is
    // passed, which pins the comparison as "at most".
    await contextWith(1);
    await expect(contextWith(0)).rejects.toThrow("unavailable");
  },
);

test("a preview tells what it was judged against, and changes with it", async () => {
  const { reads, request, changeCustomer, seat } = await createBilledCompany();
  const receipt = await request("receipt");
  const preview = await reads.preview(receipt);
  expect(preview).toMatchObject({
    bytes: expect.stringMatching(/^\{"command":\{"amountPesos":"900",/),
    sourceFingerprint: expect.stringMatching(/^[0-9a-f]{64}$/),
    view: "customer",
    label: customer.label,
    before: { received: 0 },
    after: { received: 90_000 },
  });
  expect(await reads.preview(await request("custody"))).toMatchObject({
    view: "driver",
    label: "Ramon Cruz",
  });
  expect(await reads.preview(await request("charge"))).toMatchObject({ label: customer.label });

  // A new label changes no amount, so before and after stay equal while the fingerprint has to
  // differ.
  await changeCustomer({ label: "Santos & Sons" });
  const renamed = await reads.preview(receipt);
  expect(renamed).toMatchObject({ label: "Santos & Sons", before: preview.before, after: preview.after });
  // The customer keeps the new label here, so the third fingerprint can differ from the second
  // only through the actor.
  seat(office);
  const { sourceFingerprint } = await reads.preview(receipt);
  const seen = [preview.sourceFingerprint, renamed.sourceFingerprint, sourceFingerprint];
  expect(new Set(seen).size).toBe(3);
});

test("what the book would refuse is not previewed, nor what it has passed by", async () => {
  // The refusal by the book's rules is also logged. The spy keeps it out of the test output and
  // lets the test count it.
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  const { reads, request, enter, send } = await createBilledCompany();
  await enter("charge", "receipt");
  const tooMuch = { ...ENTRIES.application.entered, total: "5000" };
  const application = await request("application", { entered: tooMuch });
  await expect(reads.preview(application)).rejects.toThrow("invalid_request");
  expect(warn).toHaveBeenCalledOnce();

  const refund = await request("refund");
  await send(refund);
  // Once the refund is posted, the book has moved past the revision that the request expects.
  await expect(reads.preview(refund)).rejects.toThrow("conflict");
  // This command is built on the current revision, so the id already used by the refund is what
  // makes it a conflict.
  const { command } = await request("writeoff");
  const taken = { ...refund, command: { ...command, requestId: "refund" } };
  await expect(reads.preview(taken)).rejects.toThrow("conflict");
  // The refund is stale as well, but the company is compared before the revision, hence
  // "forbidden".
  await expect(reads.preview({ ...refund, companyId: "south" })).rejects.toThrow("forbidden");
});

test("the directory offers whom and what can be billed", async () => {
  const { reads, deps, desk, enter, changeCustomer } = await createBilledCompany();
  const trip = { id: "trip-1", label: "trip-1 · customer-1 label" };
  expect(await reads.directory()).toEqual({
    customers: [{ id: "customer-1", label: customer.label, active: true }],
    drivers: [{ id: driver.userId, label: "Ramon Cruz" }],
    trips: [{ ...trip, chargeId: null, billable: true }],
  });
  // The charge gives the trip its charge id, and the archiving makes it unbillable. Both still
  // appear in the directory.
  await enter("charge");
  await changeCustomer({ status: "archived" });
  expect(await reads.directory()).toMatchObject({
    customers: [{ active: false }],
    trips: [{ ...trip, chargeId: "charge", billable: false }],
  });

  // One trip against a limit of 0, and then 51 drivers, make the whole directory unavailable
  // instead of cutting it short.
  const limits = { ...SAMPLE_FIELD_LIMITS, trips: 0 };
  await expect(createFieldBillingReads({ ...deps, limits }).directory()).rejects.toThrow("unavailable");
  desk.drivers = Array.from({ length: 51 }, (_, n) => cashDriver({ id: `driver-${n}` }));
  await expect(reads.directory()).rejects.toThrow("unavailable");
  desk.drivers = [cashDriver({ active: false })];
  await expect(reads.directory()).rejects.toThrow("conflict");
});

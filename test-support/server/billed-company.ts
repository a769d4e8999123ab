/*
 * Sets up a company with an approved delivery and drives its billing services with ready-made
 * entries. An entry name is turned into a filled-in draft, then into a request built on the
 * current billing context, and finally sent as JSON under the lease of whoever is seated. Entries
 * refer to one another by request id, so those that build on others have to be posted after them.
 */
import type { BillingIntent } from "../../src/field-protocol/billing-context";
import {
  buildBillingRequest,
  changeBillingDraft,
  emptyBillingDraft,
  type BillingPatch,
} from "../../src/field-protocol/billing-draft";
import { json, type SendMode } from "../../src/field-protocol/checks";
import type { SetupDefinition } from "../../src/field-protocol/dispatch/setup-records";
import { seal } from "../../src/field-protocol/sealed-row";
import { createFieldBillingReads } from "../../src/field-server/money/billing-reads";
import { createFieldBillingService } from "../../src/field-server/money/billing-service";
import type { FinancialRequest } from "../../src/money-book/messages/financial-request";
import { record } from "../records/dispatch";
import { deliveryClaim, digest, memoryIntake, photo, reviewOf, sealed } from "../records/field";
import { COMPANY, driver, office, owner } from "../records/money";
import { createMoneyServices } from "./money-services";

/** What the office enters for a billing request, and the id that the request is to have. */
export interface BillingEntry {
  /**
   * Defaults to the name of the entry, which is how `correction` finds "charge" and `reversal`
   * finds "writeoff". A test that changes it has to change the entries that refer to it as well.
   */
  requestId: string;
  intent: BillingIntent;
  entered: BillingPatch;
}

const payment = { date: "2027-03-01", method: "cash", note: "Counted" };
/**
 * Dated the day before `payment`, so the opening balances come before the money that is received
 * and refunded.
 */
const balances = { date: "2027-02-28", note: "Agreed" };

/** One entry of each kind, for one customer's account and one driver's cash. */
export const ENTRIES = {
  opening: {
    intent: { kind: "record-opening", sourceId: "customer-1", target: "customer" },
    entered: { ...balances, debt: "500", deposit: "100", credit: "50", reference: "L 12" },
  },
  custody: {
    intent: { kind: "record-opening", sourceId: driver.userId, target: "driver" },
    entered: { ...balances, custody: "1000", reference: "L 13" },
  },
  /** ₱1,000 for each line of the delivery. */
  charge: {
    intent: { kind: "record-charges", sourceId: "trip-1" },
    entered: { rates: { "line-1": "100", "line-2": "200" }, mode: "included", note: "Agreed" },
  },
  /** ₱500 less. */
  correction: {
    intent: { kind: "correct-charges", sourceId: "charge" },
    entered: { rates: { "line-1": "100", "line-2": "100" }, mode: "included", note: "Agreed" },
  },
  receipt: {
    intent: { kind: "record-customer-receipt", sourceId: "customer-1" },
    entered: { ...payment, amount: "900", reference: "OR 1" },
  },
  application: {
    intent: { kind: "allocate-receipt", sourceId: "customer-1" },
    entered: { receiptId: "receipt", chargeId: "charge", total: "600", note: "Agreed" },
  },
  refund: {
    intent: { kind: "record-refund", sourceId: "receipt" },
    entered: { ...payment, total: "300", reference: "RF 1" },
  },
  writeoff: {
    intent: { kind: "record-writeoff", sourceId: "charge" },
    entered: { total: "400", reference: "WO 1", reason: "Agreed" },
  },
  reversal: {
    intent: { kind: "reverse-writeoff", sourceId: "writeoff" },
    entered: { reference: "WO 2", reason: "Agreed" },
  },
} satisfies Record<string, Omit<BillingEntry, "requestId">>;
export type EntryName = keyof typeof ENTRIES;

/**
 * A company whose one trip was delivered in full, reported with a photo and approved, and its billing services. The
 * owner is signed in, until a test seats somebody else.
 */
export async function createBilledCompany(options: Parameters<typeof createMoneyServices>[0] = {}) {
  const made = await createMoneyServices(options);
  const { server, deps, desk, seat, database } = made;
  const intake = memoryIntake(server);
  // The claim below is made from this download, so the driver has to fetch the trip before
  // reporting on it.
  const [download] = await intake.download(COMPANY, driver.userId);
  await intake.intake(COMPANY, driver.userId, sealed(deliveryClaim(download!)), "post");
  // The office opens the photo and waits for it to load before its review is posted.
  const proof = await intake.openProof(COMPANY, office.userId, "report-1", photo(1).id);
  await proof.loaded();
  await intake.review(office.userId, reviewOf(), "post");
  // Changes the seated user for everything that follows, since `send` takes the user and token
  // from the desk's lease.
  seat(owner);
  const service = createFieldBillingService(deps);
  const reads = createFieldBillingReads(deps);

  /** Fills in the form of an entry, as the phone does. */
  async function request(name: EntryName, changes: Partial<BillingEntry> = {}): Promise<FinancialRequest> {
    // Changes replace `intent` or `entered` as a whole: to alter one amount, a test spreads the
    // entry's other fields in too.
    const { requestId, intent, entered }: BillingEntry = { requestId: name, ...ENTRIES[name], ...changes };
    const draft = changeBillingDraft(emptyBillingDraft(intent.kind), entered);
    // Kinds of draft differ in the name of their confirmation. The draft itself tells which one it
    // has, and that one is ticked after the fields are filled in, as the last change before
    // building.
    const mark = "reviewed" in draft ? { reviewed: true } : { verified: true };
    return buildBillingRequest(
      COMPANY,
      await reads.context(intent),
      changeBillingDraft(draft, mark),
      requestId,
    );
  }

  // The lease is read at each call, so a new `seat` counts from the next send. With nobody seated
  // this throws. `sender` lets the same request go through another service.
  function send(wanted: FinancialRequest, mode: SendMode = "post", sender = service) {
    const { userId, token } = desk.lease!;
    return sender.send(json(wanted), userId, token, mode);
  }

  return {
    ...made,
    service,
    reads,
    request,
    send,
    /** Posts these entries, one after another. */
    async enter(...names: readonly EntryName[]) {
      // Each request is built only after the one before has been posted, because its context is
      // read from the stored books. For example, charge, correction, receipt and application bring
      // 10 × 100 + 5 × 200 = 2,000 down to 1,500, then settle 600 of it from a receipt of 900,
      // which leaves the 300 that `refund` returns.
      for (const name of names) await send(await request(name));
    },
    /** Changes the customer in the company's setup list. */
    async changeCustomer(changes: Partial<SetupDefinition>) {
      // The payload and its digest are made together and stored together, so the row stays
      // consistent. Each call starts from the sample record and not from the stored row, so
      // changes from an earlier call are not carried over.
      const { payload, sha256 } = await seal(record("customer-1", changes), digest);
      await database.execute("UPDATE field_setup_records SET payload=?,sha256=? WHERE id='customer-1'", [
        payload,
        sha256,
      ]);
    },
  };
}

import { frozenCopy } from "../../basics/records";
import {
  parseBillingIntent,
  type BillingContext,
  type BillingIntent,
} from "../../field-protocol/billing-context";
import { SAMPLE_FIELD_LIMITS, type FieldLimits } from "../../field-protocol/limits";
import { authorizeFinancial } from "../../money-book/admission";
import { companyOf, type BookState } from "../../money-book/book/book-state";
import { effectiveChargeReviewOf } from "../../money-book/charges/effective-charge";
import { requireFinancial } from "../../money-book/financial-error";
import type { FinancialKind } from "../../money-book/messages/financial-request";
import { isEventOf } from "../../money-book/model/events";
import type { ChargeSource, CustomerFacts, DriverFacts } from "../../money-book/model/snapshots";
import type { CustomerSettlement } from "../../money-book/views/customer-settlement";
import type { CompanySessionLease } from "../../session/company-session";
import type { FieldFinancialSnapshot, FieldMoneyPort } from "../ports";
import type { BillingSources } from "./billing-sources";
import { readCustomerSettlement } from "./customer-ledger";

/** Where the subject of an intent is looked up. */
interface Lookups {
  /** Holds the records that the intent's source id can name. */
  book: BookState;
  sources: BillingSources;
}

/** What an intent turns out to be about. */
interface Subject {
  customerId?: string;
  driver?: DriverFacts;
  source?: ChargeSource;
  /** The charge that is corrected or written off. */
  chargeId?: string;
  /** The receipt that is refunded. */
  receiptId?: string;
  /** The write-off that is taken back. */
  writeOffId?: string;
}

type FindSubject = (lookups: Lookups, intent: BillingIntent) => Subject | Promise<Subject>;

const ofCustomer: FindSubject = (_lookups, { sourceId }) => ({ customerId: sourceId });

/** What the source id names for each kind. An id of anything else is "forbidden". */
const SUBJECTS: Readonly<Record<FinancialKind, FindSubject>> = {
  async "record-charges"({ sources }, { sourceId }) {
    const source = await sources.chargeTrip(sourceId);
    return { source, customerId: source.customer.id };
  },
  async "correct-charges"({ book, sources }, { sourceId }) {
    const charge = book.entity("charge", sourceId);
    requireFinancial(charge, "forbidden");
    const source = await sources.chargeTrip(charge.tripId);
    return { source, customerId: charge.source.customer.id, chargeId: sourceId };
  },
  "record-customer-receipt": ofCustomer,
  "allocate-receipt": ofCustomer,
  "record-refund"({ book }, { sourceId }) {
    const receipt = book.entity("receipt", sourceId);
    const opening = book.entity("opening-source", sourceId);
    // Of an opening balance, only the deposit can be paid back, and not the credit.
    requireFinancial(receipt || opening?.part === "deposit", "forbidden");
    return { customerId: receipt?.customer.id ?? opening!.customerId, receiptId: sourceId };
  },
  "record-opening": (lookups, intent) =>
    "target" in intent && intent.target === "driver"
      ? { driver: lookups.sources.driver(intent.sourceId) }
      : ofCustomer(lookups, intent),
  "record-writeoff"({ book }, { sourceId }) {
    const charge = book.entity("charge", sourceId);
    const opening = book.entity("opening-source", sourceId);
    requireFinancial(charge || opening?.part === "debt", "forbidden");
    return { customerId: charge?.source.customer.id ?? opening!.customerId, chargeId: sourceId };
  },
  "reverse-writeoff"({ book }, { sourceId }) {
    const event = book.event(sourceId)?.event;
    requireFinancial(event && isEventOf(event, "record-writeoff"), "forbidden");
    const { customerId, chargeId } = event.command;
    return { customerId, chargeId, writeOffId: sourceId };
  },
};

/** All that the form of an intent shows, and that its request refers to. */
export async function fieldBillingContext(
  { money }: FieldFinancialSnapshot,
  lease: CompanySessionLease,
  sources: BillingSources,
  wanted: unknown,
  { settlement: most }: FieldLimits = SAMPLE_FIELD_LIMITS,
): Promise<BillingContext> {
  const intent = parseBillingIntent(wanted);
  authorizeFinancial(lease, money.companyId, intent);
  const { role } = lease;
  requireFinancial(role !== "driver", "forbidden");
  const opened = "target" in intent ? `${intent.target}/${intent.sourceId}` : null;
  const book = await money.state((reads) => {
    reads.event(intent.sourceId);
    for (const kind of ["charge", "receipt", "opening-source"] as const) reads.entity(kind, intent.sourceId);
    if (opened) for (const kind of HISTORY) reads.key(kind, opened);
  });
  const subject = await SUBJECTS[intent.kind]({ book, sources }, intent);
  const { customerId, source = null, driver = null } = subject;
  const customer = customerId ? sources.customer(customerId) : null;
  const account = customer && (await accountOf(money, lease, customer, subject, most));
  return frozenCopy({
    intent,
    revision: money.revision,
    role,
    source,
    customer,
    driver,
    cutoverDate: book.head().cutover?.date ?? null,
    ...(opened && { hasHistory: HISTORY.some((kind) => book.key(kind, opened) !== null) }),
    ...(account ?? { settlement: null, charge: null, receipt: null, reversal: null, references: {} }),
  });
}

/** What an opening balance must come before: another one, and all other money records of the same person. */
const HISTORY = ["opening-of", "activity"] as const;

/** Where a customer's money came from: a receipt, or an opening balance. */
const PAID_IN = ["receipt", "opening-source"] as const;

/** The customer's settlement, and what the intent is about within it. */
async function accountOf(
  money: FieldMoneyPort,
  lease: CompanySessionLease,
  customer: CustomerFacts,
  { chargeId, receiptId, writeOffId }: Subject,
  most: FieldLimits["settlement"],
): Promise<Pick<BillingContext, "settlement" | "charge" | "receipt" | "reversal" | "references">> {
  const settlement = await readCustomerSettlement(money, lease, customer);
  const { receipts, charges, writeOffs } = settlement;
  requireFinancial(
    receipts.length <= most.receipts && charges.length <= most.charges && writeOffs.length <= most.writeOffs,
    "unavailable",
  );
  const receipt = receiptId ? receipts.find(({ id }) => id === receiptId) : null;
  requireFinancial(receipt !== undefined, "forbidden");
  const reversal = writeOffId ? writeOffs.find(({ id }) => id === writeOffId) : null;
  // A write-off that was taken back in full can't be taken back again.
  requireFinancial(reversal === null || (reversal && reversal.activeCentavos > 0), "conflict");
  const book = await money.state((reads) => {
    for (const { id } of receipts) for (const kind of PAID_IN) reads.entity(kind, id);
    if (!chargeId) return;
    reads.entity("charge", chargeId);
    for (const id of reads.children("correction", chargeId)) reads.entity("correction", id);
  });
  return {
    settlement,
    charge: chargeId ? chargeOf(book, settlement, chargeId) : null,
    receipt,
    reversal,
    references: Object.fromEntries(receipts.map(({ id }) => [id, referenceOf(book, id)])),
  };
}

function chargeOf(
  book: BookState,
  { charges }: CustomerSettlement,
  chargeId: string,
): BillingContext["charge"] {
  const owed = charges.find(({ id }) => id === chargeId);
  requireFinancial(owed, "forbidden");
  const { id, tripId, version } = owed;
  const charge = book.entity("charge", id);
  // A debt from an opening balance has no charge sheet.
  if (!charge) return { id, tripId, version, current: null };
  const corrections = book.children("correction", id).map((place) => book.entity("correction", place)!);
  return { id, tripId, version, current: effectiveChargeReviewOf(companyOf(book), charge, corrections) };
}

/** The reference that people know a receipt by. All parts of an opening balance share one, so the part is added. */
function referenceOf(book: BookState, receiptId: string): string {
  const receipt = book.entity("receipt", receiptId);
  if (receipt) return receipt.command.reference;
  const opening = book.entity("opening-source", receiptId);
  requireFinancial(opening, "unavailable");
  return `${opening.event.command.reference} · ${opening.part}`;
}

/*
 * Keeps what is entered for a billing command and turns it into a request. A draft starts in
 * emptyBillingDraft, is replaced by a new one at each changeBillingDraft, and ends in
 * buildBillingRequest, which joins the entries to ids and versions from the context. FORMS serves
 * both ends: its empty forms start the drafts and are what edits are held against, and its
 * `members` functions rename the fields for the command. Amounts remain text throughout, and
 * incomplete ones are left for parseFinancialRequest to refuse.
 */
import { frozenCopy, isRecord } from "../basics/records";
import { isTextUpTo } from "../basics/texts";
import { requireFinancial } from "../money-book/financial-error";
import { financialId } from "../money-book/identifier";
import {
  parseFinancialRequest,
  type FinancialCommand,
  type FinancialKind,
  type FinancialRequest,
} from "../money-book/messages/financial-request";
import type { CommandTypes, HaulingMode, PaymentMethod, RateSheet } from "../money-book/model/commands";
import type { ChargeSource } from "../money-book/model/snapshots";
import type { BillingContext } from "./billing-context";
import { editEntries } from "./entries";

/**
 * Serves a first charge and its correction alike; for a correction, `note` is sent as the reason.
 */
export interface ChargeFields {
  /** The rate of each delivered line, by the line's id. */
  rates: Readonly<Record<string, string>>;
  /** How hauling is charged. */
  mode: HaulingMode | null;
  hauling: string;
  note: string;
  reviewed: boolean;
}

export interface ReceiptFields {
  amount: string;
  date: string;
  method: PaymentMethod | null;
  reference: string;
  note: string;
  verified: boolean;
}

interface WriteOffFields {
  /**
   * Left out of the command when a write-off is reversed.
   */
  total: string;
  reference: string;
  reason: string;
  verified: boolean;
}

/** What the office enters for each kind, exactly as entered. */
export interface BillingFields {
  "record-charges": ChargeFields;
  "correct-charges": ChargeFields;
  "record-customer-receipt": ReceiptFields;
  "allocate-receipt": { receiptId: string; chargeId: string; total: string; note: string; reviewed: boolean };
  "record-refund": Omit<ReceiptFields, "amount"> & { total: string };
  "record-opening": {
    date: string;
    debt: string;
    deposit: string;
    credit: string;
    /**
     * Sent for a driver alone, as debt, deposit and credit are for a customer alone.
     */
    custody: string;
    reference: string;
    note: string;
    verified: boolean;
  };
  "record-writeoff": WriteOffFields;
  "reverse-writeoff": WriteOffFields;
}

/**
 * Maps over the kinds and then indexes, which gives a union where `kind` determines the other
 * fields. A plain intersection over several kinds would lose that link.
 */
type DraftOf<Kind extends FinancialKind> = {
  [Each in Kind]: Readonly<{ kind: Each } & BillingFields[Each]>;
}[Kind];
export type BillingDraft = DraftOf<FinancialKind>;
/**
 * Carries no `kind`, so the type can't tell which form a patch belongs to; that is left to run
 * time.
 */
export type BillingPatch = { [Kind in FinancialKind]: Partial<BillingFields[Kind]> }[FinancialKind];

/** One kind of billing: its empty form, and the members of its command beside those that every kind has. */
interface BillingForm<Kind extends FinancialKind> {
  empty: BillingFields[Kind];
  /** The rest of the command. Missing and malformed entries stay in it: the request's own check refuses them. */
  members(draft: BillingFields[Kind], context: BillingContext): Members<CommandTypes[Kind]>;
}

/**
 * The condition is true for any type and is there to distribute over a union. Otherwise `keyof`
 * would see only the keys that all variants share. The values are unknown because they are not
 * checked yet.
 */
type Members<Command> = Command extends unknown
  ? Record<Exclude<keyof Command, "kind" | "requestId" | "expectedRevision">, unknown>
  : never;

/**
 * Two forms share this object, and the copy that emptyBillingEntries makes is shallow, so `rates`
 * must not be changed in place.
 */
const CHARGES: ChargeFields = { rates: {}, mode: null, hauling: "", note: "", reviewed: false };
const PAYMENT = { date: "", method: null, reference: "", note: "", verified: false };
const WRITE_OFF: WriteOffFields = { total: "", reference: "", reason: "", verified: false };

const FORMS: { readonly [Kind in FinancialKind]: BillingForm<Kind> } = {
  "record-charges": {
    empty: CHARGES,
    // rateSheet comes first and refuses a missing source, so the version after it is read from a
    // source that exists.
    members: (draft, context) => ({
      ...rateSheet(draft, context),
      expectedTripVersion: context.source?.version,
      note: draft.note,
    }),
  },
  "correct-charges": {
    empty: CHARGES,
    // The expected version is that of the charge, where a first charge names that of the trip.
    members: (draft, context) => ({
      ...rateSheet(draft, context),
      chargeId: context.charge?.id,
      expectedVersion: context.charge?.version,
      reason: draft.note,
    }),
  },
  "record-customer-receipt": {
    empty: { amount: "", ...PAYMENT },
    members: ({ amount, date, ...entered }, { customer }) => ({
      ...entered,
      customerId: customer?.id,
      amountPesos: amount,
      receivedDate: date,
    }),
  },
  "allocate-receipt": {
    empty: { receiptId: "", chargeId: "", total: "", note: "", reviewed: false },
    members({ total, ...entered }, { customer, settlement }) {
      // An unknown charge is not refused here, but leaves the version undefined for the request's
      // check to refuse.
      const charge = settlement?.charges.find(({ id }) => id === entered.chargeId);
      // The receipt needs its own test: the command carries only its id, and a well-formed id of a
      // foreign receipt would show no gap.
      requireFinancial(
        settlement?.receipts.some(({ id }) => id === entered.receiptId),
        "invalid_request",
      );
      return {
        ...entered,
        customerId: customer?.id,
        expectedChargeVersion: charge?.version,
        totalAppliedPesos: total,
      };
    },
  },
  "record-refund": {
    empty: { total: "", ...PAYMENT },
    // `note` is taken out of the rest because it is sent as `reason`; left in, it would be sent
    // under both names.
    members: ({ total, date, note, ...entered }, { customer, receipt }) => ({
      ...entered,
      customerId: customer?.id,
      receiptId: receipt?.id,
      totalRefundedPesos: total,
      paidDate: date,
      reason: note,
    }),
  },
  "record-opening": {
    empty: {
      date: "",
      debt: "",
      deposit: "",
      credit: "",
      custody: "",
      reference: "",
      note: "",
      verified: false,
    },
    members({ date, debt, deposit, credit, custody, ...entered }, { intent, customer, driver }) {
      const opening = { ...entered, cutoverDate: date };
      // Only an opening intent has a target, so `in` must narrow the type first. Amounts of the
      // other target are dropped: with a debt of 5 and a custody of 10, a driver's command carries
      // the 10 alone.
      return "target" in intent && intent.target === "driver"
        ? { ...opening, target: "driver", driverId: driver?.id, custodyPesos: custody }
        : {
            ...opening,
            target: "customer",
            customerId: customer?.id,
            debtPesos: debt,
            depositPesos: deposit,
            creditPesos: credit,
          };
    },
  },
  "record-writeoff": {
    empty: WRITE_OFF,
    members: ({ total, ...entered }, context) => ({
      ...entered,
      ...writtenOffCharge(context),
      totalWrittenOffPesos: total,
    }),
  },
  "reverse-writeoff": {
    empty: WRITE_OFF,
    // Pulls out `total` only to keep it from being spread into the command.
    members: ({ total: _total, ...entered }, context) => ({
      ...entered,
      ...writtenOffCharge(context),
      writeOffId: context.reversal?.id,
    }),
  },
};

/**
 * Limits the length of the text, not the amount; whether it is a number is not asked here.
 */
const LONGEST_RATE = 18;
const MOST_RATES = 50;

/** What a form of this kind holds before anything is entered. */
export const emptyBillingEntries = <Kind extends FinancialKind>(
  kind: Kind,
): Readonly<BillingFields[Kind]> => ({
  ...FORMS[kind].empty,
});

/** A new form of this kind, or undefined when the kind is none of billing. */
export function emptyBillingDraft<Kind extends FinancialKind>(kind: Kind): DraftOf<Kind>;
/**
 * For a kind that is only known as a string, the caller must expect undefined.
 */
export function emptyBillingDraft(kind: string): BillingDraft | undefined;
export function emptyBillingDraft(kind: string): BillingDraft | undefined {
  // Must come before the lookup. An inherited name such as "toString" would be found on FORMS and
  // yield a draft with a kind but no fields.
  if (!Object.hasOwn(FORMS, kind)) return undefined;
  return frozenCopy({ kind, ...FORMS[kind as FinancialKind].empty }) as BillingDraft;
}

export function changeBillingDraft<Draft extends BillingDraft>(draft: Draft, patch: BillingPatch): Draft {
  // The cast selects the overload that admits undefined, which is what a kind outside FORMS passes
  // on.
  return editEntries(draft, patch, emptyBillingDraft(draft.kind as string), requireRates);
}

/** Makes the request that the office confirms: what it entered, about the records that the server showed it. */
export function buildBillingRequest(
  companyId: string,
  context: BillingContext,
  draft: BillingDraft,
  requestId: string,
): FinancialRequest {
  // The entries that were let through so far are checked here, so a caller of enteredCommand alone
  // goes without this check.
  return parseFinancialRequest({
    protocol: 1,
    companyId,
    command: enteredCommand(context, draft, requestId),
  });
}

/** The command with all entries as they are, even if they are missing or malformed. */
export function enteredCommand(
  context: BillingContext,
  draft: BillingDraft,
  requestId: string,
): FinancialCommand {
  const { kind, ...entered } = draft;
  // The kinds must agree because some forms have equal fields, and a wrong one would otherwise
  // build a command without notice.
  requireFinancial(kind === context.intent.kind && Object.hasOwn(FORMS, kind), "invalid_request");
  const { members } = FORMS[kind] as BillingForm<FinancialKind>;
  // Names the revision at which the context was read. The type of `members` excludes the three
  // names before it, so they are not overwritten.
  const command = { kind, requestId, expectedRevision: context.revision, ...members(entered, context) };
  return command as unknown as FinancialCommand;
}

function requireRates(rates: unknown): void {
  // The count is tested before the loop, so an oversized record is refused without going through
  // its entries.
  requireFinancial(isRecord(rates) && Object.keys(rates).length <= MOST_RATES, "invalid_request");
  for (const [lineId, rate] of Object.entries(rates)) {
    financialId(lineId);
    requireFinancial(isTextUpTo(rate, LONGEST_RATE), "invalid_request");
  }
}

function rateSheet(draft: ChargeFields, { source }: BillingContext) {
  // rateSheetOf walks the lines of the delivery and would silently lose any other rate, so a
  // foreign line is refused here. With line-1 and line-2 delivered, a rate for line-3 is refused,
  // while a missing one for line-2 passes as empty text.
  requireFinancial(
    source && Object.keys(draft.rates).every((lineId) => source.lines.some(({ id }) => id === lineId)),
    "invalid_request",
  );
  // The mode may still be null; the cast hands it on for the request's check.
  return rateSheetOf(draft, draft.mode as HaulingMode, source);
}

/** One rate for each delivered line, in the order of the delivery. One that was not entered is left empty. */
export function rateSheetOf(
  { rates, hauling, reviewed }: ChargeFields,
  mode: HaulingMode,
  { id: tripId, lines }: ChargeSource,
): RateSheet & { tripId: string } {
  // Hauling that was typed before the mode changed stays in the draft but is not sent: 75 counts
  // only under "separate".
  return {
    tripId,
    rates: lines.map(({ id }) => ({ sourceLineId: id, ratePesos: rates[id] ?? "" })),
    haulingMode: mode,
    haulingPesos: mode === "separate" ? hauling : "0",
    reviewed,
  };
}

/**
 * The ids come from the context and not from the draft, so entries can't point a write-off at
 * another charge.
 */
function writtenOffCharge({ customer, charge }: BillingContext) {
  return { customerId: customer?.id, chargeId: charge?.id, expectedChargeVersion: charge?.version };
}

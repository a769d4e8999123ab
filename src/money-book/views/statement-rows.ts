/*
 * Turns the records of customers' money and drivers' cash into statement rows of one common shape.
 * Each mapper builds its rows from what it is handed and looks nothing up; most give one row for
 * one record, while an opening event is spread over three. Selecting, ordering and access checks
 * are left to the caller. The customer rows are later sorted by finding the event of each sourceId
 * in the journal, so sourceId must name a posted request, while id only has to tell rows apart.
 */
import type { RecordOpening } from "../model/commands";
import type { MoneyEvent } from "../model/events";
import type {
  ApplicationRelease,
  CashEntry,
  ChargeCorrection,
  ChargeRecord,
  CustomerReceipt,
  Fund,
  OpeningPart,
  ReceiptApplication,
  Refund,
  WriteOff,
  WriteOffReversal,
} from "../model/records";
import type { Centavos } from "../money";

/** One line of a statement. A member without a value is left out. */
export interface StatementRow {
  /**
   * Customer rows join the record's id with a word for its kind or part, as in "refund:refund-1",
   * so records of different kinds can't clash within a statement even if their ids are equal.
   */
  id: string;
  kind:
    | "charge"
    | "correction"
    | "receipt"
    | "application"
    | "release"
    | "refund"
    | `opening-${OpeningPart}`
    | "writeoff"
    | "writeoff-reversal"
    | CashEntry["action"];
  /** Negative only for a correction that lowers a charge. */
  amountCentavos: Centavos;
  at: string;
  by: string;
  reference: string;
  /** The request that the row came from. */
  sourceId: string;
  /** The date on the paper that the row is about. */
  businessDate?: string;
  method?: Fund["method"];
  /**
   * Empty rather than missing when nothing is related. The order is fixed for each kind of row: a
   * release names the allocation, then the receipt, then the charge.
   */
  relatedIds: readonly string[];
  reason?: string;
  /** The next three are for a driver's cash alone. */
  cashDelta?: Centavos;
  /**
   * The balance by the book, which a count doesn't change: with 200,000 on the book and 190,000
   * counted, the row has a delta of 0, a difference of -10,000 and still 200,000 here.
   */
  cashBalanceAfter?: Centavos;
  countDifference?: Centavos;
}

/** How each kind of a customer's records reads on their statement. */
export const customerRows = Object.freeze({
  // Shows the total as it was first charged. A later correction gets a row of its own and leaves
  // this one as it is.
  charge: ({ id, tripId, totalCentavos, source, at, by }: ChargeRecord): StatementRow => ({
    id: `charge:${id}`,
    kind: "charge",
    amountCentavos: totalCentavos,
    at,
    by,
    reference: tripId,
    sourceId: id,
    relatedIds: [tripId, source.report.id],
  }),

  // The amount is the change and not the new total: a charge lowered from 105,000 to 30,000 reads
  // -75,000.
  correction: ({ id, chargeId, tripId, deltaCentavos, at, by }: ChargeCorrection): StatementRow => ({
    id: `correction:${id}`,
    kind: "correction",
    amountCentavos: deltaCentavos,
    at,
    by,
    reference: tripId,
    sourceId: id,
    relatedIds: [chargeId, tripId],
  }),

  receipt: ({ id, command, amountCentavos, sourceCollectionId, at, by }: CustomerReceipt): StatementRow => ({
    id: `receipt:${id}`,
    kind: "receipt",
    amountCentavos,
    at,
    by,
    reference: command.reference,
    sourceId: id,
    businessDate: command.receivedDate,
    method: command.method,
    relatedIds: sourceCollectionId === undefined ? [] : [sourceCollectionId],
  }),

  // The amount is what was applied at posting. Money that a correction gives back later appears as
  // a release and isn't subtracted here.
  application: (application: ReceiptApplication): StatementRow => ({
    id: `application:${application.requestId}`,
    kind: "application",
    amountCentavos: application.amountCentavos,
    at: application.at,
    by: application.by,
    reference: "Payment applied",
    sourceId: application.requestId,
    method: application.method,
    relatedIds: [application.receiptId, application.chargeId],
  }),

  // One correction can release money from several applications, so the row id needs both ids. The
  // sourceId is the correction's alone, which gives these rows the same place in the journal as
  // the correction itself.
  release: (release: ApplicationRelease): StatementRow => ({
    id: `release:${release.correctionId}:${release.allocationId}`,
    kind: "release",
    amountCentavos: release.amountCentavos,
    at: release.at,
    by: release.by,
    reference: "Returned to unapplied balance",
    sourceId: release.correctionId,
    method: release.method,
    relatedIds: [release.allocationId, release.receiptId, release.chargeId],
  }),

  refund: (refund: Refund): StatementRow => ({
    id: `refund:${refund.id}`,
    kind: "refund",
    amountCentavos: refund.amountCentavos,
    at: refund.at,
    by: refund.by,
    reference: refund.reference,
    sourceId: refund.id,
    businessDate: refund.paidDate,
    method: refund.method,
    relatedIds: [refund.receiptId],
  }),

  /** Always three rows, also for a part without money in it. */
  opening: (
    { actor, command, at }: MoneyEvent<RecordOpening>,
    amounts: Readonly<Record<OpeningPart, Centavos>>,
  ): StatementRow[] =>
    (["debt", "deposit", "credit"] as const).map((part) => ({
      id: `${command.requestId}:${part}`,
      kind: `opening-${part}`,
      amountCentavos: amounts[part],
      at,
      by: actor.userId,
      reference: command.reference,
      sourceId: command.requestId,
      businessDate: command.cutoverDate,
      ...(part === "credit" && { method: "noncash" }),
      relatedIds: [],
    })),

  // Only a reversal has a writeOffId, and its presence decides both the kind and the related ids.
  // The amount is copied as it stands for both, so the kind tells which way the money went.
  adjustment: (entry: WriteOff | WriteOffReversal): StatementRow => ({
    id: `adjustment:${entry.id}`,
    kind: "writeOffId" in entry ? "writeoff-reversal" : "writeoff",
    amountCentavos: entry.amountCentavos,
    at: entry.at,
    by: entry.by,
    reference: entry.reference,
    sourceId: entry.id,
    relatedIds: "writeOffId" in entry ? [entry.chargeId, entry.writeOffId] : [entry.chargeId],
    reason: entry.reason,
  }),
});

/** How an entry of a driver's cash reads on their statement. */
export function driverRow(entry: CashEntry): StatementRow {
  // A collection goes before an expense. An entry with neither, such as an advance or a count,
  // gets an empty list of related ids.
  const causeId = entry.collectionId ?? entry.expenseId;
  // The discrepancy is compared with null and not tested for truth, so a count that matched
  // exactly still shows a difference of 0.
  return {
    id: entry.id,
    kind: entry.action,
    amountCentavos: entry.amountCentavos,
    at: entry.at,
    by: entry.by,
    reference: entry.reference,
    sourceId: entry.id,
    businessDate: entry.occurredDate,
    relatedIds: causeId === undefined ? [] : [causeId],
    cashDelta: entry.deltaCentavos,
    cashBalanceAfter: entry.balanceAfter,
    ...(entry.discrepancyCentavos !== null && { countDifference: entry.discrepancyCentavos }),
  };
}

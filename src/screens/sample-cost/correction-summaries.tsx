/*
 * Shows what a correction of a trip's charges would do before it is saved. One part calculates the
 * corrected charges and sets them against the present ones. The other applies the correction's
 * event to a book in advance and lists the customer payments that would become unapplied. Both
 * parts only read and display; neither posts anything.
 */
import { useMemo } from "react";
import { View } from "react-native";
import type { MoneyBook } from "../../money-book/book/money-book";
import { calculateTripCharges, correctionAsReview } from "../../money-book/charges/charge-calculation";
import type { CorrectCharges } from "../../money-book/model/commands";
import type { MoneyEvent } from "../../money-book/model/events";
import type { ApplicationRelease } from "../../money-book/model/records";
import { formatPesos, subtractCentavos, sumCentavos } from "../../money-book/money";
import { openingSource } from "../../money-book/views/openings";
import { receiptSettlement } from "../../money-book/views/settlement";
import type { TripChargeMargin } from "../../money-book/views/trip-margin";
import { Heading, Line, Note } from "../../ui/frames/words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { ChargeAmounts } from "../../ui/kit/money/charge-summaries";
import { bookAfter } from "../sample-workspace/book-after";

/**
 * The margin and the command must belong to the same trip: the command's figures are calculated
 * with the source from the margin's sheet.
 */
export interface CorrectionSummaryProps {
  /** The trip's margin without the correction. */
  margin: TripChargeMargin;
  command: CorrectCharges;
}

/** What a correction would change. */
export function CorrectionSummary({ margin, command }: CorrectionSummaryProps) {
  const { source, tripId } = margin.sheet;
  const before = margin.effectiveCharges.totalCentavos;
  // The correction is put into the form of a review, so it goes through the same calculation as
  // any review of charges. The trip's source supplies what the command itself doesn't carry.
  const amounts = calculateTripCharges(correctionAsReview(command, source), source);
  // The change is the new total less the old one, so a reduction is negative: from 1,000,000 to
  // 950,000 centavos it is -50,000. The version shown is the one that saving would add, so an
  // expected version of 1 reads as "Append version 2".
  return (
    <>
      <Heading small>{`${tripId} · ${source.customer.label}`}</Heading>
      <AmountLine label="Before correction: ">{formatPesos(before)}</AmountLine>
      <ChargeAmounts amounts={amounts} mode={command.haulingMode} />
      <View role="heading" aria-level={2}>
        <AmountLine weight="strong" label="Change in charges: ">
          {formatPesos(subtractCentavos(amounts.totalCentavos, before))}
        </AmountLine>
      </View>
      <Line>{`Correction reason: ${command.reason}`}</Line>
      <Note>
        {`Append version ${command.expectedVersion + 1}. Original quantities, review and earlier corrections remain. Excess applied payments return to their original receipts as unapplied money. No refund or cash movement.`}
      </Note>
    </>
  );
}

/**
 * The event is complete but not yet posted. Its expected revision ties it to one state of the
 * book.
 */
export interface CorrectionReleasePreviewProps {
  book: MoneyBook;
  event: MoneyEvent<CorrectCharges>;
}

/** The customer's payments that a correction would free, and the receipts that they return to. */
export function CorrectionReleasePreview({ book, event }: CorrectionReleasePreviewProps) {
  // The event was made for one revision of the book. At any other, the payments may be applied
  // differently, and the amounts shown might not be those that saving would release.
  const isCurrent = event.command.expectedRevision === book.revision;
  // The hook stands before the early return because React needs the same hooks in the same order
  // at each render. For an outdated event it gives an empty list and skips the calculation.
  const releases = useMemo(() => (isCurrent ? releasesBy(book, event) : []), [isCurrent, book, event]);
  if (!isCurrent) {
    return <Line>Read current records before confirming release effects.</Line>;
  }
  // The heading adds up the lines below it, so the total and the list can't disagree. Lines are
  // keyed by allocation, since one receipt may have been applied more than once and would then
  // appear repeatedly.
  return (
    <>
      <View role="heading" aria-level={2}>
        <AmountLine weight="strong" label="Returns to unapplied: ">
          {formatPesos(sumCentavos(releases.map(({ amountCentavos }) => amountCentavos)))}
        </AmountLine>
      </View>
      {releases.map(({ allocationId, receiptId, method, amountCentavos }) => (
        <AmountLine key={allocationId} label={`${referenceOf(book, receiptId)} · ${METHODS[method]} · `}>
          {formatPesos(amountCentavos)}
        </AmountLine>
      ))}
      <Note>
        Newest applications release first. Original payment method and history are retained; this does not
        refund money.
      </Note>
    </>
  );
}

/**
 * The Record type asks for words for each release method, so a method added to the model fails the
 * type check until it is named here.
 */
const METHODS: Readonly<Record<ApplicationRelease["method"], string>> = {
  noncash: "Noncash credit; not refundable",
  historical: "Historical cash deposit",
  cash: "Cash received",
  bank_transfer: "Bank transfer received",
};

/**
 * Works on the book as it would be with the event in it, and leaves the given book to its owner.
 * The settlement also lists what earlier corrections released. The filter keeps those that carry
 * this event's request id, which serves as the correction's id.
 */
function releasesBy(book: MoneyBook, event: MoneyEvent<CorrectCharges>): readonly ApplicationRelease[] {
  const { releases } = receiptSettlement(bookAfter(book, event));
  return releases.filter(({ correctionId }) => correctionId === event.command.requestId);
}

/**
 * A receipt id can stand for an opening entry or for a customer receipt, so the openings are asked
 * first. The book may have no list of customer receipts at all, hence the optional access.
 */
function referenceOf(book: MoneyBook, receiptId: string): string | undefined {
  const opening = openingSource(book, receiptId);
  const receipt = opening?.event ?? book.customerReceipts?.find(({ id }) => id === receiptId);
  return receipt?.command.reference;
}

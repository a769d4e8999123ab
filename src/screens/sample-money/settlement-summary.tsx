/*
 * Shows one customer's settlement: the balance, a card for each charge, and the histories of
 * payments applied to charges and released from them. The figures arrive worked out in the
 * `CustomerSettlement`; the only sum done here separates the opening debt from the trip charges.
 * Applications and releases refer to receipts, charges and each other by id, so they are joined
 * here with the book and two maps before their cards are drawn. Both histories show their latest
 * entries, followed by a line on how much is shown.
 */
import type { MoneyBook } from "../../money-book/book/money-book";
import type { ApplicationRelease, Fund, ReceiptApplication } from "../../money-book/model/records";
import { formatPesos, subtractCentavos } from "../../money-book/money";
import type { CustomerSettlement, SettledCharge } from "../../money-book/views/customer-settlement";
import { receiptSettlement } from "../../money-book/views/settlement";
import { Card } from "../../ui/frames/card";
import { Heading, Line, Note, Words } from "../../ui/frames/words";
import { latestOf } from "../../ui/kit/latest";
import { chargeName } from "../../ui/kit/money/allocation-form";
import { AmountLine, AmountsLine } from "../../ui/kit/money/amount-line";

export interface SettlementSummaryProps {
  /**
   * The settlement should come from this same book, since the receipts that it names are looked up
   * here. A receipt that isn't found is shown as unavailable.
   */
  book: MoneyBook;
  /** The settlement of one customer in the book. */
  settlement: CustomerSettlement;
}

/** What a customer owes and has paid, and which payment settled what. */
export function SettlementSummary({ book, settlement }: SettlementSummaryProps) {
  const { charges, applications, releases } = settlement;
  const applied = latestOf(applications, "applications. Earlier history retained.");
  // Each release is keyed by its correction and its allocation together, so neither id needs to be
  // unique in the list by itself.
  const released = latestOf(releases, "releases. Earlier history retained.");
  // A release names the application it undoes by `allocationId`, which is that application's
  // `requestId`. The map is built from all applications and not just the latest, so a recent
  // release still finds the note of an old application that is no longer listed.
  const notes = new Map(applications.map(({ requestId, note }) => [requestId, note]));
  // An application whose charge is not in this settlement gets `undefined` from the map, and its
  // card says "Unavailable trip".
  const chargesById = new Map(charges.map((charge) => [charge.id, charge]));
  return (
    <>
      <Totals settlement={settlement} />
      {charges.map((charge) => (
        <ChargeCard key={charge.id} charge={charge} />
      ))}
      <Heading>Payment application history</Heading>
      {applied.latest.map((application) => (
        <ApplicationCard
          key={application.requestId}
          application={application}
          reference={referenceOf(book, application.receiptId)}
          charge={chargesById.get(application.chargeId)}
        />
      ))}
      <Words>{applied.shown}</Words>
      <Heading>Released by charge corrections</Heading>
      {releases.length === 0 && <Words>No payment applications released.</Words>}
      {released.latest.map((release) => (
        <ReleaseCard
          key={`${release.correctionId} ${release.allocationId}`}
          release={release}
          reference={referenceOf(book, release.receiptId)}
          note={notes.get(release.allocationId) ?? ""}
        />
      ))}
      <Words>{released.shown}</Words>
    </>
  );
}

function Totals({ settlement }: { settlement: CustomerSettlement }) {
  // `totalCharges` includes the opening debt, which is taken off again for the trip charges and
  // shown further down. A total of ₱1,500.00 with ₱500.00 of opening debt reads as ₱1,000.00 of
  // trip charges.
  const { totalCharges, openingDebt, openingDeposit, openingCredit } = settlement;
  // What is outstanding and what is unapplied are shown side by side and not set off against each
  // other. Unapplied money reduces no charge until it is applied.
  const { applied, writtenOff, outstanding, unapplied } = settlement;
  return (
    <Card title="Customer balance">
      <AmountLine label="Recorded trip charges: ">
        {formatPesos(subtractCentavos(totalCharges, openingDebt))}
      </AmountLine>
      <AmountLine label="Applied payments: ">{formatPesos(applied)}</AmountLine>
      <AmountLine label="Active written-off: ">{formatPesos(writtenOff)}</AmountLine>
      <AmountLine weight="heading" label="Outstanding: ">
        {formatPesos(outstanding)}
      </AmountLine>
      <AmountLine weight="heading" label="Unapplied balance: ">
        {formatPesos(unapplied)}
      </AmountLine>
      <AmountsLine
        amounts={{
          "Opening debt": openingDebt,
          "Historical deposit": openingDeposit,
          "Noncash credit": openingCredit,
        }}
      />
      <Note>Due dates are not recorded here. No overdue or refund approval is inferred.</Note>
    </Card>
  );
}

function ChargeCard({ charge }: { charge: SettledCharge }) {
  // The remaining due is taken as given, not worked out from the other three amounts. The version
  // in the title tells which state of a corrected charge the amounts belong to.
  const { version, total, applied, writtenOff, due } = charge;
  return (
    <Card title={`${chargeName(charge)} · Charge version ${version}`}>
      <AmountsLine amounts={{ Charges: total, Applied: applied }} />
      <AmountLine label="Written off: ">{formatPesos(writtenOff)}</AmountLine>
      <AmountLine label="Remaining due: ">{formatPesos(due)}</AmountLine>
    </Card>
  );
}

interface ApplicationCardProps {
  application: CustomerSettlement["applications"][number];
  reference: string;
  /**
   * Required but possibly `undefined`, so a caller has to pass the result of its lookup even if no
   * charge was found.
   */
  charge: SettledCharge | undefined;
}

function ApplicationCard({ application, reference, charge }: ApplicationCardProps) {
  // The original amount stays as it was recorded, and the active one is what still counts. An
  // application of ₱500.00 of which ₱200.00 was released reads ₱500.00 originally and ₱300.00
  // still applied.
  const { amountCentavos, activeCentavos, method, origin, note, by, at } = application;
  return (
    <Card title={`Receipt: ${reference} · ${charge ? chargeName(charge) : "Unavailable trip"}`}>
      <AmountsLine amounts={{ "Applied originally": amountCentavos, "Still applied": activeCentavos }} />
      <Line>{`${fundLabels[method]} · Origin: ${originLabels[origin]}`}</Line>
      <Note>{`${note} · ${by} · ${at}`}</Note>
    </Card>
  );
}

interface ReleaseCardProps {
  release: ApplicationRelease;
  reference: string;
  /** The note of the application that was released. */
  note: string;
}

function ReleaseCard({ release, reference, note }: ReleaseCardProps) {
  // The amount goes back to the customer's unapplied balance. The method is still that of the
  // original money, because a release neither pays out nor takes in anything.
  const { amountCentavos, method, reason, by, at } = release;
  return (
    <Card title={`Returned to unapplied: ${formatPesos(amountCentavos)}`}>
      <Line>{`Receipt: ${reference} · ${fundLabels[method]}`}</Line>
      <Line>{`Original application: ${note}`}</Line>
      <Line>{`Correction: ${reason}`}</Line>
      <Note>{`${by} · ${at} · No refund or new collection.`}</Note>
    </Card>
  );
}

/** Where the money came from that pays a charge. */
const fundLabels: Readonly<Record<Fund["method"], string>> = {
  cash: "Cash-origin funds",
  bank_transfer: "Bank transfer received",
  historical: "Historical cash deposit",
  noncash: "Noncash credit",
};

/**
 * Typed by the origins of an application, so a new origin doesn't compile until it has words here.
 * The same holds for the methods of a fund above.
 */
const originLabels: Readonly<Record<ReceiptApplication["origin"], string>> = {
  cash: "money received",
  noncash: "noncash credit; never refundable",
};

/** A receipt's reference. The unapplied money of an opening balance has one, too. */
export function referenceOf(book: MoneyBook, receiptId: string): string {
  // The fund is asked first, because the money of an opening balance has a fund but no customer
  // receipt. The settlement of receipts is requested on each call, which means once for every card
  // shown.
  const fund = receiptSettlement(book).funds.get(receiptId);
  // A book may have no list of customer receipts at all, hence the `?.`. Such a book goes on to
  // the words for an unavailable receipt unless a fund was found.
  const receipt = book.customerReceipts?.find(({ id }) => id === receiptId);
  return fund?.reference ?? receipt?.command.reference ?? "Unavailable receipt";
}

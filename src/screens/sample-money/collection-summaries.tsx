/*
 * Puts collections into words for the driver and the office. The same details block appears in the
 * confirmation, in the review form and on the history cards, so a report reads alike before and
 * after it is saved. The history takes the book's records, turns them newest first and gives each
 * a card, which offers a review when the caller passes select. The texts on consequences and
 * outcomes depend on the decision and on the payment method.
 */
import type { MoneyBook } from "../../money-book/book/money-book";
import type { ReviewCollection, SubmitCollection } from "../../money-book/model/commands";
import type { MoneyEvent } from "../../money-book/model/events";
import type { CollectionRecord } from "../../money-book/model/records";
import { formatPesos } from "../../money-book/money";
import { Card } from "../../ui/frames/card";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Heading, Line, Note } from "../../ui/frames/words";

/** Who has the money that a driver collected. */
export const collectionMethods: Readonly<Record<SubmitCollection["method"], string>> = {
  cash: "Cash held by driver",
  bank_transfer: "Bank transfer to company",
};

export interface CollectionDetailsProps {
  command: SubmitCollection;
  /** The customer's name. */
  customer: string;
}

/** One collection as its driver reported it. */
export function CollectionDetails({ command, customer }: CollectionDetailsProps) {
  // The amount is printed as the command holds it, so "1500" reads "PHP 1500". The title of a
  // history card formats the record's centavos instead and reads "₱1,500.00".
  const { tripId, amountPesos, method, receivedDate, reference, note } = command;
  return (
    <>
      <Line strong>{`${tripId} · ${customer}`}</Line>
      <Line>{`Collection: PHP ${amountPesos} · ${collectionMethods[method]}`}</Line>
      <Line>{`Collected: ${receivedDate} · Reference: ${reference}`}</Line>
      <Line>{note}</Line>
    </>
  );
}

export interface CollectionConfirmationProps {
  /** Has the driver's report, when the event is its review. */
  book: MoneyBook;
  /**
   * Either kind of event fits, and command.kind tells them apart below.
   */
  event: MoneyEvent<SubmitCollection | ReviewCollection>;
}

/** What would be saved: a driver's report, or the office's review of one. */
export function CollectionConfirmation({ book, event }: CollectionConfirmationProps) {
  // The customer's name is taken from the event for both kinds. The workspace builds its events
  // from a collectionContext, which supplies receiptCustomer.
  const { command, receiptCustomer } = event;
  // A submitted event is itself the report, but a review names it by collectionId alone, so the
  // report is looked up in the book. If the book has no collections or none with that id, this is
  // undefined and a line says that the original is unavailable.
  const report =
    command.kind === "submit-collection"
      ? command
      : book.collections?.find(({ id }) => id === command.collectionId)?.command;
  return (
    <>
      {report ? (
        <CollectionDetails command={report} customer={receiptCustomer!.label} />
      ) : (
        <Line>Original report unavailable.</Line>
      )}
      {command.kind === "submit-collection" ? (
        <Note>
          Save a pending report only. Office verification is required before financial records change.
        </Note>
      ) : (
        <>
          <Line strong>{`Decision: ${command.decision}`}</Line>
          <Line>{`Reason: ${command.note}`}</Line>
          <Note>{consequenceOf(command, report)}</Note>
        </>
      )}
    </>
  );
}

/**
 * Foretells what saving the decision would do, where outcomeOf tells what a saved one did.
 */
function consequenceOf({ decision }: ReviewCollection, report: SubmitCollection | undefined): string {
  // Tested first because a rejection changes nothing, whichever way the customer paid.
  if (decision === "rejected") return "No customer receipt or cash change.";
  return report?.method === "cash"
    ? "One customer receipt and one driver cash increase. No automatic allocation or new revenue."
    : "One customer receipt only. No driver cash increase, automatic allocation or new revenue.";
}

export interface CollectionHistoryProps {
  /** In the order of the book: the newest is shown first. */
  records: readonly CollectionRecord[];
  /** Opens a report that waits for its review. Without it the list is the driver's own, and can only be read. */
  select?: (id: string) => void;
}

export function CollectionHistory({ records, select }: CollectionHistoryProps) {
  // Copied because reverse works in place and would otherwise turn round the caller's own array,
  // which the workspace keeps between renders.
  const newestFirst = [...records];
  newestFirst.reverse();
  // The newest pending report. For A pending, B pending and C approved in book order, the list
  // shows C, B, A and this is B. Without a pending report it is undefined and matches no card.
  const next = newestFirst.find(({ status }) => status === "pending");
  // Counts over all the records, so the three totals add up to the number of cards.
  const count = (status: CollectionRecord["status"]) =>
    records.filter((record) => record.status === status).length;
  return (
    <>
      <Heading>{select ? "Collection review queue" : "Your collection reports"}</Heading>
      <Line>
        {`${count("pending")} pending · ${count("approved")} approved · ${count("rejected")} rejected`}
      </Line>
      {records.length === 0 && <Line>No collection reports saved yet.</Line>}
      {newestFirst.map((record) => (
        <CollectionCard key={record.id} record={record} isNext={record === next} select={select} />
      ))}
      <Note>{`${records.length} collection report(s) retained in this sample.`}</Note>
    </>
  );
}

/**
 * Typed by the status itself, so a new status doesn't compile until it has a text here.
 */
const STATUS: Readonly<Record<CollectionRecord["status"], string>> = {
  pending: "Pending office review",
  approved: "Approved in local sample",
  rejected: "Rejected in local sample",
};

interface CollectionCardProps {
  record: CollectionRecord;
  /** Whether this is the first report that waits for its review. */
  isNext: boolean;
  /**
   * Besides opening the review, its presence marks the office's list: the card then names the
   * reporting driver too.
   */
  select: CollectionHistoryProps["select"];
}

function CollectionCard({ record, isNext, select }: CollectionCardProps) {
  // The decision is shown to the driver as well as the office, so a driver can read why a report
  // was rejected.
  const { id, amountCentavos, status, command, customer, driverId, decision } = record;
  return (
    <Card title={`${formatPesos(amountCentavos)} · ${STATUS[status]}`}>
      <CollectionDetails command={command} customer={customer.label} />
      {select && <Note>{`Reported by ${driverId}`}</Note>}
      {decision && (
        <>
          <Line>{`Review: ${decision.note}`}</Line>
          <Note>{`Reviewed by ${decision.by} · ${decision.at}`}</Note>
        </>
      )}
      {status !== "pending" && <Note>{outcomeOf(record)}</Note>}
      {select && status === "pending" && (
        <ReceiptAction
          primary={isNext}
          opens
          onPress={() => select(id)}
        >{`Review ${command.reference}`}</ReceiptAction>
      )}
    </Card>
  );
}

/**
 * Called for reviewed records only, so whatever is not rejected here was approved.
 */
function outcomeOf({ status, command }: CollectionRecord): string {
  if (status === "rejected") return "No receipt or driver cash posted. Original report retained.";
  // An approval links a receipt for either method. Cash also raises what the driver holds, while a
  // bank transfer went to the company.
  const cash =
    command.method === "cash"
      ? "Driver cash increased once."
      : "Bank transfer does not increase driver cash.";
  return `Receipt linked once. ${cash} No new trip revenue.`;
}

/*
 * Draws one opening event, with its subject, cutover date, amounts, evidence and approver. The
 * command's target decides both whose label heads the summary and which amounts follow: three
 * balances for a customer, one custody amount for a driver. Amounts are stored as typed text and
 * formatted here, so a draft under review and an approved event look the same.
 */
import type { CustomerOpening, RecordOpening } from "../../money-book/model/commands";
import type { MoneyEvent } from "../../money-book/model/events";
import { formatPesos, parsePesos } from "../../money-book/money";
import { Heading, Line, Note } from "../../ui/frames/words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { SourceAmount } from "../money/source-amount";

/** What one customer or driver brought along when the book began. */
export function OpeningSummary({ event }: { event: MoneyEvent<RecordOpening> }) {
  const { actor, at, command, receiptCustomer, cashDriver } = event;
  // An event carries its subject in the field that matches the target. The heading relies on this
  // with a non-null assertion, so a customer opening without receiptCustomer would throw while
  // rendering.
  const subject = command.target === "customer" ? receiptCustomer : cashDriver;
  return (
    <>
      <Heading>{subject!.label}</Heading>
      <Line>{`Cutover: ${command.cutoverDate}`}</Line>
      {command.target === "customer" ? (
        <CustomerBalances opening={command} />
      ) : (
        <>
          <SourceAmount label="Opening driver custody: ">{pesos(command.custodyPesos)}</SourceAmount>
          <Note>Existing company cash held by the driver. Not a new advance, collection or expense.</Note>
        </>
      )}
      <Line>{command.reference}</Line>
      <Line>{command.note}</Line>
      <Note>{`Approved by: ${actor.userId} · ${at}`}</Note>
    </>
  );
}

/**
 * Takes the command already narrowed to a customer's, since a driver's has none of these three
 * fields. Each amount is parsed and written out anew: "1500" becomes ₱1,500.00 and "20.5" becomes
 * ₱20.50.
 */
function CustomerBalances({ opening }: { opening: CustomerOpening }) {
  return (
    <>
      <SourceAmount label="Opening debt: ">{pesos(opening.debtPesos)}</SourceAmount>
      <AmountLine label="Historical cash deposit: ">{pesos(opening.depositPesos)}</AmountLine>
      <AmountLine label="Noncash credit: ">{pesos(opening.creditPesos)}</AmountLine>
      <Note>
        Debt is not trip revenue. Historical deposit is not a new collection. Credit is not money and cannot
        be refunded.
      </Note>
    </>
  );
}

/** A typed amount, written as all amounts are. */
const pesos = (typed: string) => formatPesos(parsePesos(typed));

import type { BillingContext } from "../../../field-protocol/billing-context";
import { formatPesos } from "../../../money-book/money";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { quantityLabel } from "../../../trips/quantity-label";
import { AlertText } from "../../../ui/frames/alert-text";
import { Card } from "../../../ui/frames/card";
import { Line, Words } from "../../../ui/frames/words";
import { KnownIds, useKnownWords } from "../../../ui/kit/known-records";
import { AmountLine } from "../../../ui/kit/money/amount-line";
import { RequestLine } from "../../money/billing-request-summary";
import { AppliedMoney } from "./applied-money";
import { hasNoRecords, OpeningFirst } from "./opening-first";

/** What the company's records say of the trip, charge or payment that the form is about. */
export function BillingSource({ context }: { context: BillingContext }) {
  const { intent, role, customer, driver, settlement, source, charge } = context;
  const { receipt, references, reversal, cutoverDate } = context;
  const delivery = useKnownWords()(`Confirmed delivery · ${source?.id}`);
  const { cutover, noCutover } = fieldCopy(!isSessionPreview);
  return (
    <>
      {customer && isFirstRecord(context) && <OpeningFirst {...{ customer, role }} />}
      {source && (
        <Card title={delivery.words}>
          <KnownIds {...delivery} />
          {source.lines.map(({ id, label, quantityMilli, unit }) => (
            <Line key={id}>{`${label} · Actual ${quantityLabel(quantityMilli)} ${unit}`}</Line>
          ))}
        </Card>
      )}
      {/* The id tells this charge from others of the same amount. */}
      {charge && !source && <RequestLine label="Charge: ">{charge.id}</RequestLine>}
      {charge?.current && (
        <AmountLine label="Current recorded charge: ">
          {formatPesos(charge.current.amounts.totalCentavos)}
        </AmountLine>
      )}
      {/* Before a payment is refunded, its charge is corrected to 0. To charge the trip again, the old
          amount is needed. */}
      {charge?.current?.amounts.totalCentavos === 0 && charge.current.corrections.length > 0 && (
        <AmountLine label="Before that: ">
          {formatPesos(charge.current.corrections.at(-1)!.previousTotalCentavos)}
        </AmountLine>
      )}
      {receipt && (
        <AmountLine label={`Selected receipt: ${references[receipt.id]} · Available `}>
          {formatPesos(receipt.unapplied)}
        </AmountLine>
      )}
      <AppliedMoney {...{ receipt, settlement }} />
      {intent.kind === "allocate-receipt" && (
        <Words>Applied money can't be refunded: let a cheque clear first.</Words>
      )}
      {reversal && (
        <>
          <RequestLine label="Original write-off: ">{reversal.id}</RequestLine>
          <AmountLine label="Original active write-off: ">{formatPesos(reversal.activeCentavos)}</AmountLine>
        </>
      )}
      {intent.kind === "record-opening" &&
        ((context.hasHistory ?? (settlement && !hasNoRecords(context))) ? (
          <AlertText>{`Too late: ${(customer ?? driver)?.label} has money records already.`}</AlertText>
        ) : (
          <Words>{cutoverDate === null ? noCutover : cutover + cutoverDate}</Words>
        ))}
    </>
  );
}

const isFirstRecord = (context: BillingContext) =>
  (context.intent.kind === "record-charges" || context.intent.kind === "record-customer-receipt") &&
  hasNoRecords(context);

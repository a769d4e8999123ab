import { Text } from "react-native";
import type { CustomerOpening, RecordOpening } from "../../money-book/model/commands";
import type { MoneyEvent } from "../../money-book/model/events";
import { formatPesos, parsePesos } from "../../money-book/money";
import { officeStyles } from "../../ui/frames/office-styles";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { useScheme } from "../../ui/theme/scheme";
import { SourceAmount, SourceLine, SourceNote } from "../money/source-card";

/** What one customer or driver brought along when the book began. */
export function OpeningSummary({ event }: { event: MoneyEvent<RecordOpening> }) {
  useScheme();
  const { actor, at, command, receiptCustomer, cashDriver } = event;
  const subject = command.target === "customer" ? receiptCustomer : cashDriver;
  return (
    <>
      <Text role="heading" style={officeStyles.section}>
        {subject!.label}
      </Text>
      <SourceLine>{`Cutover: ${command.cutoverDate}`}</SourceLine>
      {command.target === "customer" ? (
        <CustomerBalances opening={command} />
      ) : (
        <>
          <SourceAmount label="Opening driver custody: ">{pesos(command.custodyPesos)}</SourceAmount>
          <SourceNote>
            Existing company cash held by the driver. Not a new advance, collection or expense.
          </SourceNote>
        </>
      )}
      <SourceLine>{command.reference}</SourceLine>
      <SourceLine>{command.note}</SourceLine>
      <SourceNote>{`Approved by: ${actor.userId} · ${at}`}</SourceNote>
    </>
  );
}

function CustomerBalances({ opening }: { opening: CustomerOpening }) {
  return (
    <>
      <SourceAmount label="Opening debt: ">{pesos(opening.debtPesos)}</SourceAmount>
      <AmountLine label="Historical cash deposit: ">{pesos(opening.depositPesos)}</AmountLine>
      <AmountLine label="Noncash credit: ">{pesos(opening.creditPesos)}</AmountLine>
      <SourceNote>
        Debt is not trip revenue. Historical deposit is not a new collection. Credit is not money and cannot
        be refunded.
      </SourceNote>
    </>
  );
}

/** As typed, but written as all amounts are. */
const pesos = (typed: string) => formatPesos(parsePesos(typed));

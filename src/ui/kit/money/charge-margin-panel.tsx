import { Text } from "react-native";
import { counted } from "../../../basics/texts";
import { formatPesos } from "../../../money-book/money";
import type { TripChargeMargin } from "../../../money-book/views/trip-margin";
import { Card } from "../../frames/card";
import { Heading, Line } from "../../frames/words";
import { useRoles } from "../../theme/scheme";
import { type } from "../../theme/tokens";
import { costCategoryLabels } from "../money-words";
import { MarginFigure, marginTitles } from "./margin-figure";

/** What a trip earned, as far as its records tell; nothing for a trip that was not charged. */
export function ChargeMarginPanel({ margin }: { margin: TripChargeMargin | null }) {
  const { liveSoft, ink } = useRoles();
  return (
    <Card style={{ backgroundColor: liveSoft }}>
      {margin ? (
        <RecordedMargin margin={margin} />
      ) : (
        <>
          <Heading>Trip margin unavailable</Heading>
          <Line>No local charge review yet. Zero saved charges does not mean zero revenue.</Line>
        </>
      )}
      <Text style={[type.small, { color: ink }]}>
        Zero claims does not mean zero trip cost. Operational sample only. Collections are separate; unpaid
        approved costs still count. Tax adjustments, overhead and depreciation excluded. This is not financial
        close.
      </Text>
    </Card>
  );
}

function RecordedMargin({ margin }: { margin: TripChargeMargin }) {
  const { completeness, effectiveCharges, approvedCentavos, corrections, sheet } = margin;
  const { pendingCount, missingCategories } = margin;
  const missing = missingCategories.map((category) => costCategoryLabels[category]).join(", ");
  return (
    <>
      <Heading>{marginTitles[completeness]}</Heading>
      <MarginFigure margin={margin} size={32} />
      <Line>
        {`Reviewed charges ${formatPesos(effectiveCharges.totalCentavos)} − approved costs ${formatPesos(approvedCentavos)}`}
      </Line>
      {corrections.length > 0 && (
        <Line>
          {`${counted(corrections.length, "linked owner correction")} included. Original review: ${formatPesos(sheet.totalCentavos)}.`}
        </Line>
      )}
      <Line>
        {`${pendingCount} pending claims excluded. ${
          missing === ""
            ? "All cost categories explicitly checked locally."
            : `Missing cost reviews: ${missing}.`
        }`}
      </Line>
    </>
  );
}

import { Text, View } from "react-native";
import { counted } from "../../../basics/texts";
import { formatPesos } from "../../../money-book/money";
import type { TripChargeMargin } from "../../../money-book/views/trip-margin";
import { officeStyles } from "../../frames/office-styles";
import { Heading } from "../../frames/words";
import { useRoles } from "../../theme/scheme";
import { type } from "../../theme/tokens";
import { MoneyFigure } from "../money-figure";
import { costCategoryLabels } from "../money-words";

/** What a trip earned, as far as its records tell; nothing for a trip that was not charged. */
export function ChargeMarginPanel({ margin }: { margin: TripChargeMargin | null }) {
  const { liveSoft, ink } = useRoles();
  return (
    <View style={[officeStyles.card, { backgroundColor: liveSoft }]}>
      {margin ? (
        <RecordedMargin margin={margin} />
      ) : (
        <>
          <Heading>Trip margin unavailable</Heading>
          <Text style={[type.body, { color: ink }]}>
            No local charge review yet. Zero saved charges does not mean zero revenue.
          </Text>
        </>
      )}
      <Text style={[type.small, { color: ink }]}>
        Zero claims does not mean zero trip cost. Operational sample only. Collections are separate; unpaid
        approved costs still count. Tax adjustments, overhead and depreciation excluded. This is not financial
        close.
      </Text>
    </View>
  );
}

function RecordedMargin({ margin }: { margin: TripChargeMargin }) {
  const { ink, due } = useRoles();
  const { completeness, marginCentavos, effectiveCharges, approvedCentavos, corrections, sheet } = margin;
  const { pendingCount, missingCategories } = margin;
  const line = [type.body, { color: ink }];
  const isLoss = marginCentavos < 0;
  const missing = missingCategories.map((category) => costCategoryLabels[category]).join(", ");
  return (
    <>
      <Heading>
        {completeness === "provisional"
          ? "Provisional recorded margin"
          : "Recorded margin · Local costs checked"}
      </Heading>
      <MoneyFigure size={32} color={isLoss ? due : undefined}>
        {formatPesos(marginCentavos)}
      </MoneyFigure>
      {isLoss && <Text style={[type.bodyStrong, { color: due }]}>Recorded loss</Text>}
      <Text style={line}>
        {`Reviewed charges ${formatPesos(effectiveCharges.totalCentavos)} − approved costs ${formatPesos(approvedCentavos)}`}
      </Text>
      {corrections.length > 0 && (
        <Text style={line}>
          {`${counted(corrections.length, "linked owner correction")} included. Original review: ${formatPesos(sheet.totalCentavos)}.`}
        </Text>
      )}
      <Text style={line}>
        {`${pendingCount} pending claims excluded. ${
          missing === ""
            ? "All cost categories explicitly checked locally."
            : `Missing cost reviews: ${missing}.`
        }`}
      </Text>
    </>
  );
}

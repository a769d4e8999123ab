import { StyleSheet, Text, View } from "react-native";
import type { ChargeCorrection } from "../../money-book/model/records";
import { formatPesos } from "../../money-book/money";
import type { TripChargeMargin } from "../../money-book/views/trip-margin";
import { officeStyles } from "../../ui/frames/office-styles";
import { latestOf } from "../../ui/kit/latest";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { ChargeAmounts } from "../../ui/kit/money/charge-summaries";
import { useScheme } from "../../ui/theme/scheme";
import { SourceCard, SourceLine, SourceNote } from "../money/source-card";

/** How the owner has corrected a trip's charge since its review; nothing for one that stands as it was. */
export function ChargeCorrectionHistory({ margin }: { margin: TripChargeMargin }) {
  useScheme();
  const { corrections } = margin;
  if (corrections.length === 0) return null;
  const { latest, shown } = latestOf(corrections, "corrections. Earlier history is retained.");
  return (
    <>
      <Text role="heading" style={officeStyles.section}>
        Linked owner corrections
      </Text>
      <Text style={officeStyles.body}>{shown}</Text>
      {latest.map((correction) => (
        <CorrectionCard key={correction.id} correction={correction} />
      ))}
    </>
  );
}

function CorrectionCard({ correction }: { correction: ChargeCorrection }) {
  const { version, totalCentavos, previousTotalCentavos, deltaCentavos, command, at, by } = correction;
  return (
    <SourceCard title={`Charge version ${version} · ${formatPesos(totalCentavos)}`}>
      <View style={styles.change}>
        <AmountLine label="Previous total: " after=" · ">
          {formatPesos(previousTotalCentavos)}
        </AmountLine>
        <AmountLine label="Change: ">{formatPesos(deltaCentavos)}</AmountLine>
      </View>
      <ChargeAmounts amounts={correction} mode={command.haulingMode} />
      <SourceLine>{`Correction reason: ${command.reason}`}</SourceLine>
      <SourceNote>{`${at} · ${by}`}</SourceNote>
    </SourceCard>
  );
}

const styles = StyleSheet.create({ change: { flexDirection: "row", flexWrap: "wrap" } });

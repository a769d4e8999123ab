import { StyleSheet, View } from "react-native";
import type { ChargeCorrection } from "../../money-book/model/records";
import { formatPesos } from "../../money-book/money";
import type { TripChargeMargin } from "../../money-book/views/trip-margin";
import { Heading, Words } from "../../ui/frames/words";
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
      <Heading>Linked owner corrections</Heading>
      <Words>{shown}</Words>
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

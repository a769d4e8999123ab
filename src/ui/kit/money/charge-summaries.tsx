import { StyleSheet, View } from "react-native";
import { calculateTripCharges } from "../../../money-book/charges/charge-calculation";
import type { HaulingMode, RecordCharges } from "../../../money-book/model/commands";
import type { ChargeCalculation, ChargeRecord } from "../../../money-book/model/records";
import type { ChargeSource } from "../../../money-book/model/snapshots";
import { formatPesos } from "../../../money-book/money";
import { quantityLabel } from "../../../trips/quantity-label";
import { Card } from "../../frames/card";
import { Line, Words } from "../../frames/words";
import { manilaTime } from "../manila-time";
import { AmountLine } from "./amount-line";
import { haulingLabels } from "./hauling-labels";

export interface ChargeAmountsProps {
  amounts: ChargeCalculation;
  mode: HaulingMode;
}

/** What a delivery is charged, line by line. */
export function ChargeAmounts({ amounts, mode }: ChargeAmountsProps) {
  const { lines, haulingCentavos, totalCentavos } = amounts;
  return (
    <View style={styles.amounts}>
      {lines.map(({ sourceLineId, label, unit, quantityMilli, rateCentavos, amountCentavos }) => (
        <View key={sourceLineId}>
          <AmountLine weight="strong" label={`${label} · `}>
            {formatPesos(amountCentavos)}
          </AmountLine>
          <Words>
            {`${quantityLabel(quantityMilli)} ${unit} × ${formatPesos(rateCentavos)} per ${unit}`}
          </Words>
        </View>
      ))}
      <AmountLine label={`${haulingLabels[mode]} · `}>{formatPesos(haulingCentavos)}</AmountLine>
      <AmountLine weight="strong" label="Total trip charges: ">
        {formatPesos(totalCentavos)}
      </AmountLine>
    </View>
  );
}

export interface ChargeCommandSummaryProps {
  /** Must have been checked against the delivery, or drawing it fails. */
  command: RecordCharges;
  source: ChargeSource;
}

/** What the user is about to charge. */
export function ChargeCommandSummary({ command, source }: ChargeCommandSummaryProps) {
  return (
    <>
      <Line strong>{`${source.id} · ${source.customer.label}`}</Line>
      <Words>{source.site.label}</Words>
      <ChargeAmounts amounts={calculateTripCharges(command, source)} mode={command.haulingMode} />
      <Words>{`Review note: ${command.note}`}</Words>
      <Words>
        Save this complete sample charge review once. No customer collection, cash movement or financial
        close. Saved amounts cannot be overwritten here.
      </Words>
    </>
  );
}

/** The first charge of a trip, as it was saved. */
export function SavedChargeSummary({ sheet }: { sheet: ChargeRecord }) {
  const { source, command, at, by } = sheet;
  return (
    <Card title="Saved charge review">
      <Line strong>{`${source.customer.label} · ${source.site.label}`}</Line>
      <ChargeAmounts amounts={sheet} mode={command.haulingMode} />
      <Words>{`Review note: ${command.note}`}</Words>
      <Words>{`${manilaTime(at)} · ${by}`}</Words>
      <Words>
        Original quantities and rates are preserved. Corrections need linked history; this screen cannot
        replace the original.
      </Words>
    </Card>
  );
}

const styles = StyleSheet.create({ amounts: { gap: 14 } });

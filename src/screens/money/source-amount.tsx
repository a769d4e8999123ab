import { StyleSheet, View } from "react-native";
import { Words } from "../../ui/frames/words";
import { MoneyFigure } from "../../ui/kit/money-figure";

/** The one amount that a record is about. It never breaks after its minus, as a line of text would. */
export const SourceAmount = ({ label, children }: { label?: string; children: string }) => (
  <View style={styles.amount}>
    {label !== undefined && <Words>{label}</Words>}
    <MoneyFigure size={28}>{children}</MoneyFigure>
  </View>
);

const styles = StyleSheet.create({
  amount: { flexDirection: "row", flexWrap: "wrap", alignItems: "baseline" },
});

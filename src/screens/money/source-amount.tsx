import { StyleSheet, Text, View } from "react-native";
import { officeStyles } from "../../ui/frames/office-styles";
import { useScheme } from "../../ui/theme/scheme";

/** The one amount that a record is about. It never breaks after its minus, as a line of text would. */
export function SourceAmount({ label, children }: { label?: string; children: string }) {
  useScheme();
  return (
    <View style={styles.amount}>
      {label !== undefined && <Text style={officeStyles.title}>{label}</Text>}
      <Text maxFontSizeMultiplier={LARGEST_MULTIPLIER} style={officeStyles.title}>
        {children}
      </Text>
    </View>
  );
}

/** So that millions of pesos stay on one line of a small phone. */
const LARGEST_MULTIPLIER = 1.4;

const styles = StyleSheet.create({ amount: { flexDirection: "row", flexWrap: "wrap" } });

import { StyleSheet, View } from "react-native";
import { brand } from "../theme/tokens";

/** A line to tear along. Phones draw dashes only around a whole box, so all but its upper edge is cut off. */
export function DashedRule({ color = brand.paperLine }: { color?: string }) {
  return (
    <View style={styles.rule}>
      <View style={[styles.box, { borderColor: color }]} />
    </View>
  );
}

const styles = StyleSheet.create({
  rule: { height: 1, overflow: "hidden" },
  box: { height: 2, borderWidth: 1, borderStyle: "dashed" },
});

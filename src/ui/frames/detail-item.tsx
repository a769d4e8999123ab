import { StyleSheet, Text, View } from "react-native";
import { Icon } from "react-native-paper";
import { space, type } from "../theme/tokens";
import { officeColors } from "./office-styles";

/** One fact with its icon: the label in small letters above the value. */
export function DetailItem({ icon, label, value }: { icon: string; label: string; value: string }) {
  return (
    <View style={styles.row}>
      <Icon source={icon} size={22} color={officeColors.muted} />
      <View style={styles.words}>
        <Text style={[type.small, { color: officeColors.muted }]}>{label}</Text>
        <Text style={[type.bodyStrong, { color: officeColors.ink }]}>{value}</Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", gap: space.md },
  words: { flex: 1 },
});

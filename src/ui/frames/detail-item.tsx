import { StyleSheet, View } from "react-native";
import { Icon } from "react-native-paper";
import { useScheme } from "../theme/scheme";
import { space } from "../theme/tokens";
import { officeColors } from "./office-styles";
import { Line, Note } from "./words";

/** One fact with its icon: the label in small letters above the value. */
export function DetailItem({ icon, label, value }: { icon: string; label: string; value: string }) {
  useScheme();
  return (
    <View style={styles.row}>
      <Icon source={icon} size={22} color={officeColors.muted} />
      <View style={styles.words}>
        <Note>{label}</Note>
        <Line strong>{value}</Line>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", gap: space.md },
  words: { flex: 1 },
});

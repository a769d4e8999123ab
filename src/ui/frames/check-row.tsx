import { StyleSheet, Text, View } from "react-native";
import { Icon } from "react-native-paper";
import { radius, space, touch, type } from "../theme/tokens";
import { Checkable } from "./checkable";
import { officeColors } from "./office-styles";

export interface CheckRowProps {
  label: string;
  checked: boolean;
  onChange(checked: boolean): void;
  disabled?: boolean;
}

/** A box to tick, with its words. In a browser the component kit's own tells nobody whether it is ticked. */
export function CheckRow({ label, checked, onChange, disabled = false }: CheckRowProps) {
  return (
    <Checkable
      role="checkbox"
      label={label}
      checked={checked}
      disabled={disabled}
      onPress={() => onChange(!checked)}
      style={styles.row}
    >
      <View style={styles.words}>
        <Icon
          source={checked ? "checkbox-marked" : "checkbox-blank-outline"}
          size={24}
          color={checked && !disabled ? officeColors.amberInk : officeColors.muted}
        />
        <Text style={[type.body, styles.label, { color: disabled ? officeColors.muted : officeColors.ink }]}>
          {label}
        </Text>
      </View>
    </Checkable>
  );
}

const styles = StyleSheet.create({
  row: { minHeight: touch, borderRadius: radius.control, justifyContent: "center" },
  words: { flexDirection: "row", alignItems: "center", gap: space.md },
  label: { flex: 1 },
});

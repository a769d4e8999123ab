import { StyleSheet, Text, View } from "react-native";
import { Icon } from "react-native-paper";
import { useScheme } from "../theme/scheme";
import { radius, space, touch, type } from "../theme/tokens";
import { Checkable } from "./checkable";
import { officeColors } from "./office-styles";
import { RefusalText, useIsRefused, type RefusableProps } from "./refusal";

export interface CheckRowProps extends RefusableProps {
  label: string;
  checked: boolean;
  onChange(checked: boolean): void;
  disabled?: boolean;
}

/** A box to tick, with its words. In a browser the component kit's own tells nobody whether it is ticked. */
export function CheckRow({ onChange, ...row }: CheckRowProps) {
  return (
    <MarkedRow
      {...row}
      role="checkbox"
      icon={row.checked ? "checkbox-marked" : "checkbox-blank-outline"}
      onPress={() => onChange(!row.checked)}
    />
  );
}

export interface RadioRowProps extends Omit<CheckRowProps, "onChange"> {
  onChoose(): void;
}

/** One of several choices that stand below each other, in a view with the role of a radio group. */
export function RadioRow({ onChoose, ...row }: RadioRowProps) {
  return (
    <MarkedRow
      {...row}
      role="radio"
      icon={row.checked ? "radiobox-marked" : "radiobox-blank"}
      onPress={onChoose}
    />
  );
}

interface MarkedRowProps extends Omit<CheckRowProps, "onChange"> {
  role: "checkbox" | "radio";
  icon: string;
  onPress(): void;
}

function MarkedRow(props: MarkedRowProps) {
  const { role, icon, label, checked, disabled = false, refusedAs, onPress } = props;
  useScheme();
  const isRefused = useIsRefused({ refusedAs });
  const row = (
    <Checkable
      role={role}
      label={label}
      checked={checked}
      disabled={disabled}
      invalid={isRefused}
      onPress={onPress}
      style={styles.row}
    >
      <View style={styles.words}>
        <Icon
          source={icon}
          size={24}
          color={
            isRefused
              ? officeColors.redInk
              : checked && !disabled
                ? officeColors.amberInk
                : officeColors.muted
          }
        />
        <Text style={[type.body, styles.label, { color: disabled ? officeColors.muted : officeColors.ink }]}>
          {label}
        </Text>
      </View>
    </Checkable>
  );
  if (refusedAs === undefined) return row;
  return (
    <View>
      <RefusalText refusedAs={refusedAs} />
      {row}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { minHeight: touch, borderRadius: radius.control, justifyContent: "center" },
  words: { flexDirection: "row", alignItems: "center", gap: space.md },
  label: { flex: 1 },
});

import { ScrollView, StyleSheet, Text } from "react-native";
import { TouchableRipple } from "react-native-paper";
import { selectedState } from "../../frames/selected-state";
import { useRoles } from "../../theme/scheme";
import { fonts, radius, space, touch, type } from "../../theme/tokens";
import type { Option } from "./options";

export interface FilterOption<Value extends string> extends Option<Value> {
  /** What a screen reader says, where it is not what stands there. */
  accessibilityLabel?: string;
}

export interface FilterChipsProps<Value extends string> {
  options: readonly FilterOption<Value>[];
  value: Value;
  onChange(value: Value): void;
  disabled?: boolean;
}

/**
 * The filters of a list, each with what it would show, such as "Planned  3". They stand in one line, which moves
 * sideways: what they have found is to be seen below them, and above the keyboard.
 */
export function FilterChips<Value extends string>(props: FilterChipsProps<Value>) {
  const { options, value, onChange, disabled = false } = props;
  const { surface, line, muted, live, liveSoft, liveText } = useRoles();
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={styles.chips}
    >
      {options.map((option) => {
        const isSelected = option.value === value;
        return (
          <TouchableRipple
            key={option.value}
            borderless
            role="button"
            accessibilityLabel={option.accessibilityLabel ?? option.label}
            {...selectedState(isSelected)}
            disabled={disabled}
            onPress={() => onChange(option.value)}
            style={[
              styles.chip,
              disabled && styles.disabled,
              isSelected
                ? { backgroundColor: liveSoft, borderColor: live }
                : { backgroundColor: surface, borderColor: line },
            ]}
          >
            <Text
              style={[styles.text, isSelected && styles.selected, { color: isSelected ? liveText : muted }]}
            >
              {option.label}
            </Text>
          </TouchableRipple>
        );
      })}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  chips: { gap: space.sm },
  chip: {
    minHeight: touch,
    justifyContent: "center",
    borderWidth: 1,
    borderRadius: radius.pill,
    paddingHorizontal: space.lg,
  },
  disabled: { opacity: 0.5 },
  text: { ...type.small, fontFamily: fonts.bodyMedium },
  selected: { fontFamily: fonts.bodySemi },
});

import { StyleSheet, Text, useWindowDimensions, View } from "react-native";
import { Icon } from "react-native-paper";
import { useScheme } from "../theme/scheme";
import { radius, space, touch, type } from "../theme/tokens";
import { Checkable } from "./checkable";
import { officeColors } from "./office-styles";

export interface SegmentedChoiceProps<Value extends string> {
  /** What is being chosen, for screen readers. */
  label: string;
  options: readonly { value: Value; label: string; icon?: string }[];
  value: Value;
  /** Called when another choice than the present one is made. */
  onChange(value: Value): void;
  disabled?: boolean;
}

/** Holds the longest word of a choice, in letters of the usual size. */
const LEAST_WIDTH = 80;

/**
 * Two or three choices side by side, one of which holds. The component kit's own segmented buttons are
 * lower than a thumb needs, and in a browser they tell nobody which one is chosen.
 */
export function SegmentedChoice<Value extends string>(props: SegmentedChoiceProps<Value>) {
  useScheme();
  const { label, options, value, onChange, disabled = false } = props;
  const { fontScale } = useWindowDimensions();
  const width = { flexBasis: LEAST_WIDTH * fontScale };
  return (
    <View
      role="radiogroup"
      aria-label={label}
      style={[styles.group, { borderColor: officeColors.line, backgroundColor: officeColors.surface }]}
    >
      {options.map((option) => {
        const checked = option.value === value;
        const color = checked ? officeColors.amberInk : officeColors.muted;
        return (
          <Checkable
            key={option.value}
            role="radio"
            label={option.label}
            checked={checked}
            disabled={disabled}
            onPress={() => {
              if (!checked) onChange(option.value);
            }}
            style={[styles.segment, width, checked && { backgroundColor: officeColors.amberSoft }]}
          >
            <View style={styles.words}>
              {option.icon !== undefined && <Icon source={option.icon} size={20} color={color} />}
              <Text style={[checked ? type.bodyStrong : type.body, styles.label, { color }]}>
                {option.label}
              </Text>
            </View>
          </Checkable>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  // Where words would be cut off, the choices stand one below the other.
  group: {
    flexDirection: "row",
    flexWrap: "wrap",
    borderWidth: 1,
    borderRadius: radius.control,
    padding: 3,
    gap: 3,
  },
  segment: {
    flexGrow: 1,
    flexShrink: 1,
    minHeight: touch,
    borderRadius: radius.control - 3,
    justifyContent: "center",
  },
  // In large letters the word goes below its icon.
  words: {
    flexDirection: "row",
    flexWrap: "wrap",
    alignItems: "center",
    justifyContent: "center",
    columnGap: space.sm,
  },
  label: { flexShrink: 1, textAlign: "center" },
});

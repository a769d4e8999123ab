import { useRef, useState } from "react";
import {
  ScrollView,
  StyleSheet,
  Text,
  View,
  type LayoutChangeEvent,
  type NativeScrollEvent,
  type NativeSyntheticEvent,
} from "react-native";
import { Icon } from "react-native-paper";
import { selectedState } from "../../frames/selected-state";
import { TouchableRipple } from "../../frames/touchable-ripple";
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
 * sideways: what they have found is to be seen below them, and above the keyboard. An arrow at its end says that
 * there are more, as the last one in sight may end where the screen does.
 */
export function FilterChips<Value extends string>(props: FilterChipsProps<Value>) {
  const { options, value, onChange, disabled = false } = props;
  const { surface, line, muted, live, liveSoft, liveText } = useRoles();
  const { isLonger, hasMore, ...watched } = useHiddenEnd();
  const chips = (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={styles.inSight}
      contentContainerStyle={styles.chips}
      {...watched}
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
  return (
    <View style={styles.row}>
      {chips}
      {isLonger && (
        <View aria-hidden style={!hasMore && styles.atEnd}>
          <Icon source="chevron-right" size={24} color={muted} />
        </View>
      )}
    </View>
  );
}

/** Whether the row is longer than what is in sight of it, and whether there is more of it to the right. */
function useHiddenEnd() {
  const widths = useRef({ inSight: 0, all: 0, passed: 0 });
  const [isLonger, setLonger] = useState(false);
  const [hasMore, setMore] = useState(false);
  function measure(changed: Partial<typeof widths.current>) {
    const { inSight, all, passed } = Object.assign(widths.current, changed);
    // Widths are no whole numbers.
    setLonger(all > inSight + 1);
    setMore(all > inSight + passed + 1);
  }
  return {
    isLonger,
    hasMore,
    onLayout: ({ nativeEvent }: LayoutChangeEvent) => measure({ inSight: nativeEvent.layout.width }),
    onContentSizeChange: (all: number) => measure({ all }),
    onScroll: ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) =>
      measure({ passed: nativeEvent.contentOffset.x }),
    scrollEventThrottle: 100,
  };
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center" },
  inSight: { flex: 1 },
  chips: { gap: space.sm },
  atEnd: { opacity: 0 },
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

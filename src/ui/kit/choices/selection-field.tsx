/*
 * Draws a button that looks like a form field: a label, the words of the current choice or a
 * placeholder, and an arrow pointing down. It keeps no state: a press only calls `onPress`, and
 * the new words come back as `value` from whoever holds the choice. If the field can be refused,
 * the reason stands above it and its border changes.
 */
import { StyleSheet, Text, View } from "react-native";
import { Icon } from "react-native-paper";
import { INVALID, RefusalText, useIsRefused, type RefusableProps } from "../../frames/refusal";
import { TouchableRipple } from "../../frames/touchable-ripple";
import { typeset } from "../../frames/typeset";
import { Note } from "../../frames/words";
import { useRoles } from "../../theme/scheme";
import { radius, space, type } from "../../theme/tokens";
import { KnownIds, useKnownWords } from "../known-records";

export interface SelectionFieldProps extends RefusableProps {
  label: string;
  /** The words of the current choice. */
  value?: string | undefined;
  /** Shown while nothing is chosen. */
  placeholder: string;
  icon: string;
  disabled?: boolean;
  /** The value ends in an amount. Its letters grow only a little: a broken amount would read like a smaller one. */
  hasAmount?: boolean;
  /** Mostly hands a `ChoiceRequest` to the screen. */
  onPress(): void;
}

/** A field that is filled from a list instead of typed into. */
export function SelectionField(props: SelectionFieldProps) {
  // `hasAmount` limits the growth of the words to 1.3 times, while the 0 used otherwise sets no
  // limit.
  const { label, value, placeholder, icon, disabled = false, hasAmount = false, refusedAs, onPress } = props;
  const { background, surface, line, ink, muted, due } = useRoles();
  // Asked on each drawing, before the early return below, as hooks must run in the same order
  // every time.
  const isRefused = useIsRefused({ refusedAs });
  // The placeholder goes the same way as a value, so a screen reader hears "Fuel: Choose coverage"
  // while nothing is chosen. Only a missing value gives way to it; an empty string would be shown
  // as it is. What remains in `known` is for `KnownIds`.
  const { words, spoken, ...known } = useKnownWords()(value ?? placeholder);
  const field = (
    <TouchableRipple
      borderless
      role="button"
      accessibilityLabel={`${label}: ${spoken}`}
      disabled={disabled}
      onPress={onPress}
      {...(isRefused && INVALID)}
      style={[
        styles.field,
        { backgroundColor: disabled ? background : surface, borderColor: isRefused ? due : line },
        isRefused && styles.refused,
      ]}
    >
      <View style={styles.row}>
        <Icon source={icon} size={22} color={muted} />
        <View style={styles.words}>
          <Note>{label}</Note>
          <Text
            maxFontSizeMultiplier={hasAmount ? 1.3 : 0}
            style={value === undefined ? [type.body, { color: muted }] : [type.bodyStrong, { color: ink }]}
          >
            {typeset(words)}
          </Text>
          <KnownIds {...known} />
        </View>
        <Icon source="chevron-down" size={24} color={muted} />
      </View>
    </TouchableRipple>
  );
  // Depends on whether the field can be refused, not on whether it is now. A wrapper that came and
  // went with the refusal would make React build the button anew, and it would lose the focus.
  if (refusedAs === undefined) return field;
  return (
    <View style={styles.around}>
      <RefusalText refusedAs={refusedAs} />
      {field}
    </View>
  );
}

/**
 * `refused` comes after `field` in the list of styles, so its border of 2 replaces the 1. The
 * height is a minimum, which lets large letters make the field taller.
 */
const styles = StyleSheet.create({
  field: { minHeight: 64, justifyContent: "center", borderWidth: 1, borderRadius: radius.control },
  row: {
    flexDirection: "row",
    alignItems: "center",
    gap: space.md,
    paddingVertical: space.sm,
    paddingHorizontal: space.lg,
  },
  words: { flex: 1 },
  refused: { borderWidth: 2 },
  around: { gap: space.xs },
});

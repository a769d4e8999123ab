import { StyleSheet, Text, View } from "react-native";
import { ActivityIndicator, Icon, useTheme, type MD3Theme } from "react-native-paper";
import { radius, space, touch, type } from "../theme/tokens";
import { selectedState } from "./selected-state";
import { TouchableRipple } from "./touchable-ripple";

export interface ActionProps {
  /** The button's text. */
  children: string;
  onPress(): void;
  /** How much the button asks for attention; at first, no more than its words do. */
  mode?: ActionMode;
  disabled?: boolean;
  /** Shows that what was asked for is under way. */
  loading?: boolean;
  icon?: string;
  accessibilityLabel?: string;
  /** Given for one of several choices: whether it is the chosen one. */
  selected?: boolean;
  "aria-expanded"?: boolean;
  /** For a button that belongs to somebody else's brand. */
  colors?: ActionColors;
}

type ActionMode = "contained" | "tonal" | "outlined" | "text";

interface ActionColors {
  background: string;
  text: string;
}

/**
 * A button in the looks of the component kit. The kit's own cuts off words that are wider than the
 * phone, as they are for everybody who reads large letters.
 */
export function Action(props: ActionProps) {
  const { children, onPress, mode = "text", disabled = false, loading = false, icon } = props;
  const { accessibilityLabel = children, selected } = props;
  const { colors } = useTheme();
  const { background, text } = disabled
    ? disabledColors(mode, colors)
    : (props.colors ?? LOOKS[mode](colors));
  const outline = disabled ? colors.surfaceDisabled : colors.outline;
  return (
    <TouchableRipple
      borderless
      role="button"
      accessibilityLabel={accessibilityLabel}
      {...selectedState(selected)}
      aria-expanded={props["aria-expanded"]}
      disabled={disabled}
      onPress={onPress}
      style={[
        styles.button,
        mode === "text" && styles.text,
        { backgroundColor: background, borderColor: mode === "outlined" ? outline : "transparent" },
      ]}
    >
      <View style={styles.words}>
        {loading && <ActivityIndicator size={20} color={text} />}
        {icon !== undefined && <Icon source={icon} size={20} color={text} />}
        <Text style={[styles.label, { color: text }]}>{children}</Text>
      </View>
    </TouchableRipple>
  );
}

type Colors = MD3Theme["colors"];

const LOOKS: Record<ActionMode, (colors: Colors) => ActionColors> = {
  contained: ({ primary, onPrimary }) => ({ background: primary, text: onPrimary }),
  tonal: ({ secondaryContainer, onSecondaryContainer }) => ({
    background: secondaryContainer,
    text: onSecondaryContainer,
  }),
  outlined: ({ primary }) => ({ background: "transparent", text: primary }),
  text: ({ primary }) => ({ background: "transparent", text: primary }),
};

function disabledColors(mode: ActionMode, { surfaceDisabled, onSurfaceDisabled }: Colors): ActionColors {
  const isFilled = mode === "contained" || mode === "tonal";
  return { background: isFilled ? surfaceDisabled : "transparent", text: onSurfaceDisabled };
}

const styles = StyleSheet.create({
  button: {
    minHeight: touch,
    maxWidth: "100%",
    // In every mode, seen or not: a choice must not change its size when it is made.
    borderWidth: 1,
    borderRadius: radius.card,
    justifyContent: "center",
  },
  // Without a frame, the height itself looks like space around the words.
  text: { marginVertical: -space.xs },
  words: {
    flexDirection: "row",
    alignItems: "center",
    justifyContent: "center",
    gap: space.sm,
    paddingVertical: space.md,
    paddingHorizontal: space.lg,
  },
  label: { ...type.small, fontFamily: type.bodyStrong.fontFamily, flexShrink: 1, textAlign: "center" },
});

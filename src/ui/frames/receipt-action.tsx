import { use } from "react";
import { StyleSheet, Text, View, type ViewStyle } from "react-native";
import { ActivityIndicator, Icon } from "react-native-paper";
import { useScheme } from "../theme/scheme";
import { brand, fonts, radius, space, touch, type } from "../theme/tokens";
import { officeColors } from "./office-styles";
import { selectedState } from "./selected-state";
import { Half } from "./side-by-side";
import { TouchableRipple } from "./touchable-ripple";
import { typeset } from "./typeset";

export interface ReceiptActionProps {
  /** The button's text. */
  children: string;
  onPress(): void;
  disabled?: boolean;
  /** Shows that what was asked for is under way. */
  loading?: boolean;
  /** The one thing that the user came to this screen for. */
  primary?: boolean;
  /** A way into a record, among others like it: a row whose words begin at the left, as in any list. */
  opens?: boolean;
  /** For the way back, and for buttons that are seldom needed. */
  quiet?: boolean;
  /** How the words of all buttons of a group begin: muted, so that the difference is read first. */
  sharedWords?: string | undefined;
  /** A second line, in small print. */
  detail?: string | undefined;
  icon?: string;
  accessibilityLabel?: string;
  /** Given for one of several choices: whether it is the chosen one. */
  selected?: boolean;
  "aria-expanded"?: boolean;
  /** Stands on a ticket, which is the colour of paper in both schemes. */
  onPaper?: boolean;
  /** Replaces the button's own colours where a colour has a meaning, such as a refusal or somebody else's brand. */
  colors?: ActionColors;
}

interface ActionColors {
  text: string;
  box?: Pick<ViewStyle, "backgroundColor" | "borderColor">;
}

/** The app's button, on every kind of screen. */
export function ReceiptAction(props: ReceiptActionProps) {
  useScheme();
  const half = use(Half);
  const { children, onPress, disabled = false, primary = false, opens = false, quiet = false } = props;
  const { icon, accessibilityLabel = children } = props;
  const look = { disabled, primary, quiet, selected: props.selected === true };
  const box = boxOf(look);
  const isPlain = !primary && !disabled;
  const onPaper = disabled ? PAPER_AT_REST : primary ? undefined : PAPER;
  const colors = props.onPaper ? onPaper : isPlain ? props.colors : undefined;
  const color = colors?.text ?? textColorOf(look);
  const muted = isPlain && !colors ? officeColors.muted : color;
  return (
    <TouchableRipple
      borderless
      role="button"
      accessibilityLabel={accessibilityLabel}
      {...selectedState(props.selected)}
      aria-expanded={props["aria-expanded"]}
      disabled={disabled}
      onPress={onPress}
      style={[styles.button, box, !quiet && colors?.box, half]}
    >
      <View style={[styles.content, half && styles.halfContent, { margin: WIDEST_BORDER - box.borderWidth }]}>
        {props.loading === true && <ActivityIndicator size={20} color={color} />}
        {icon !== undefined && (
          <Icon source={icon} size={22} color={opens && isPlain ? officeColors.amberInk : color} />
        )}
        <Text
          style={[
            styles.text,
            opens && styles.atLeft,
            quiet && !primary && styles.calm,
            half && styles.halfText,
            { color },
          ]}
        >
          <Label sharedWords={props.sharedWords} muted={muted}>
            {children}
          </Label>
          {props.detail !== undefined && <Text style={type.small}>{`\n${props.detail}`}</Text>}
        </Text>
        {opens && (
          <View style={styles.chevron}>
            <Icon source="chevron-right" size={22} color={muted} />
          </View>
        )}
      </View>
    </TouchableRipple>
  );
}

const PAPER: ActionColors = {
  text: brand.paperInk,
  box: { backgroundColor: brand.paper, borderColor: brand.paperMute },
};

const PAPER_AT_REST: ActionColors = {
  text: brand.paperMute,
  box: { backgroundColor: brand.paper, borderColor: brand.paperLine },
};

function Label({ children, sharedWords, muted }: LabelProps) {
  if (sharedWords === undefined || !children.startsWith(sharedWords)) return typeset(children);
  return (
    <>
      <Text style={{ ...styles.shared, color: muted }}>{sharedWords}</Text>
      {typeset(children.slice(sharedWords.length))}
    </>
  );
}

interface LabelProps extends Pick<ReceiptActionProps, "children" | "sharedWords"> {
  muted: string;
}

interface Look {
  disabled: boolean;
  primary: boolean;
  quiet: boolean;
  selected: boolean;
}

/** A narrower border is made up for with padding, so that nothing below moves when a button changes its look. */
const WIDEST_BORDER = 2;

function boxOf(look: Look) {
  const { disabled, primary, quiet, selected } = look;
  if (quiet && !primary && !selected) return QUIET;
  return {
    backgroundColor: backgroundOf(look),
    borderColor: selected ? officeColors.amberInk : officeColors.line,
    borderWidth: primary && !disabled ? 0 : selected ? 2 : 1,
  };
}

const QUIET = { backgroundColor: "transparent", borderWidth: 0 };

function backgroundOf({ disabled, primary, selected }: Look) {
  if (disabled) return officeColors.gray;
  if (primary) return officeColors.amber;
  return selected ? officeColors.amberSoft : officeColors.surface;
}

function textColorOf({ disabled, primary }: Look) {
  if (disabled) return officeColors.muted;
  return primary ? brand.ground : officeColors.ink;
}

const styles = StyleSheet.create({
  button: { minHeight: touch, maxWidth: "100%", borderRadius: radius.card, justifyContent: "center" },
  content: {
    flexDirection: "row",
    alignItems: "center",
    justifyContent: "center",
    gap: space.sm,
    paddingVertical: 12,
    paddingHorizontal: 17,
  },
  text: { ...type.bodyStrong, flexShrink: 1, lineHeight: 22, textAlign: "center" },
  halfContent: { paddingVertical: space.sm, paddingHorizontal: space.sm },
  halfText: { fontSize: type.small.fontSize, lineHeight: type.small.lineHeight },
  atLeft: { flexGrow: 1, textAlign: "left" },
  // The icon has enough space within itself.
  chevron: { marginHorizontal: -space.xs },
  calm: { fontFamily: fonts.bodyMedium, fontSize: 15 },
  shared: { fontFamily: type.body.fontFamily },
});

import { StyleSheet, Text, View } from "react-native";
import { ActivityIndicator, Icon } from "react-native-paper";
import { useScheme } from "../theme/scheme";
import { brand, radius, space, touch, type } from "../theme/tokens";
import { officeColors } from "./office-styles";
import { selectedState } from "./selected-state";
import { TouchableRipple } from "./touchable-ripple";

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
  /** The way back, and what is seldom needed. */
  quiet?: boolean;
  /** How the words of all buttons of a group begin: muted, so that the difference is read first. */
  sharedWords?: string | undefined;
  /** A second line, in small print. */
  detail?: string | undefined;
  accessibilityLabel?: string;
  /** Given for one of several choices: whether it is the chosen one. */
  selected?: boolean;
  /** Stands on a ticket, which is the colour of paper in both schemes. */
  onPaper?: boolean;
}

/** The app's large button. */
export function ReceiptAction(props: ReceiptActionProps) {
  useScheme();
  const { children, onPress, disabled = false, primary = false, opens = false, accessibilityLabel } = props;
  const look = { disabled, primary, quiet: props.quiet === true, selected: props.selected === true };
  const isPaper = props.onPaper === true && !primary && !disabled;
  const color = isPaper ? brand.paperInk : textColorOf(look);
  return (
    <TouchableRipple
      borderless
      role="button"
      accessibilityLabel={accessibilityLabel ?? children}
      {...selectedState(props.selected)}
      disabled={disabled}
      onPress={onPress}
      style={[styles.button, lookOf(look), isPaper && styles.paper]}
    >
      <View style={styles.content}>
        {props.loading === true && <ActivityIndicator size={20} color={color} />}
        <Text style={[styles.text, opens && styles.atLeft, { color }]}>
          <Label sharedWords={props.sharedWords}>{children}</Label>
          {props.detail !== undefined && <Text style={type.small}>{`\n${props.detail}`}</Text>}
        </Text>
        {opens && <Icon source="chevron-right" size={22} color={officeColors.muted} />}
      </View>
    </TouchableRipple>
  );
}

function Label({ children, sharedWords }: Pick<ReceiptActionProps, "children" | "sharedWords">) {
  if (sharedWords === undefined || !children.startsWith(sharedWords)) return children;
  return (
    <>
      <Text style={{ ...styles.shared, color: officeColors.muted }}>{sharedWords}</Text>
      {children.slice(sharedWords.length)}
    </>
  );
}

interface Look {
  disabled: boolean;
  primary: boolean;
  quiet: boolean;
  selected: boolean;
}

function lookOf(look: Look) {
  const { disabled, primary, quiet, selected } = look;
  if (quiet && !primary) return styles.quiet;
  return {
    backgroundColor: backgroundOf(look),
    borderColor: selected ? officeColors.amberInk : officeColors.line,
    borderWidth: primary && !disabled ? 0 : selected ? 2 : 1,
  };
}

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
  paper: { backgroundColor: brand.paper, borderColor: brand.paperMute },
  // Its frame is there, but unseen: what turns quiet must not change its size.
  quiet: { backgroundColor: "transparent", borderColor: "transparent", borderWidth: 1 },
  content: {
    flexDirection: "row",
    alignItems: "center",
    justifyContent: "center",
    gap: space.sm,
    paddingVertical: 13,
    paddingHorizontal: 18,
  },
  text: { ...type.bodyStrong, flexShrink: 1, lineHeight: 22, textAlign: "center" },
  atLeft: { flexGrow: 1, textAlign: "left" },
  shared: { fontFamily: type.body.fontFamily },
});

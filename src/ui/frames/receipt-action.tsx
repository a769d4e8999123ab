import { StyleSheet, Text } from "react-native";
import { TouchableRipple } from "react-native-paper";
import { brand, radius, touch, type } from "../theme/tokens";
import { officeColors } from "./office-styles";
import { selectedState } from "./selected-state";

export interface ReceiptActionProps {
  /** The button's text. */
  children: string;
  onPress(): void;
  disabled?: boolean;
  /** The one thing that the user came to this screen for. */
  primary?: boolean;
  accessibilityLabel?: string;
  /** Given for one of several choices: whether it is the chosen one. */
  selected?: boolean;
  /** Stands on a ticket, which is the colour of paper in both schemes. */
  onPaper?: boolean;
}

/** The app's large button. */
export function ReceiptAction(props: ReceiptActionProps) {
  const { children, onPress, disabled = false, primary = false, accessibilityLabel, selected } = props;
  const isPaper = props.onPaper === true && !primary && !disabled;
  return (
    <TouchableRipple
      borderless
      role="button"
      accessibilityLabel={accessibilityLabel ?? children}
      {...selectedState(selected)}
      disabled={disabled}
      onPress={onPress}
      style={[
        styles.button,
        lookOf({ disabled, primary, selected: selected === true }),
        isPaper && styles.paper,
      ]}
    >
      <Text style={[styles.text, { color: isPaper ? brand.paperInk : textColorOf({ disabled, primary }) }]}>
        {children}
      </Text>
    </TouchableRipple>
  );
}

interface Look {
  disabled: boolean;
  primary: boolean;
  selected: boolean;
}

function lookOf({ disabled, primary, selected }: Look) {
  return {
    backgroundColor: backgroundOf({ disabled, primary, selected }),
    borderColor: selected ? officeColors.amberInk : officeColors.line,
    borderWidth: primary && !disabled ? 0 : selected ? 2 : 1,
  };
}

function backgroundOf({ disabled, primary, selected }: Look) {
  if (disabled) return officeColors.gray;
  if (primary) return officeColors.amber;
  return selected ? officeColors.amberSoft : officeColors.surface;
}

function textColorOf({ disabled, primary }: Omit<Look, "selected">) {
  if (disabled) return officeColors.muted;
  return primary ? brand.ground : officeColors.ink;
}

const styles = StyleSheet.create({
  button: { minHeight: touch, maxWidth: "100%", borderRadius: radius.card, justifyContent: "center" },
  paper: { backgroundColor: brand.paper, borderColor: brand.paperMute },
  text: {
    ...type.bodyStrong,
    lineHeight: 22,
    textAlign: "center",
    paddingVertical: 13,
    paddingHorizontal: 18,
  },
});

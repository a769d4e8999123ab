import { StyleSheet, Text, View } from "react-native";
import { ActivityIndicator, TouchableRipple } from "react-native-paper";
import { useScheme } from "../theme/scheme";
import { brand, radius, touch, type } from "../theme/tokens";
import { officeColors } from "./office-styles";
import { selectedState } from "./selected-state";

export interface ReceiptActionProps {
  /** The button's text. */
  children: string;
  onPress(): void;
  disabled?: boolean;
  /** Shows that what was asked for is under way. */
  loading?: boolean;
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
  useScheme();
  const { children, onPress, disabled = false, primary = false, accessibilityLabel, selected } = props;
  const isPaper = props.onPaper === true && !primary && !disabled;
  const color = isPaper ? brand.paperInk : textColorOf({ disabled, primary });
  const words = <Text style={[styles.text, { color }]}>{children}</Text>;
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
      {props.loading === true ? (
        <View style={styles.loading}>
          <ActivityIndicator size={20} color={color} />
          {words}
        </View>
      ) : (
        words
      )}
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
  loading: { flexDirection: "row", alignItems: "center", justifyContent: "center", paddingLeft: 18 },
  text: {
    ...type.bodyStrong,
    flexShrink: 1,
    lineHeight: 22,
    textAlign: "center",
    paddingVertical: 13,
    paddingHorizontal: 18,
  },
});

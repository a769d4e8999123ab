import type { ComponentProps, ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { TextInput } from "react-native-paper";
import { useScheme } from "../theme/scheme";
import { radius, space, touch, type } from "../theme/tokens";
import { LiveText } from "./live-text";
import { officeColors } from "./office-styles";
import { RefusalText, useIsRefused, type RefusableProps } from "./refusal";

export interface TextFieldProps
  extends RefusableProps, Omit<ComponentProps<typeof TextInput>, "label" | "mode"> {
  label: string;
  /** What people enter it by: in sight while they type, and where it is refused. */
  facts?: ReactNode;
  /** Buttons at both sides of the field, below its label. */
  before?: ReactNode;
  after?: ReactNode;
}

const NUMBER = /^\d*\.?\d*$/;

/** An outlined field below its label. The component kit's own label is cut off where letters are large. */
export function TextField(props: TextFieldProps) {
  const { label, facts, before, after, refusedAs, onChangeText, ...input } = props;
  useScheme();
  const isRefused = useIsRefused({ refusedAs });
  const isBetween = before !== undefined || after !== undefined;
  const isNumber = input.keyboardType === "decimal-pad";
  // People type "1,500" and "₱1500", and the refusals of such texts seldom say that the comma or the sign is why.
  const isUnreadable = isNumber && !NUMBER.test(input.value ?? "");
  const example = isRefused ? "Such as 1250.50." : "Use only digits and a point, such as 1250.50.";
  return (
    <View style={styles.field}>
      <RefusalText refusedAs={refusedAs} label={label} />
      {facts}
      <Text aria-hidden style={[type.small, { color: officeColors.muted }]}>
        {label}
      </Text>
      {isNumber && (
        <LiveText style={[type.small, { color: officeColors.redInk }]}>
          {isUnreadable ? example : ""}
        </LiveText>
      )}
      <View style={isBetween && styles.row}>
        {before}
        <TextInput
          mode="outlined"
          outlineStyle={styles.outline}
          accessibilityLabel={label}
          error={isUnreadable || isRefused}
          aria-invalid={input.error ?? (isUnreadable || isRefused)}
          // A disabled field must stay readable: the component kit would draw its text too pale.
          theme={{ colors: { onSurfaceDisabled: officeColors.muted } }}
          // Nobody sees a space after a number, or would know why the number is refused.
          onChangeText={(text) => onChangeText?.(isNumber ? text.replaceAll(/\s/g, "") : text)}
          {...(isBetween && { style: styles.between })}
          {...input}
        />
        {after}
      </View>
    </View>
  );
}

export interface FieldButtonProps {
  icon: string;
  /** For a screen reader. */
  label: string;
  onPress(): void;
}

/**
 * What a field takes as `right`: a button at its end, as large as a thumb. No component of its own: the
 * component kit only draws icons that it finds in these places.
 */
export const fieldButton = ({ icon, label, onPress }: FieldButtonProps) => (
  <TextInput.Icon icon={icon} accessibilityLabel={label} onPress={onPress} style={styles.button} />
);

const styles = StyleSheet.create({
  field: { gap: space.xs },
  row: { flexDirection: "row", gap: space.sm },
  between: { flex: 1, minWidth: 0 },
  outline: { borderRadius: radius.control },
  button: { margin: 0, width: touch, height: touch, borderRadius: touch / 2 },
});

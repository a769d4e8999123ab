import type { ComponentProps } from "react";
import { StyleSheet, Text, View } from "react-native";
import { TextInput } from "react-native-paper";
import { useScheme } from "../theme/scheme";
import { radius, space, type } from "../theme/tokens";
import { LiveText } from "./live-text";
import { officeColors } from "./office-styles";

export interface TextFieldProps extends Omit<ComponentProps<typeof TextInput>, "label" | "mode"> {
  label: string;
}

const NUMBER = /^\d*\.?\d*$/;

/** An outlined field below its label. The component kit's own label is cut off where letters are large. */
export function TextField({ label, onChangeText, ...input }: TextFieldProps) {
  useScheme();
  const isNumber = input.keyboardType === "decimal-pad";
  // People type "1,500" and "₱1500". What such a text is refused with seldom says that this is why.
  const isUnreadable = isNumber && !NUMBER.test(input.value ?? "");
  return (
    <View style={styles.field}>
      <Text aria-hidden style={[type.small, { color: officeColors.muted }]}>
        {label}
      </Text>
      {isNumber && (
        <LiveText style={[type.small, { color: officeColors.redInk }]}>
          {isUnreadable ? "Use only digits and a point, such as 1250.50." : ""}
        </LiveText>
      )}
      <TextInput
        mode="outlined"
        outlineStyle={styles.outline}
        accessibilityLabel={label}
        error={isUnreadable}
        // Nobody sees a space after a number, or would know why the number is refused.
        onChangeText={(text) => onChangeText?.(isNumber ? text.replaceAll(/\s/g, "") : text)}
        {...input}
      />
    </View>
  );
}

const styles = StyleSheet.create({ field: { gap: space.xs }, outline: { borderRadius: radius.control } });

import type { ComponentProps } from "react";
import { StyleSheet, Text, View } from "react-native";
import { TextInput } from "react-native-paper";
import { radius, space, type } from "../theme/tokens";
import { officeColors } from "./office-styles";

export interface TextFieldProps extends Omit<ComponentProps<typeof TextInput>, "label" | "mode"> {
  label: string;
}

/** An outlined field below its label. The component kit's own label is cut off where letters are large. */
export function TextField({ label, ...input }: TextFieldProps) {
  return (
    <View style={styles.field}>
      <Text aria-hidden style={[type.small, { color: officeColors.muted }]}>
        {label}
      </Text>
      <TextInput mode="outlined" outlineStyle={styles.outline} accessibilityLabel={label} {...input} />
    </View>
  );
}

const styles = StyleSheet.create({ field: { gap: space.xs }, outline: { borderRadius: radius.control } });

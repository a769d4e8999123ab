import type { ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { officeStyles } from "../frames/office-styles";
import { useScheme } from "../theme/scheme";

/** A form that is no part of a longer one. */
export function FormCard({ title, children }: { title?: string; children: ReactNode }) {
  useScheme();
  return (
    <View style={[officeStyles.card, styles.form]}>
      {title !== undefined && (
        <Text role="heading" style={officeStyles.section}>
          {title}
        </Text>
      )}
      {children}
    </View>
  );
}

const styles = StyleSheet.create({ form: { gap: 16 } });

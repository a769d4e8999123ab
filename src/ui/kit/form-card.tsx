import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { officeStyles } from "../frames/office-styles";
import { Heading } from "../frames/words";
import { useScheme } from "../theme/scheme";

/** A form that is no part of a longer one. */
export function FormCard({ title, children }: { title?: string; children: ReactNode }) {
  useScheme();
  return (
    <View style={[officeStyles.card, styles.form]}>
      {title !== undefined && <Heading>{title}</Heading>}
      {children}
    </View>
  );
}

const styles = StyleSheet.create({ form: { gap: 16 } });

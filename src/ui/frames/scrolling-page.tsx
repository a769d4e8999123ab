import type { ReactNode } from "react";
import { KeyboardAvoidingView, ScrollView, StyleSheet, View, type ViewStyle } from "react-native";
import { officeColors } from "./office-styles";

export interface ScrollingPageProps {
  /** The space around the content. */
  padding: ViewStyle;
  /** Stays below the content and does not scroll with it. */
  footer?: ReactNode;
  children: ReactNode;
}

/** The whole screen in the background colour, its content in one column that stays readable on a tablet. */
export function ScrollingPage({ padding, footer, children }: ScrollingPageProps) {
  return (
    <KeyboardAvoidingView
      behavior="height"
      style={[pageStyles.page, { backgroundColor: officeColors.background }]}
    >
      {/* "handled": a button pressed while the keyboard is open acts at once, not at the second press. */}
      <ScrollView style={pageStyles.page} contentContainerStyle={padding} keyboardShouldPersistTaps="handled">
        <View style={pageStyles.column}>{children}</View>
      </ScrollView>
      {footer}
    </KeyboardAvoidingView>
  );
}

export const pageStyles = StyleSheet.create({
  page: { flex: 1 },
  column: { width: "100%", maxWidth: 680, alignSelf: "center", gap: 16 },
});

import { createContext, use, useCallback, useRef, type ReactNode } from "react";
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
  const page = useRef<ScrollView>(null);
  const scrollToTop = useCallback(() => page.current?.scrollTo({ y: 0 }), []);
  return (
    <KeyboardAvoidingView
      behavior="height"
      style={[pageStyles.page, { backgroundColor: officeColors.background }]}
    >
      {/* "handled": a button pressed while the keyboard is open acts at once, not at the second press. */}
      <ScrollView
        ref={page}
        style={pageStyles.page}
        contentContainerStyle={padding}
        keyboardShouldPersistTaps="handled"
      >
        <ScrollToTop value={scrollToTop}>
          <View style={pageStyles.column}>{children}</View>
        </ScrollToTop>
      </ScrollView>
      {footer}
    </KeyboardAvoidingView>
  );
}

/** For a screen whose buttons may stand far below the line that answers them. */
export const useScrollToTop = () => use(ScrollToTop);

const ScrollToTop = createContext(() => {});

export const pageStyles = StyleSheet.create({
  page: { flex: 1 },
  column: { width: "100%", maxWidth: 680, alignSelf: "center", gap: 16 },
});

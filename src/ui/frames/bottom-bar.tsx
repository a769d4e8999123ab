import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { useRoles } from "../theme/scheme";
import { space } from "../theme/tokens";
import { pageStyles } from "./scrolling-page";

/** Buttons that stay in sight below a screen, however long it is. */
export function BottomBar({ children }: { children: ReactNode }) {
  const { background, line } = useRoles();
  return (
    <View style={[styles.bar, { backgroundColor: background, borderColor: line }]}>
      <View style={[pageStyles.column, styles.buttons]}>{children}</View>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { borderTopWidth: 1, paddingHorizontal: space.lg, paddingVertical: space.sm },
  buttons: { gap: space.sm },
});

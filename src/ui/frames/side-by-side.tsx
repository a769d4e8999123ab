import { createContext, use, useMemo, type ReactNode } from "react";
import { StyleSheet, useWindowDimensions, View, type ViewStyle } from "react-native";
import { space } from "../theme/tokens";

/** Holds every word of a button, in letters of the usual size. */
const LEAST_WIDTH = 120;

/**
 * Two buttons beside each other, in smaller letters than alone, or two things that stand in a `HalfWidth` each.
 * Where the phone draws its letters large, they stand one below the other.
 */
export function SideBySide({ children }: { children: ReactNode }) {
  const { fontScale } = useWindowDimensions();
  const half = useMemo(
    () => ({ flexGrow: 1, flexShrink: 1, flexBasis: LEAST_WIDTH * fontScale }),
    [fontScale],
  );
  return (
    <View style={styles.row}>
      <Half value={half}>{children}</Half>
    </View>
  );
}

/** How a button shares the width with the other one. Null where it stands alone. */
export const Half = createContext<ViewStyle | null>(null);

export const HalfWidth = ({ children }: { children: ReactNode }) => <View style={use(Half)}>{children}</View>;

const styles = StyleSheet.create({ row: { flexDirection: "row", flexWrap: "wrap", gap: space.sm } });

import type { ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { useScheme } from "../theme/scheme";
import { space, touch, type } from "../theme/tokens";
import { officeColors } from "./office-styles";
import { ScreenTitle } from "./screen-title";
import { pageStyles, ScrollingPage } from "./scrolling-page";

export interface ScreenProps {
  title: string;
  /** Stands above the title, in place of the words that tell whose data this is. */
  subtitle?: string;
  /** The user's real account is shown, not a sample. */
  account?: boolean;
  children: ReactNode;
}

/** The frame of the account, access and device screens, and of the company's own screens. */
export function Screen({ title, subtitle, account = false, children }: ScreenProps) {
  useScheme();
  const whose = account ? "Pantrova account" : "Pantrova · Sample data on this phone";
  return (
    <ScrollingPage padding={styles.scroll}>
      <View style={ownStyles.head}>
        <Text style={[type.label, { color: officeColors.muted }]}>{subtitle ?? whose}</Text>
        <ScreenTitle>{title}</ScreenTitle>
      </View>
      {children}
    </ScrollingPage>
  );
}

export const styles = StyleSheet.create({
  scroll: { flexGrow: 1, paddingHorizontal: 16, paddingTop: 16, paddingBottom: 40 },
  content: pageStyles.column,
  card: { gap: 12, padding: 16 },
  button: { minHeight: touch },
});

const ownStyles = StyleSheet.create({ head: { gap: space.xs } });

import { use, type ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { useScheme } from "../theme/scheme";
import { space } from "../theme/tokens";
import { HomeChrome } from "./detail-screen";
import { officeColors } from "./office-styles";
import { ReceiptAction } from "./receipt-action";
import { pageStyles } from "./scrolling-page";

export interface WayBackProps {
  label: string;
  /** Missing while the screen shows a way back of its own. */
  onPress: (() => void) | undefined;
  /** A detail screen. */
  children: ReactNode;
}

/** Keeps the way back in sight below a screen that can be long, above the workspace's tabs. */
export function WayBack({ label, onPress, children }: WayBackProps) {
  useScheme();
  const { action, footer } = use(HomeChrome);
  const { background, line } = officeColors;
  const bar = onPress && (
    <View style={[styles.bar, { backgroundColor: background, borderColor: line }]}>
      <View style={pageStyles.column}>
        <ReceiptAction quiet onPress={onPress}>
          {label}
        </ReceiptAction>
      </View>
    </View>
  );
  const below = (
    <>
      {bar}
      {footer}
    </>
  );
  return <HomeChrome value={{ action, footer: below }}>{children}</HomeChrome>;
}

const styles = StyleSheet.create({
  bar: { borderTopWidth: 1, paddingHorizontal: space.lg, paddingVertical: space.sm },
});

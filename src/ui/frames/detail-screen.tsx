import { createContext, use, type ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { isSessionPreview } from "../../session/settings";
import { fieldCopy } from "../../session/wording";
import { useScheme } from "../theme/scheme";
import { space, type } from "../theme/tokens";
import { officeColors, officeStyles } from "./office-styles";
import { ScreenTitle } from "./screen-title";
import { ScrollingPage, type ScrollingPageProps } from "./scrolling-page";
import { typeset } from "./typeset";

/** What a workspace gives every detail screen beneath it: its account button and its tab bar. */
export const HomeChrome = createContext<{ action?: ReactNode; footer?: ReactNode }>({});

export interface DetailScreenProps extends Pick<ScrollingPageProps, "rows" | "step"> {
  title: string;
  subtitle?: string | undefined;
  /** Beside the title, in place of the workspace's own. */
  action?: ReactNode;
  /** Below the scrolling content, in place of the workspace's own. */
  footer?: ReactNode;
  children: ReactNode;
}

/** The frame of every workspace, field and walkthrough screen. */
export function DetailScreen(props: DetailScreenProps) {
  useScheme();
  const { title, subtitle, action, footer, step, children, rows } = props;
  const chrome = use(HomeChrome);
  const { banner } = fieldCopy(!isSessionPreview);
  const aboveTitle = (
    <>
      {banner !== "" && <Text style={[type.label, { color: officeColors.amberInk }]}>{banner}</Text>}
      {subtitle !== undefined && (
        <Text style={[type.label, styles.subtitle, { color: officeColors.muted }]}>{typeset(subtitle)}</Text>
      )}
    </>
  );
  return (
    <ScrollingPage padding={styles.scroll} footer={footer ?? chrome.footer} rows={rows} step={step}>
      {action ? (
        <View style={styles.words}>
          {aboveTitle}
          <View style={[styles.head, styles.own]}>
            <ScreenTitle style={[officeStyles.title, styles.title]}>{title}</ScreenTitle>
            <View style={styles.action}>{action}</View>
          </View>
        </View>
      ) : (
        <View style={styles.head}>
          <View style={[styles.words, styles.title]}>
            {aboveTitle}
            <ScreenTitle>{title}</ScreenTitle>
          </View>
          {chrome.action}
        </View>
      )}
      {children}
    </ScrollingPage>
  );
}

const styles = StyleSheet.create({
  scroll: { flexGrow: 1, paddingHorizontal: 16, paddingTop: 12, paddingBottom: 40 },
  // Large letters leave the title too little room beside a stamp, which then goes below it.
  head: {
    flexDirection: "row",
    flexWrap: "wrap",
    alignItems: "center",
    columnGap: space.md,
    rowGap: space.sm,
  },
  words: { gap: space.xs },
  title: { flexGrow: 1, flexShrink: 1, flexBasis: "60%" },
  // The action stands beside the title's first line, however long the title is.
  own: { alignItems: "flex-start" },
  action: { maxWidth: "100%", marginLeft: "auto", marginTop: space.xs },
  subtitle: { letterSpacing: 1 },
});

import { router } from "expo-router";
import type { ReactElement, ReactNode } from "react";
import { Image, StyleSheet, Text, View } from "react-native";
import icon from "../../../../assets/brand/icon.png";
import { isSessionPreview } from "../../../session/settings";
import { officeColors } from "../../../ui/frames/office-styles";
import { ScreenTitle } from "../../../ui/frames/screen-title";
import { ScrollingPage } from "../../../ui/frames/scrolling-page";
import { Words } from "../../../ui/frames/words";
import { NavBar } from "../../../ui/kit/nav-bar";
import { useScheme } from "../../../ui/theme/scheme";
import { fonts, space, type } from "../../../ui/theme/tokens";
import { ShellCompany } from "./shell-company";

const TABS = [
  { label: "Today", icon: "home-outline", path: "/" },
  { label: "Trips", icon: "truck-outline", path: "/trips" },
  { label: "Money", icon: "wallet-outline", path: "/money" },
  { label: "More", icon: "dots-horizontal", path: "/more" },
] as const;

export type ShellTab = (typeof TABS)[number]["label"];

export interface OfficeShellProps {
  active: ShellTab;
  /** A line below the tab's name. */
  text?: string;
  children: ReactNode;
  /** A list below the children that can grow for months: only the rows near the screen are drawn. */
  rows?: readonly ReactElement[];
}

/** The frame of the home screen and the tabs beside it. */
export function OfficeShell({ active, text, children, rows }: OfficeShellProps) {
  useScheme();
  return (
    <ScrollingPage
      padding={styles.page}
      rows={rows}
      footer={<NavBar tabs={TABS} active={active} onChange={(label) => label !== active && openTab(label)} />}
    >
      <View style={styles.brand}>
        <Image source={icon} aria-hidden style={styles.icon} />
        <View style={styles.words}>
          <Text style={[styles.name, { color: officeColors.ink }]}>Pantrova</Text>
          {isSessionPreview && <ShellCompany />}
        </View>
        {isSessionPreview && <Text style={[type.label, { color: officeColors.muted }]}>Sample data</Text>}
      </View>
      <View>
        <ScreenTitle>{active}</ScreenTitle>
        {text !== undefined && <Words>{text}</Words>}
      </View>
      {children}
    </ScrollingPage>
  );
}

/** Replaces the tab that is open. A tab that lies below it already, as after a link, is not opened twice. */
export function openTab(label: string) {
  const tab = TABS.find((each) => each.label === label);
  if (tab) router.dismissTo(tab.path);
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, paddingHorizontal: space.lg, paddingTop: space.md, paddingBottom: space.xxl },
  // Large letters leave the name too little room beside the label, which then goes below it.
  brand: {
    flexDirection: "row",
    flexWrap: "wrap",
    alignItems: "center",
    columnGap: space.md,
    rowGap: space.sm,
  },
  icon: { width: 40, height: 40, borderRadius: 10 },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: "50%" },
  name: { fontFamily: fonts.display, fontSize: 22, lineHeight: 26 },
});

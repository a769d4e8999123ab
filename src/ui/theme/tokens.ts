import type { TextStyle } from "react-native";

/** What a scheme is called; the Material themes and the colour roles have one set for each. */
export type ColourScheme = "dark" | "light";

export const brand = {
  ground: "#15171C",
  panel: "#1D2027",
  panel2: "#252932",
  line: "#343944",
  paper: "#F1F1EC",
  paperInk: "#15171C",
  paperMute: "#5E636D",
  paperLine: "#C9CBC4",
  yellow: "#FFC20E",
  sand: "#E5BA82",
  settled: "#3DBE8B",
  overdue: "#FF7D5C",
  info: "#7DB4FF",
} as const;

/** What a colour is for. Each tone has a soft form, for backgrounds. */
export interface ColourRoles {
  background: string;
  surface: string;
  surface2: string;
  line: string;
  outline: string;
  ink: string;
  muted: string;
  /** What is current or selected, and the primary action. */
  live: string;
  onLive: string;
  liveSoft: string;
  /** Action words. */
  liveText: string;
  /** Settled or approved. */
  ok: string;
  okSoft: string;
  /** Overdue or refused. */
  due: string;
  dueSoft: string;
  /** Pending. */
  wait: string;
  waitSoft: string;
  /** Neutral information. */
  info: string;
  infoSoft: string;
  /** A notice strip. */
  notice: string;
  noticeLine: string;
  noticeInk: string;
}

export const roles: Readonly<Record<ColourScheme, Readonly<ColourRoles>>> = {
  dark: {
    background: brand.ground,
    surface: brand.panel,
    surface2: brand.panel2,
    line: brand.line,
    outline: "#6E7482",
    ink: "#EDEEF0",
    muted: "#A3A9B4",
    live: brand.yellow,
    onLive: brand.ground,
    liveSoft: "rgba(255,194,14,0.18)",
    liveText: brand.yellow,
    ok: brand.settled,
    okSoft: "rgba(61,190,139,0.16)",
    due: brand.overdue,
    dueSoft: "rgba(255,125,92,0.18)",
    wait: brand.yellow,
    waitSoft: "rgba(255,194,14,0.16)",
    info: brand.info,
    infoSoft: "rgba(125,180,255,0.16)",
    notice: "#2A2717",
    noticeLine: "#5C4C16",
    noticeInk: "#FFE7A3",
  },
  light: {
    background: "#F6F6F2",
    surface: "#FFFFFF",
    surface2: "#ECEDE8",
    line: "#C9CBC4",
    outline: "#6B707A",
    ink: brand.ground,
    muted: "#4E535D",
    live: brand.yellow,
    onLive: brand.ground,
    liveSoft: "#FFE7A3",
    liveText: "#6B4E00",
    ok: "#1B7A52",
    okSoft: "#DDF2E8",
    due: "#B83A1E",
    dueSoft: "#FBE4DD",
    wait: "#7A5800",
    waitSoft: "#FFF1C7",
    info: "#2F66B8",
    infoSoft: "#E1ECFB",
    notice: "#FFF3CC",
    noticeLine: "#F0D27A",
    noticeInk: "#5A4300",
  },
};

/** Text on tickets, which are the colour of paper in both schemes. */
export const paperTone = { ok: "#1E7A53", due: "#B83A1E", wait: "#7A5800", info: "#2F66B8" } as const;

export const fonts = {
  display: "ArchivoNarrow_700Bold",
  displaySemi: "ArchivoNarrow_600SemiBold",
  body: "Inter_400Regular",
  bodyMedium: "Inter_500Medium",
  bodySemi: "Inter_600SemiBold",
  mono: "IBMPlexMono_500Medium",
  monoSemi: "IBMPlexMono_600SemiBold",
} as const;

export const type = {
  display: { fontFamily: fonts.display, fontSize: 34, lineHeight: 38 },
  title: { fontFamily: fonts.display, fontSize: 28, lineHeight: 32 },
  heading: { fontFamily: fonts.display, fontSize: 21, lineHeight: 26 },
  body: { fontFamily: fonts.body, fontSize: 16, lineHeight: 23 },
  bodyStrong: { fontFamily: fonts.bodySemi, fontSize: 16, lineHeight: 23 },
  small: { fontFamily: fonts.body, fontSize: 14, lineHeight: 20 },
  label: {
    fontFamily: fonts.monoSemi,
    fontSize: 12,
    lineHeight: 16,
    letterSpacing: 1.4,
    textTransform: "uppercase",
  },
  /** Amounts and counts: the digits stand in columns. The size is that of the text around them. */
  figure: { fontFamily: fonts.monoSemi, fontVariant: ["tabular-nums"] },
} satisfies Record<string, TextStyle>;

export const space = { xs: 4, sm: 8, md: 12, lg: 16, xl: 24, xxl: 32 } as const;
export const radius = { ticket: 8, card: 14, control: 12, pill: 999 } as const;

/** The least height of what a thumb has to hit. */
export const touch = 48;

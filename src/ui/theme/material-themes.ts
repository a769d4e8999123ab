/*
 * Builds one react-native-paper theme per colour scheme while the module loads. Each entry of
 * `themes` hands `createTheme` the colours that its scheme states for itself; the remaining ones
 * come from `roles[scheme]`, `brand` and a few fixed values. The fonts are the kit's own table,
 * passed through `inOurFonts`, which asks `familyOf` for the family of each variant.
 */
import { configureFonts, type MD3Theme } from "react-native-paper";
import { brand, fonts, roles, type ColourScheme } from "./tokens";

type FontTable = MD3Theme["fonts"];
/**
 * `Pick` keeps these keys required, so a scheme that leaves one out doesn't compile.
 */
type OwnColours = Pick<
  MD3Theme["colors"],
  | "primary"
  | "onPrimary"
  | "primaryContainer"
  | "onPrimaryContainer"
  | "secondary"
  | "onError"
  | "surfaceDisabled"
  | "onSurfaceDisabled"
>;

/** What the component kit draws with, in our colours and fonts. */
export const themes: Readonly<Record<ColourScheme, MD3Theme>> = {
  dark: createTheme("dark", {
    primary: brand.yellow,
    onPrimary: brand.ground,
    primaryContainer: "#3A3017",
    onPrimaryContainer: "#FFE7A3",
    secondary: brand.sand,
    onError: brand.ground,
    surfaceDisabled: "rgba(237,238,240,0.12)",
    onSurfaceDisabled: "rgba(237,238,240,0.45)",
  }),
  light: createTheme("light", {
    primary: "#6B4E00",
    onPrimary: "#FFFFFF",
    primaryContainer: roles.light.liveSoft,
    onPrimaryContainer: "#3A2A00",
    secondary: "#6B5233",
    onError: "#FFFFFF",
    surfaceDisabled: "rgba(21,23,28,0.12)",
    onSurfaceDisabled: "rgba(21,23,28,0.45)",
  }),
};

/** Used where no scheme has been chosen yet. */
export const theme = themes.dark;

/**
 * `themes` calls this above its declaration, which works because function declarations are
 * hoisted; as a `const` arrow it would throw on load. `own` is spread last into the colours, so it
 * would win over a shared colour of the same name.
 */
function createTheme(scheme: ColourScheme, own: OwnColours): MD3Theme {
  const role = roles[scheme];
  return {
    dark: scheme === "dark",
    mode: "adaptive",
    version: 3,
    isV3: true,
    roundness: 3,
    animation: { scale: 1 },
    fonts: inOurFonts(configureFonts()),
    colors: {
      onSecondary: brand.ground,
      secondaryContainer: role.surface2,
      onSecondaryContainer: role.ink,
      tertiary: role.info,
      onTertiary: brand.ground,
      tertiaryContainer: role.infoSoft,
      onTertiaryContainer: role.ink,
      background: role.background,
      onBackground: role.ink,
      surface: role.surface,
      onSurface: role.ink,
      surfaceVariant: role.surface2,
      onSurfaceVariant: role.muted,
      outline: role.outline,
      outlineVariant: role.line,
      error: role.due,
      errorContainer: role.dueSoft,
      onErrorContainer: role.ink,
      inverseSurface: brand.paper,
      inverseOnSurface: brand.paperInk,
      inversePrimary: "#8A6400",
      elevation: {
        level0: "transparent",
        level1: role.surface,
        level2: role.surface2,
        level3: role.surface2,
        level4: role.surface2,
        level5: role.surface2,
      },
      shadow: "#000000",
      scrim: "#000000",
      backdrop: "rgba(11,12,15,0.6)",
      ...own,
    },
  };
}

function inOurFonts(kit: FontTable): FontTable {
  // Size, line height and letter spacing stay as the kit set them; just family and weight are
  // replaced.
  const variants = Object.entries(kit).map(([variant, font]) => [
    variant,
    // The font family has its weight itself: if it were asked for again, a browser would thicken the letters once more.
    { ...font, fontFamily: familyOf(variant), fontWeight: "400" },
  ]);
  // `Object.fromEntries` forgets the key names. The cast holds because each variant goes back
  // under the key it came from.
  return Object.fromEntries(variants) as FontTable;
}

function familyOf(variant: string) {
  // This has to come before the next test, which matches `titleLarge` too: `titleLarge` gets the
  // display font, `titleMedium` the semi-bold one, and `bodyLarge` falls through to the last line.
  if (/^(display|headline)|^titleLarge$/.test(variant)) return fonts.display;
  if (/^(title|label)/.test(variant)) return fonts.bodySemi;
  return fonts.body;
}

import { StyleSheet } from "react-native";
import { currentRoles, currentScheme } from "../theme/scheme";
import { radius, roles, touch, type, type ColourRoles } from "../theme/tokens";

const ROLE_OF = {
  background: "background",
  surface: "surface",
  ink: "ink",
  muted: "muted",
  line: "line",
  amber: "live",
  amberSoft: "liveSoft",
  amberInk: "liveText",
  blue: "infoSoft",
  blueInk: "info",
  green: "okSoft",
  greenInk: "ok",
  gray: "surface2",
  grayInk: "muted",
  red: "dueSoft",
  redInk: "due",
} as const satisfies Record<string, keyof ColourRoles>;

/** The colours of the current scheme. Read them while rendering, never once at load. */
export const officeColors = lookedUpOnRead<Record<keyof typeof ROLE_OF, string>>(
  ROLE_OF,
  (colour) => currentRoles()[ROLE_OF[colour]],
);

const STYLES = { dark: createStyles(roles.dark), light: createStyles(roles.light) };

/** The shared styles of the current scheme. Read them while rendering, never once at load. */
export const officeStyles = lookedUpOnRead<ReturnType<typeof createStyles>>(
  STYLES.dark,
  (style) => STYLES[currentScheme()][style],
);

function createStyles(role: Readonly<ColourRoles>) {
  return StyleSheet.create({
    row: { flexDirection: "row", alignItems: "center", gap: 10, flexWrap: "wrap" },
    between: {
      flexDirection: "row",
      alignItems: "center",
      justifyContent: "space-between",
      gap: 12,
      flexWrap: "wrap",
    },
    title: { ...type.title, color: role.ink },
    section: { ...type.heading, color: role.ink },
    body: { ...type.body, color: role.muted },
    card: {
      backgroundColor: role.surface,
      borderWidth: 1,
      borderColor: role.line,
      borderRadius: radius.card,
      padding: 16,
      gap: 8,
    },
    primary: { borderRadius: radius.control, backgroundColor: role.live },
    button: { minHeight: touch },
  });
}

/** An object with the keys of `names`, each of which is looked up again whenever it is read. */
function lookedUpOnRead<Table extends object>(
  names: Record<keyof Table, unknown>,
  lookUp: <Key extends keyof Table>(key: Key) => Table[Key],
): Readonly<Table> {
  const table = {} as Table;
  for (const key of Object.keys(names) as (keyof Table)[]) {
    Object.defineProperty(table, key, { enumerable: true, get: () => lookUp(key) });
  }
  return table;
}

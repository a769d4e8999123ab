import type { ReactNode } from "react";
import { StyleSheet, Text } from "react-native";
import { UUID_PATTERN } from "../../basics/identifiers";
import { currentRoles } from "../theme/scheme";
import { fonts, type } from "../theme/tokens";

const NUMBER = "\\d[\\d,]*(?:\\.\\d+)?";
const TYPESET = new RegExp(
  `((?:field_)?[0-9a-f]{64}|${UUID_PATTERN}|-?₱-?[\\d,]+\\.\\d\\d|PHP ${NUMBER}|${NUMBER} PHP)`,
  "gi",
);
/** People know a trip by the last letters of its id: so many of them. */
const KNOWN_LETTERS = 6;

/**
 * The same text with its amounts in the figures' font and its long ids in small print, of which only the end stands
 * out.
 */
export function typeset(text: string): ReactNode {
  const parts = text.split(TYPESET);
  // `split` puts the amounts and ids at the odd places.
  return parts.length === 1
    ? text
    : parts.map((part, place) => {
        if (place % 2 === 0) return part;
        return /₱|php/i.test(part) ? (
          <Amount key={place}>{part}</Amount>
        ) : (
          <LongId key={place}>{part}</LongId>
        );
      });
}

function Amount({ children }: { children: string }) {
  return <Text style={type.figure}>{children}</Text>;
}

function LongId({ children }: { children: string }) {
  const { muted, ink } = currentRoles();
  return (
    <Text style={[styles.id, { color: muted }]}>
      {children.slice(0, -KNOWN_LETTERS)}
      <Text style={[styles.end, { color: ink }]}>{children.slice(-KNOWN_LETTERS)}</Text>
    </Text>
  );
}

const styles = StyleSheet.create({
  id: { fontFamily: fonts.mono, fontSize: 12, letterSpacing: 0, textTransform: "none" },
  end: { fontFamily: fonts.monoSemi, textTransform: "uppercase" },
});

import type { ReactNode } from "react";
import { StyleSheet, Text, View, type StyleProp, type ViewStyle } from "react-native";
import { brand, fonts, paperTone, radius, space, type } from "../theme/tokens";
import { DashedRule } from "./dashed-rule";
import type { Tone } from "./tone";

export interface TicketProps {
  label: string;
  /** At the other end of the band. */
  right?: string | undefined;
  /** Mostly `TicketRow`s. */
  children: ReactNode;
  style?: StyleProp<ViewStyle>;
  /** Reads the whole ticket as one, in these words: only for a ticket without buttons. */
  accessibilityLabel?: string;
}

/** A slip of paper torn off its pad. Like paper it looks the same in both schemes. */
export function Ticket({ label, right, children, style, accessibilityLabel }: TicketProps) {
  const isOne = accessibilityLabel !== undefined;
  return (
    <View
      {...(isOne && { accessible: true, accessibilityLabel, role: "group" })}
      style={[styles.ticket, style]}
    >
      <View style={styles.band}>
        <Text numberOfLines={2} style={styles.bandText}>
          {label}
        </Text>
        {right !== undefined && <Text style={[styles.bandText, styles.right]}>{right}</Text>}
      </View>
      <View style={styles.body}>{children}</View>
      <View aria-hidden style={styles.edge}>
        {TEETH.map((tooth) => (
          <View key={tooth} style={styles.tooth} />
        ))}
      </View>
    </View>
  );
}

/** Enough for a tablet; a phone cuts the row off at its own width. */
const TEETH = Array.from({ length: 64 }, (_, place) => place);
const TOOTH = 12;

export interface TicketRowProps {
  label: string;
  value: string;
  /** The value is an amount or a count. */
  figure?: boolean;
  tone?: Tone | undefined;
  /** Has no line below it. */
  last?: boolean;
}

export function TicketRow({ label, value, figure = false, tone, last = false }: TicketRowProps) {
  const color = tone ? paperTone[tone] : brand.paperInk;
  return (
    <>
      <View style={styles.row}>
        <Text style={styles.label}>{label}</Text>
        <Text selectable style={[styles.value, figure && type.figure, { color }]}>
          {value}
        </Text>
      </View>
      {!last && <DashedRule />}
    </>
  );
}

const styles = StyleSheet.create({
  ticket: { marginBottom: space.xs },
  band: {
    flexDirection: "row",
    justifyContent: "space-between",
    alignItems: "center",
    gap: space.md,
    backgroundColor: brand.yellow,
    borderTopLeftRadius: radius.ticket,
    borderTopRightRadius: radius.ticket,
    paddingVertical: space.sm,
    paddingHorizontal: space.lg,
  },
  bandText: {
    flexShrink: 1,
    fontFamily: fonts.monoSemi,
    fontSize: 12,
    lineHeight: 16,
    letterSpacing: 1.3,
    textTransform: "uppercase",
    color: brand.paperInk,
  },
  right: { textAlign: "right" },
  // These lines set the paper off from a light screen.
  body: {
    backgroundColor: brand.paper,
    borderColor: brand.paperLine,
    borderLeftWidth: 1,
    borderRightWidth: 1,
    paddingHorizontal: space.lg - 1,
    paddingVertical: space.sm,
  },
  // Shows only the lower half of each disc, which makes the torn edge.
  edge: { flexDirection: "row", height: TOOTH / 2, overflow: "hidden" },
  tooth: {
    flexShrink: 0,
    width: TOOTH,
    height: TOOTH,
    borderRadius: TOOTH / 2,
    marginTop: -TOOTH / 2,
    borderWidth: 1,
    borderColor: brand.paperLine,
    backgroundColor: brand.paper,
  },
  row: {
    flexDirection: "row",
    flexWrap: "wrap",
    alignItems: "center",
    columnGap: space.md,
    paddingVertical: space.sm,
  },
  label: { fontFamily: fonts.body, fontSize: 14, lineHeight: 20, color: brand.paperMute },
  value: {
    flexShrink: 1,
    marginLeft: "auto",
    fontFamily: fonts.bodySemi,
    fontSize: 15,
    lineHeight: 21,
    textAlign: "right",
  },
});

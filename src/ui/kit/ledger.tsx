/*
 * Draws a bordered box of rows, each with a name on the left and an amount on the right.
 * `LedgerRow` decides whether a row is a button or plain, and hands the words and figures to
 * `Balance` in both cases, so the two kinds look alike but for the arrow. Colours are read from
 * the roles at render.
 */
import type { ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { Icon } from "react-native-paper";
import { TouchableRipple } from "../frames/touchable-ripple";
import { Line, Note } from "../frames/words";
import { useRoles } from "../theme/scheme";
import { radius, space, type } from "../theme/tokens";
import { MoneyFigure } from "./money-figure";
import type { Tone } from "./tone";

/** A list of amounts. Its children are `LedgerRow`s. */
export function Ledger({ children }: { children: ReactNode }) {
  const { surface, line } = useRoles();
  return <View style={[styles.ledger, { backgroundColor: surface, borderColor: line }]}>{children}</View>;
}

export interface LedgerRowProps {
  name: string;
  /** As `formatPesos` writes it. */
  amount: string;
  detail?: string | undefined;
  /**
   * The role that colours both the amount and the chip. Without it the amount has the usual ink
   * and the chip is muted.
   */
  tone?: Tone | undefined;
  /** A word below the amount, for what it is or what is odd about it. */
  chip?: string | undefined;
  /** Makes the row a button. */
  onPress?: (() => void) | undefined;
  /**
   * Counts only together with `onPress`, as a plain row has nothing to disable.
   */
  disabled?: boolean;
}

export function LedgerRow({ onPress, disabled = false, ...row }: LedgerRowProps) {
  const roles = useRoles();
  const box = [styles.row, { borderBottomColor: roles.line }];
  // A row that leads nowhere gets neither the button role nor the arrow, so it promises no action
  // to the eye or to a screen reader.
  if (!onPress) {
    return (
      <View style={box}>
        <Balance {...row} />
      </View>
    );
  }
  return (
    <TouchableRipple role="button" disabled={disabled} onPress={onPress}>
      <View style={box}>
        <Balance {...row} />
        <Icon source="chevron-right" size={22} color={roles.muted} />
      </View>
    </TouchableRipple>
  );
}

function Balance({ name, amount, detail, tone, chip }: LedgerRowProps) {
  const roles = useRoles();
  // Stays undefined without a tone, which lets `MoneyFigure` and the chip each fall back to their
  // own colour.
  const toneColor = tone && roles[tone];
  return (
    <>
      <View style={styles.words}>
        <Line strong>{name}</Line>
        {detail !== undefined && <Note>{detail}</Note>}
      </View>
      <View style={styles.amount}>
        <MoneyFigure color={toneColor} style={styles.right}>
          {amount}
        </MoneyFigure>
        {chip !== undefined && (
          <Text style={[type.label, styles.chip, { color: toneColor ?? roles.muted }]}>{chip}</Text>
        )}
      </View>
    </>
  );
}

/**
 * The name asks for 40% of the row and grows into what is left. The automatic left margin keeps
 * the amount at the right edge, also when it has wrapped below the name. The ledger hides overflow
 * so that its rows don't cover the rounded corners.
 */
const styles = StyleSheet.create({
  ledger: { borderWidth: 1, borderRadius: radius.card, overflow: "hidden" },
  // An amount that leaves no room for its name, as in large letters, goes below it.
  row: {
    flexDirection: "row",
    flexWrap: "wrap",
    alignItems: "center",
    columnGap: space.md,
    rowGap: space.xs,
    borderBottomWidth: StyleSheet.hairlineWidth,
    paddingVertical: space.md,
    paddingHorizontal: space.lg,
  },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: "40%", gap: 2 },
  amount: { flexShrink: 1, marginLeft: "auto", alignItems: "flex-end", gap: 2 },
  right: { textAlign: "right" },
  chip: { fontSize: 11, textAlign: "right" },
});

import { StyleSheet, Text, View } from "react-native";
import { formatPesos, type Centavos } from "../../../money-book/money";
import { typeset } from "../../frames/typeset";
import { useRoles } from "../../theme/scheme";
import { type } from "../../theme/tokens";
import { MoneyFigure } from "../money-figure";

export interface AmountLineProps {
  /** The words before the amount, with the space between them. */
  label: string;
  /** The amount as `formatPesos` writes it, or as it was entered, after its PHP. */
  children: string;
  /** The words after it. */
  after?: string | undefined;
  /** How far the line stands out of those around it. */
  weight?: "strong" | "heading";
  color?: string | undefined;
}

/**
 * A line of words with an amount that stands out from them. An amount that doesn't fit goes below the words
 * whole: broken after its minus, it would read as money that is there.
 */
export function AmountLine({ label, children, after, weight, color }: AmountLineProps) {
  const { ink, muted } = useRoles();
  const words = [weight ? LOOKS[weight] : type.body, { color: color ?? (weight ? ink : muted) }];
  // The dot stays behind the amount when the words after it go to the next line.
  const dot = after?.startsWith(DOT) === true ? DOT : "";
  return (
    <View style={styles.line}>
      <Text style={words}>{typeset(label)}</Text>
      <MoneyFigure color={color} size={weight === "heading" ? type.heading.fontSize : undefined}>
        {children}
      </MoneyFigure>
      {dot !== "" && <Text style={words}>{dot}</Text>}
      {after !== undefined && after !== dot && <Text style={words}>{typeset(after.slice(dot.length))}</Text>}
    </View>
  );
}

/** Amounts that belong together, on one line as far as they fit. Each stands with its words. */
export function AmountsLine({ amounts }: { amounts: Readonly<Record<string, Centavos>> }) {
  const labels = Object.keys(amounts);
  return (
    <View style={styles.line}>
      {labels.map((label, place) => (
        <AmountLine key={label} label={`${label}: `} after={place + 1 < labels.length ? DOT : undefined}>
          {formatPesos(amounts[label]!)}
        </AmountLine>
      ))}
    </View>
  );
}

const DOT = " · ";
const LOOKS = { strong: type.bodyStrong, heading: type.heading };

const styles = StyleSheet.create({
  // Without this limit, a long line beside another amount would reach beyond the screen instead of wrapping.
  line: { flexDirection: "row", flexWrap: "wrap", alignItems: "baseline", maxWidth: "100%" },
});

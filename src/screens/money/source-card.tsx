import type { ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { officeStyles } from "../../ui/frames/office-styles";
import { Heading } from "../../ui/frames/words";
import { useRoles } from "../../ui/theme/scheme";
import { type } from "../../ui/theme/tokens";

/** One record of the company's money, line by line. */
export function SourceCard({ title, children }: { title: string; children: ReactNode }) {
  useRoles();
  return (
    <View style={officeStyles.card}>
      <Heading>{title}</Heading>
      {children}
    </View>
  );
}

export function SourceLine({ children, strong = false }: { children: string; strong?: boolean }) {
  const { ink } = useRoles();
  return <Text style={[strong ? type.bodyStrong : type.body, { color: ink }]}>{children}</Text>;
}

/** What explains the record, or was said about it. */
export function SourceNote({ children, selectable }: { children: string; selectable?: boolean }) {
  const { muted } = useRoles();
  return (
    <Text selectable={selectable} style={[type.small, { color: muted }]}>
      {children}
    </Text>
  );
}

/** The one amount that the record is about. It never breaks after its minus, as a line of text would. */
export function SourceAmount({ label, children }: { label?: string; children: string }) {
  useRoles();
  return (
    <View style={styles.amount}>
      {label !== undefined && <Text style={officeStyles.title}>{label}</Text>}
      <Text maxFontSizeMultiplier={LARGEST_MULTIPLIER} style={officeStyles.title}>
        {children}
      </Text>
    </View>
  );
}

/** So that millions of pesos stay on one line of a small phone. */
const LARGEST_MULTIPLIER = 1.4;

const styles = StyleSheet.create({ amount: { flexDirection: "row", flexWrap: "wrap" } });

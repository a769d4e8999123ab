import type { ReactNode } from "react";
import { Text, View } from "react-native";
import { officeStyles } from "../../ui/frames/office-styles";
import { useRoles } from "../../ui/theme/scheme";
import { type } from "../../ui/theme/tokens";

/** One record of the company's money, line by line. */
export function SourceCard({ title, children }: { title: string; children: ReactNode }) {
  useRoles();
  return (
    <View style={officeStyles.card}>
      <Text role="heading" style={officeStyles.section}>
        {title}
      </Text>
      {children}
    </View>
  );
}

export function SourceLine({ children }: { children: string }) {
  const { ink } = useRoles();
  return <Text style={[type.body, { color: ink }]}>{children}</Text>;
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

/** The one amount that the record is about. */
export function SourceAmount({ children }: { children: string }) {
  useRoles();
  return (
    <Text maxFontSizeMultiplier={LARGEST_MULTIPLIER} style={officeStyles.title}>
      {children}
    </Text>
  );
}

/** So that millions of pesos stay on one line of a small phone. */
const LARGEST_MULTIPLIER = 1.4;

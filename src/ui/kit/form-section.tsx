/*
 * Draws a card whose first row holds a coloured number badge and a heading, with the caller's
 * children stacked below. The badge takes its colours from `useRoles` at render, while the
 * measures stay in a static sheet.
 */
import type { ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { Card } from "../frames/card";
import { Heading } from "../frames/words";
import { useRoles } from "../theme/scheme";
import { space, type } from "../theme/tokens";

export interface FormSectionProps {
  /** Its place in the form, such as "01". */
  number: string;
  title: string;
  children: ReactNode;
}

/** A numbered step of a long form. */
export function FormSection({ number, title, children }: FormSectionProps) {
  const { liveSoft, liveText } = useRoles();
  return (
    <Card style={styles.section}>
      <View style={styles.head}>
        <Text style={[type.label, styles.number, { backgroundColor: liveSoft, color: liveText }]}>
          {number}
        </Text>
        <Heading style={styles.title}>{title}</Heading>
      </View>
      {children}
    </Card>
  );
}

/**
 * The badge clips its background to its rounded corners, and the title takes the width the badge
 * leaves, so a long title wraps beside it.
 */
const styles = StyleSheet.create({
  section: { gap: 16 },
  head: { flexDirection: "row", alignItems: "center", gap: space.md },
  number: { borderRadius: 6, overflow: "hidden", paddingVertical: space.xs, paddingHorizontal: space.sm },
  title: { flex: 1 },
});

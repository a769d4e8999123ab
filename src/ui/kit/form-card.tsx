import type { ReactNode } from "react";
import { StyleSheet } from "react-native";
import { Card } from "../frames/card";

/** A form that is no part of a longer one. */
export function FormCard({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <Card title={title} style={styles.form}>
      {children}
    </Card>
  );
}

const styles = StyleSheet.create({ form: { gap: 16 } });

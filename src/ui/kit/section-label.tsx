import { StyleSheet, Text } from "react-native";
import { useRoles } from "../theme/scheme";
import { space, type } from "../theme/tokens";

/** The quiet heading of a part of a screen. */
export function SectionLabel({ children }: { children: string }) {
  const { muted } = useRoles();
  return (
    <Text role="heading" aria-level={2} style={[type.label, styles.label, { color: muted }]}>
      {children}
    </Text>
  );
}

const styles = StyleSheet.create({ label: { marginTop: space.sm } });

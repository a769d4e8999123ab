import { StyleSheet, Text } from "react-native";
import { useTheme } from "react-native-paper";
import { useReports } from "../lab-reports";
import { space, type } from "../theme/tokens";

/** Tells what the lab has saved on this phone, and that none of it is sent anywhere. */
export function LabBanner() {
  const { reports, error } = useReports();
  const { colors } = useTheme();
  const words = error
    ? "Storage unavailable · Saving blocked"
    : `${reports.length} saved locally · Upload unavailable in this lab`;
  return (
    <Text
      aria-live="polite"
      style={[styles.line, { backgroundColor: colors.primaryContainer, color: colors.onPrimaryContainer }]}
    >
      {words}
    </Text>
  );
}

const styles = StyleSheet.create({
  line: { ...type.small, paddingHorizontal: space.lg, paddingVertical: space.sm },
});

import { router, type Href } from "expo-router";
import { StyleSheet, Text, View } from "react-native";
import { Icon } from "react-native-paper";
import { isSessionPreview } from "../../../session/settings";
import { officeColors, officeStyles } from "../../../ui/frames/office-styles";
import { TouchableRipple } from "../../../ui/frames/touchable-ripple";
import { useScheme } from "../../../ui/theme/scheme";
import { space, type } from "../../../ui/theme/tokens";
import { OfficeShell } from "./office-shell";

interface Tool {
  title: string;
  icon: string;
  path: Href & string;
}

const ACCOUNT: Tool = { title: "Your account", icon: "account-circle-outline", path: "/account" };
const FIELD_WORK: Tool = {
  title: "Field work & Office intake",
  icon: "cloud-sync-outline",
  path: "/field-workspace-preview",
};
const LAB_TOOLS: readonly Tool[] = [
  { title: "Your deliveries", icon: "camera-outline", path: "/field-deliveries" },
  { title: "Saved reports", icon: "file-document-outline", path: "/reports" },
  { title: "Company catalogue", icon: "folder-outline", path: "/catalogue" },
  { title: "Trip walkthrough", icon: "truck-outline", path: "/trip-walkthrough" },
  { title: "Trip dispatch & save recovery", icon: "restore", path: "/trip-dispatch" },
  { title: "Company trip controls preview", icon: "clipboard-outline", path: "/trip-controls-preview" },
  { title: "Company & team preview", icon: "account-group-outline", path: "/team" },
  { title: "Company access preview", icon: "shield-account-outline", path: "/access" },
  { title: "Device & storage checks", icon: "database-check-outline", path: "/checks" },
];

/** The tab of everything that is opened now and then. */
export function More({ isPreview = isSessionPreview }: { isPreview?: boolean }) {
  const tools = [ACCOUNT, FIELD_WORK, ...(isPreview ? LAB_TOOLS : [])];
  return (
    <OfficeShell
      active="More"
      text="Company tools and local testing. Sample workflows never send messages or post money."
    >
      {tools.map((tool) => (
        <ToolCard key={tool.path} {...tool} />
      ))}
    </OfficeShell>
  );
}

function ToolCard({ title, icon, path }: Tool) {
  useScheme();
  return (
    <TouchableRipple
      borderless
      role="button"
      accessibilityLabel={title}
      onPress={() => router.push(path)}
      style={officeStyles.card}
    >
      <View style={styles.row}>
        <Icon source={icon} size={24} color={officeColors.amberInk} />
        <Text numberOfLines={3} style={[type.bodyStrong, styles.title, { color: officeColors.ink }]}>
          {title}
        </Text>
        <Icon source="chevron-right" size={24} color={officeColors.muted} />
      </View>
    </TouchableRipple>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", alignItems: "center", gap: space.md },
  title: { flex: 1 },
});

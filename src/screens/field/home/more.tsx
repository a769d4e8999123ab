/*
 * Draws the More tab as one list of buttons, each of which pushes its tool's route on top of the
 * tab. The account and field work are there in every build, and the lab's tools join them only
 * when the preview flag is set. That flag comes from the session settings unless the caller passes
 * its own.
 */
import { router, type Href } from "expo-router";
import { isSessionPreview } from "../../../session/settings";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { OfficeShell } from "./office-shell";

interface Tool {
  title: string;
  icon: string;
  /**
   * Both a route that expo-router accepts and a plain string, because it also serves as the React
   * key of its button. Two tools with the same path would therefore clash.
   */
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
  // Outside a preview an empty list is spread here, so two buttons remain; in a preview the lab's
  // tools follow them in the order written above.
  const tools = [ACCOUNT, FIELD_WORK, ...(isPreview ? LAB_TOOLS : [])];
  return (
    <OfficeShell
      active="More"
      text="Company tools and local testing. Sample workflows never send messages or post money."
    >
      {tools.map(({ title, icon, path }) => (
        <ReceiptAction key={path} opens icon={icon} onPress={() => router.push(path)}>
          {title}
        </ReceiptAction>
      ))}
    </OfficeShell>
  );
}

import { router } from "expo-router";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import type { FieldTodayState } from "./company-today";

export const SIGN_IN_TO_FIELD_WORK = "Sign in to company field work";

/** Leads from a screen that only shows the company's work to the workspace where it is done. */
export const openFieldWork = () => router.push("/field-workspace-preview");

export const FieldWorkButton = ({ children }: { children: string }) => (
  <ReceiptAction primary onPress={openFieldWork}>
    {children}
  </ReceiptAction>
);

/** What the button is called beside the company's trips. */
export function dispatchLabel({ kind }: NonNullable<FieldTodayState>): string {
  if (kind === "ready") return "Open dispatch";
  return kind === "driver" ? "Open your field work" : SIGN_IN_TO_FIELD_WORK;
}

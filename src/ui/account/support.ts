import { links } from "../../platform/links";
import { sessionSettings } from "../../session/settings";

/** The mailbox of the people who help users. A preview build names one that is nobody's. */
export const SUPPORT_EMAIL = sessionSettings?.supportEmail ?? "support@pantrova.example";

/** Begins a mail to support. On a phone without a mail program the address can still be read on screen. */
export function writeToSupport(subject: string): void {
  links.open(`mailto:${SUPPORT_EMAIL}?subject=${encodeURIComponent(subject)}`).catch(() => {});
}

import { sessionSettings } from "../../session/settings";

/** The mailbox of the people who help users. A preview build has none, and names none. */
export const SUPPORT_EMAIL = sessionSettings?.supportEmail;

export const mailLink = (mailbox: string, subject: string) =>
  `mailto:${mailbox}?subject=${encodeURIComponent(subject)}`;

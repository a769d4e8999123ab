import type { Links } from "./ports";

export const links: Links = {
  async open(address) {
    const link = document.createElement("a");
    link.href = address;
    link.rel = "noopener noreferrer";
    // Mail and authenticator addresses go to another program: a tab of theirs would stay empty.
    if (/^https?:/i.test(address)) link.target = "_blank";
    link.click();
  },
  async openAppSettings() {
    throw new Error("A page cannot open the browser's settings.");
  },
};

import type { CashAction } from "../../../money-book/model/commands";

/** What happened to a driver's cash, as it is entered and looked back on; its records have words of their own. */
export const cashLabels: Readonly<Record<"collection" | CashAction, string>> = {
  collection: "Verified cash collection",
  advance: "Cash advance issued",
  handover: "Cash handover received",
  expense: "Company-cash expense paid",
  count: "Actual cash count",
};

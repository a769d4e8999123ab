import type { CashAction } from "../../../money-book/model/commands";

/** What can happen to a driver's cash, in the words of its form. The saved records have words of their own. */
export const cashLabels: Readonly<Record<"collection" | CashAction, string>> = {
  collection: "Verified cash collection",
  advance: "Cash advance issued",
  handover: "Cash handover received",
  expense: "Company-cash expense paid",
  count: "Actual cash count",
};

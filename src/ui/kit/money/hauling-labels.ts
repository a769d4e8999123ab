import type { HaulingMode } from "../../../money-book/model/commands";

/** How hauling is charged, in the order in which it is offered. */
export const haulingLabels: Readonly<Record<HaulingMode, string>> = {
  included: "Included in material rates",
  separate: "Separate hauling fee",
  none: "No hauling charge",
};

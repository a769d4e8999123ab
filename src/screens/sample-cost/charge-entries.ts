import type { ChargeDraft } from "../../ui/kit/money/charge-form";

/** Whether leaving the form would lose anything. A rate that was emptied again is none. */
export const hasChargeEntries = ({ rates, mode, hauling, note, reviewed }: ChargeDraft): boolean =>
  Object.values(rates).some((rate) => rate !== "") ||
  mode !== null ||
  hauling !== "" ||
  note !== "" ||
  reviewed;

/** In place of what a trip earned while its costs can't be added up. */
export const MARGIN_UNAVAILABLE =
  "Expense summary unavailable. Keep the saved claims; no partial total is shown.";

import type { ChargeDraft } from "./charge-form";

/** Whether leaving the form would lose anything. A rate that was emptied again is none. */
export const hasChargeEntries = ({ rates, mode, hauling, note, reviewed }: ChargeDraft): boolean =>
  Object.values(rates).some((rate) => rate !== "") ||
  mode !== null ||
  hauling !== "" ||
  note !== "" ||
  reviewed;

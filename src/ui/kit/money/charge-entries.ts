import type { ChargeDraft } from "./charge-form";

/** Whether leaving the form would lose any entry. An emptied rate doesn't count. */
export const hasChargeEntries = ({ rates, mode, hauling, note, reviewed }: ChargeDraft): boolean =>
  Object.values(rates).some((rate) => rate !== "") ||
  mode !== null ||
  hauling !== "" ||
  note !== "" ||
  reviewed;

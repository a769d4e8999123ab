import type { CashEntry } from "../model/records";
import type { Centavos } from "../money";

/** Which way each action moves the tracked balance of a driver. A count only compares with it. */
const DIRECTIONS: Readonly<Record<CashEntry["action"], 1 | 0 | -1>> = {
  opening: 1,
  advance: 1,
  collection: 1,
  handover: -1,
  expense: -1,
  count: 0,
};

export function isCashMovement(action: unknown): action is CashEntry["action"] {
  return typeof action === "string" && Object.hasOwn(DIRECTIONS, action);
}

export function cashDelta(action: CashEntry["action"], amountCentavos: Centavos): Centavos {
  return DIRECTIONS[action] * amountCentavos;
}

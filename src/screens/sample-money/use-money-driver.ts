import { useMemo } from "react";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { DriverFacts } from "../../money-book/model/snapshots";
import { recordOptions } from "../../ui/kit/choices/options";
import { cashDrivers } from "../../workspaces/sample-money/fixtures";
import { localMoneySource } from "../../workspaces/sample-money/local-money-source";
import { workedOut } from "../sample-workspace/use-sample-book";

export interface MoneyDriverRules {
  book: MoneyBook | null;
  /** The record that led to the screen. */
  view: "cash" | "reimbursement";
  sourceId: string | undefined;
  /** The driver that was chosen since; empty for none. */
  chosenId: string;
}

/**
 * The driver whose money is shown: the chosen one, else the one of the record that led here, else the sample driver.
 */
export function useMoneyDriver({ book, view, sourceId, chosenId }: MoneyDriverRules) {
  const linkedId = useMemo(() => {
    if (sourceId === undefined) return cashDrivers[0].id;
    return workedOut(() => book && localMoneySource(book, view, sourceId).driver.id).figures;
  }, [book, view, sourceId]);
  const driverId = chosenId === "" ? linkedId : chosenId;
  const driver: DriverFacts | undefined = cashDrivers.find(({ id }) => id === driverId);
  return { driver, isMissing: book !== null && driver === undefined };
}

export const driverOptions = recordOptions(cashDrivers);

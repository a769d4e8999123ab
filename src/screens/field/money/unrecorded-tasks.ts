import type { UnrecordedMoney } from "../../../money-book/messages/unrecorded-money";
import { formatPesos, sumCentavos } from "../../../money-book/money";
import type { TaskRowProps } from "../../../ui/kit/task-row";
import {
  applyReceipt,
  cashOf,
  recordAsPaid,
  recordReimbursement,
  type MoneyPlace,
} from "../../money/next-steps/next-step";
import type { MoneyWays } from "../../money/next-steps/saved-step";
import type { CompanyMoney } from "./company-money";

type Task = Pick<TaskRowProps, "tone" | "title" | "detail" | "onPress">;

/**
 * Approved expenses that the office hasn't recorded as paid, or hasn't paid back, and payments that it hasn't applied.
 * Until it has, the sums of what drivers hold and are owed, and of what customers owe, are wrong. Each task leads to the
 * first expense or customer that it is about.
 */
export function unrecordedTasks(
  { followUp, unrecorded }: Pick<CompanyMoney, "followUp" | "unrecorded">,
  ways: MoneyWays | null,
): readonly Task[] {
  const drivers = followUp.rows.filter((row) => row.kind === "driver");
  const rowOf = ({ driverId }: UnrecordedMoney) => drivers.find(({ id }) => id === driverId);
  const whoOf = ([first, ...others]: readonly UnrecordedMoney[], all: string) =>
    (others.length === 0 && first && rowOf(first)?.label) || all;
  const opening = (to: MoneyPlace) => (ways ? () => ways.open(to, "driver-money") : undefined);

  const tasks = drivers.flatMap(({ id, label, cash, active }): Task[] => {
    // The driver may have brought collected money before its report was approved.
    const collected = unrecorded.find(({ driverId }) => driverId === id)?.collected ?? 0;
    const missing = 0 - cash - collected;
    if (missing <= 0 || !active) return [];
    return [
      {
        tone: "due",
        title: `${label} paid ${formatPesos(missing)} more than was given`,
        detail: "An advance may not be recorded, or a collection not reported",
        // Without an amount: more may have been given than was spent.
        onPress: opening(cashOf(id, { action: "advance" })),
      },
    ];
  });
  const spent = unrecorded.filter(({ toRecord }) => toRecord);
  if (spent[0]?.toRecord) {
    const sum = formatPesos(sumCentavos(spent.map((each) => each.spent)));
    tasks.push({
      tone: "wait",
      title: `${whoOf(spent, "Drivers")} spent ${sum} of company cash`,
      detail: "It still counts as cash held",
      onPress: opening(recordAsPaid(spent[0].driverId, spent[0].toRecord).to),
    });
  }
  const owed = unrecorded.filter(({ toRepay }) => toRepay);
  if (owed[0]?.toRepay) {
    const sum = formatPesos(sumCentavos(owed.map((each) => rowOf(each)?.personalPayable ?? 0)));
    tasks.push({
      tone: "info",
      title: `${sum} to pay back to ${whoOf(owed, "drivers")}`,
      onPress: opening(recordReimbursement(owed[0].toRepay).to),
    });
  }
  const waiting = followUp.rows
    .filter((row) => row.kind === "customer")
    .filter(({ outstanding, unapplied, active }) => outstanding > 0 && unapplied > 0 && active);
  if (waiting[0]) {
    const [{ id, label }, ...others] = waiting;
    const sum = formatPesos(sumCentavos(waiting.map(({ unapplied }) => unapplied)));
    tasks.push({
      tone: "info",
      title: `${others.length > 0 ? "Customers" : label} paid ${sum}, not yet applied`,
      detail: "They owe less once you apply it",
      onPress: opening(applyReceipt(id, {}).to),
    });
  }
  return tasks;
}

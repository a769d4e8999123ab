import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { CostSourceExpense } from "../../../money-book/messages/cost-source";
import { formatPesos } from "../../../money-book/money";
import { useMovedButtons } from "../../../ui/frames/held-presses";
import { Line } from "../../../ui/frames/words";
import { useFieldMoney, type CompanyMoney } from "./company-money";

export interface OwnOrCompanyCashProps {
  runtime: FieldRuntime;
  /** The expense that the office decides on. */
  expense: CostSourceExpense;
}

/**
 * Asks whose money it was when a driver with company cash reports an expense as their own. The report's form begins with
 * that, and a driver in a hurry leaves it.
 */
export function OwnOrCompanyCash({ runtime, expense }: OwnOrCompanyCashProps) {
  const money = useFieldMoney(expense.paymentClaim === "personal_funds" ? runtime : undefined);
  const question = money?.kind === "ready" ? questionOf(expense, money) : "";
  useMovedButtons(question);
  return question !== "" && <Line strong>{question}</Line>;
}

function questionOf({ authorId, amountCentavos }: CostSourceExpense, { followUp, unrecorded }: CompanyMoney) {
  const driver = followUp.rows.find(({ kind, id }) => kind === "driver" && id === authorId);
  if (driver?.kind !== "driver") return "";
  // What they spent of it still counts as held.
  const held = driver.cash - (unrecorded.find(({ driverId }) => driverId === authorId)?.spent ?? 0);
  if (held < amountCentavos) return "";
  return `By the records, ${driver.label} holds ${formatPesos(held)} of company cash. Was it paid from that? Then reject this report, and have it sent again.`;
}

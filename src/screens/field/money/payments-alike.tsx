import type { ReactNode } from "react";
import { manilaDate } from "../../../basics/dates";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { formatPesos, type Centavos } from "../../../money-book/money";
import { AlertText } from "../../../ui/frames/alert-text";
import { manilaDay } from "../../../ui/kit/manila-time";
import { useLeaseRead } from "../../../ui/use-lease-read";

/** Money is brought, and told of, within days of each other. */
const DAYS_BETWEEN = 7;
const DAY_MS = 86_400_000;

export interface PaymentsAlikeProps {
  runtime: FieldRuntime;
  customerId: string;
  amountCentavos: Centavos;
  /** When the customer paid, as YYYY-MM-DD. */
  paidOn: string;
  /** What to do if it is the same money. */
  advice: string;
  /** Shown of a customer without any record. */
  whenFirst?: ReactNode;
}

/** Names what was entered of the same customer and sum in these days: it may be the very same money. */
export function PaymentsAlike(props: PaymentsAlikeProps) {
  const { runtime, customerId, amountCentavos, paidOn, advice, whenFirst } = props;
  const from = manilaDate(Date.parse(paidOn) - DAYS_BETWEEN * DAY_MS);
  const answer = useLeaseRead(
    runtime,
    async (lease) => {
      const history = runtime.financialRead(lease);
      try {
        await history.select({ view: "customer", subjectId: customerId, from, to: null });
        const { rows = [], total } = history.getSnapshot().data ?? {};
        const alike = rows.filter((row) => row.kind === "receipt" && row.amountCentavos === amountCentavos);
        return { kind: "read" as const, alike, isFirst: total === 0 };
      } finally {
        history.dispose();
      }
    },
    `${customerId} ${amountCentavos} ${from}`,
  );
  if (answer?.kind !== "read") return null;
  const { alike, isFirst } = answer;
  if (alike.length === 0) return isFirst && whenFirst;
  const named = alike.map(
    ({ reference, businessDate, at }) => `${reference}, ${manilaDay(businessDate ?? at)}`,
  );
  return (
    <AlertText>
      {`${formatPesos(amountCentavos)} from this customer is entered already: ${named.join(" · ")}. ${advice}`}
    </AlertText>
  );
}

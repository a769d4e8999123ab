import { manilaDate } from "../../../basics/dates";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { formatPesos, type Centavos } from "../../../money-book/money";
import { AlertText } from "../../../ui/frames/alert-text";
import { useMovedButtons } from "../../../ui/frames/held-presses";
import { manilaDay } from "../../../ui/kit/manila-time";
import { useLeaseRead } from "../../../ui/use-lease-read";

/** How far apart the dates of one payment can lie: drivers bring the money, and report it, some days later. */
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
  /** Another warning of the same kind, which says less: shown where no such payment was entered. */
  otherwise?: string;
}

/** Names this customer's payments of the same sum that were entered in these days: they may be the same money. */
export function PaymentsAlike(props: PaymentsAlikeProps) {
  const { runtime, customerId, amountCentavos, paidOn, advice, otherwise = "" } = props;
  const from = manilaDate(Date.parse(paidOn) - DAYS_BETWEEN * DAY_MS);
  const answer = useLeaseRead(
    runtime,
    async (lease) => {
      const history = runtime.financialRead(lease);
      try {
        await history.select({ view: "customer", subjectId: customerId, from, to: null });
        const rows = history.getSnapshot().data?.rows ?? [];
        const alike = rows.filter((row) => row.kind === "receipt" && row.amountCentavos === amountCentavos);
        return { kind: "read" as const, alike };
      } finally {
        history.dispose();
      }
    },
    `${customerId} ${amountCentavos} ${from}`,
  );
  const alike = answer?.kind === "read" ? answer.alike : [];
  // It comes late over a slow line, and would put "Confirm" below the finger that is about to press "Edit".
  useMovedButtons(alike.length);
  if (alike.length === 0) return <AlertText>{otherwise}</AlertText>;
  const named = alike.map(
    ({ reference, businessDate, at }) => `${reference}, ${manilaDay(businessDate ?? at)}`,
  );
  return (
    <AlertText>
      {`${formatPesos(amountCentavos)} from this customer is entered already: ${named.join(" · ")}. ${advice}`}
    </AlertText>
  );
}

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
  /** The customer who paid, or the driver who brought cash. */
  payer: { view: "customer" | "driver"; subjectId: string };
  amountCentavos: Centavos;
  /** When they paid or brought it, as YYYY-MM-DD. */
  paidOn: string;
  /** What to do if it is the same money. */
  advice: string;
  /** Another warning of the same kind, which says less: shown where no such payment was entered. */
  otherwise?: string;
}

/** Names payments of the same sum that were entered in these days: they may be the same money. */
export function PaymentsAlike(props: PaymentsAlikeProps) {
  const { runtime, payer, amountCentavos, paidOn, advice, otherwise = "" } = props;
  const [kind, name] = payer.view === "customer" ? ["receipt", "this customer"] : ["handover", "this Driver"];
  const from = manilaDate(Date.parse(paidOn) - DAYS_BETWEEN * DAY_MS);
  const answer = useLeaseRead(
    runtime,
    async (lease, isWanted) => {
      const history = runtime.financialRead(lease);
      const alikeOnPage = () =>
        history
          .getSnapshot()
          .data?.rows.filter((row) => row.kind === kind && row.amountCentavos === amountCentavos) ?? [];
      try {
        await history.select({ ...payer, from, to: null });
        let alike = alikeOnPage();
        // A busy customer has more rows in these days than one page holds.
        for (let page = 1; alike.length === 0 && isWanted() && (await history.page(page)); page += 1) {
          alike = alikeOnPage();
        }
        return { kind: "read" as const, alike };
      } finally {
        history.dispose();
      }
    },
    `${payer.subjectId} ${amountCentavos} ${from}`,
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
      {`${formatPesos(amountCentavos)} from ${name} is entered already: ${named.join(" · ")}. ${advice}`}
    </AlertText>
  );
}

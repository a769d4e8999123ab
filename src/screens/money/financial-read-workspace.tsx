import { useState } from "react";
import type { FinancialReadController, FinancialSelection } from "../../requests/financial-read-controller";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Heading } from "../../ui/frames/words";
import { MoneyScreen } from "../../ui/kit/money/money-screen";
import { useForegroundController } from "../../ui/use-foreground-controller";
import { useSnapshot } from "../../ui/use-snapshot";
import { financialViewTitles } from "./financial-metrics";
import { FinancialReadContent, type FinancialReadContentProps } from "./financial-read-content";
import { StatementFilters, useStatementFilter, type StatementDates } from "./statement-filters";

export interface ReadSelection extends Pick<FinancialSelection, "view" | "subjectId"> {
  /** The name of the person or trip, when the screen was opened from a list of several. */
  subject?: string | undefined;
}

export interface FinancialReadWorkspaceProps extends Pick<
  FinancialReadContentProps,
  "rowActions" | "countsOpenedOnly"
> {
  controller: FinancialReadController;
  selection: ReadSelection;
}

/** One view of the company's money: its totals now, and the records behind them. */
export function FinancialReadWorkspace(props: FinancialReadWorkspaceProps) {
  const { controller, selection } = props;
  const { view, subjectId } = selection;
  const [shown, setShown] = useState({ controller, place: 0 });
  if (shown.controller !== controller) setShown({ controller, place: shown.place + 1 });
  // The dates were chosen for one selection: another one begins without.
  return <ScopedFinancialRead key={`${shown.place}:${view}:${subjectId ?? ""}`} {...props} />;
}

function ScopedFinancialRead({ controller, selection, ...content }: FinancialReadWorkspaceProps) {
  const { view, subjectId, subject } = selection;
  const { phase, message, data } = useSnapshot(controller);
  const { applied, isApplied, card } = useStatementFilter(read);

  function read({ from, to }: StatementDates) {
    void controller.select({ view, subjectId, from: from || null, to: to || null });
  }
  useForegroundController(controller, { read: () => read(applied) });

  const isAnswer =
    data?.view === view &&
    data.subjectId === subjectId &&
    (data.from ?? "") === applied.from &&
    (data.to ?? "") === applied.to;
  const isStopped = phase === "error" || phase === "changed" || phase === "locked";
  return (
    <MoneyScreen
      title={financialViewTitles[view]}
      subtitle="Current totals and the records behind them"
      phase={phase}
      message={message}
      isAlert={isStopped}
      isQuiet={phase === "ready"}
      busy={phase === "loading" ? "Reading financial records" : undefined}
    >
      {subject !== undefined && <Heading>{subject}</Heading>}
      <ReceiptAction
        primary={isStopped}
        quiet
        disabled={phase === "loading" || !isApplied}
        onPress={() => read(applied)}
      >
        Refresh financial records
      </ReceiptAction>
      {view !== "trip" && <StatementFilters {...card} />}
      {data && isAnswer && isApplied && (
        <FinancialReadContent data={data} changePage={(page) => void controller.page(page)} {...content} />
      )}
    </MoneyScreen>
  );
}

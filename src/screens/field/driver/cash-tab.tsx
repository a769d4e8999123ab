import { useEffect, useState } from "react";
import type { FinancialOutcome } from "../../../field-protocol/outcomes";
import { formatPesos } from "../../../money-book/money";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { Card } from "../../../ui/frames/card";
import { LiveText } from "../../../ui/frames/live-text";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Line, Words } from "../../../ui/frames/words";
import { MoneyFigure } from "../../../ui/kit/money-figure";
import { CashOnHand } from "../../../ui/kit/money/cash-on-hand";
import { type } from "../../../ui/theme/tokens";
import { useSnapshot } from "../../../ui/use-snapshot";
import { DriverTabScreen, type DriverTabProps } from "./driver-tab";
import { TripNewsBanner } from "./trip-news-banner";

/** How the driver's money stands with the company. */
export function CashTab(tab: DriverTabProps) {
  const { runtime, work, isOnline, openHistory, news } = tab;
  const { financialStatus } = runtime;
  const { value, message } = useSnapshot(financialStatus);
  const [hasAnswer, setHasAnswer] = useState(false);
  useEffect(() => {
    if (isOnline) void financialStatus.look().then(() => setHasAnswer(true));
  }, [financialStatus, isOnline]);

  return (
    <DriverTabScreen tab={tab}>
      <TripNewsBanner runtime={runtime} news={news} />
      {value ? (
        <Card title={fieldCopy(!isSessionPreview).driverTotals}>
          <Words>Cash in your custody</Words>
          <MoneyFigure size={32}>{formatPesos(value.totals.custodyCentavos)}</MoneyFigure>
          <CashOnHand tracked={value.totals.custodyCentavos} uncounted={value.uncounted} />
          <Line>
            {`Personal expenses still payable: ${formatPesos(value.totals.personalPayableCentavos)}`}
          </Line>
          {value.totals.personalPayableCentavos > 0 && <Words>The company pays this back to you.</Words>}
          <Line>{`Reimbursed: ${formatPesos(value.totals.reimbursedCentavos)}`}</Line>
          <Words>An approved expense is not yet a reimbursement.</Words>
          {value.rows.some(isUndecided) && (
            <Words>Reports count here once the Office has approved them.</Words>
          )}
        </Card>
      ) : (
        <Words>
          {isOnline && !hasAnswer && message === ""
            ? "Reading your cash…"
            : "Your cash shows after the next sync with signal."}
        </Words>
      )}
      <LiveText style={type.small}>{message}</LiveText>
      {openHistory && (
        <ReceiptAction disabled={work.busy || !isOnline} onPress={openHistory}>
          Your financial history
        </ReceiptAction>
      )}
    </DriverTabScreen>
  );
}

const isUndecided = ({ status }: FinancialOutcome) => status === "needs_review" || status === "pending";

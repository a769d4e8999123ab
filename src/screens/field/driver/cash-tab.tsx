import { Text, View } from "react-native";
import { formatPesos } from "../../../money-book/money";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { LiveText } from "../../../ui/frames/live-text";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Words } from "../../../ui/frames/words";
import { MoneyFigure } from "../../../ui/kit/money-figure";
import { useRoles } from "../../../ui/theme/scheme";
import { type } from "../../../ui/theme/tokens";
import { useSnapshot } from "../../../ui/use-snapshot";
import { DriverTabScreen, type DriverTabProps } from "./driver-tab";

/** Where the driver stands with the company. */
export function CashTab(tab: DriverTabProps) {
  const { runtime, work, isOnline, openHistory } = tab;
  const { ink } = useRoles();
  const { value, message } = useSnapshot(runtime.financialStatus);
  return (
    <DriverTabScreen tab={tab}>
      {value ? (
        <View style={officeStyles.card}>
          <Heading>{fieldCopy(!isSessionPreview).driverTotals}</Heading>
          <Words>Cash in your custody</Words>
          <MoneyFigure size={32}>{formatPesos(value.totals.custodyCentavos)}</MoneyFigure>
          <Text style={[type.body, { color: ink }]}>
            {`Personal expenses still payable: ${formatPesos(value.totals.personalPayableCentavos)}`}
          </Text>
          <Text style={[type.body, { color: ink }]}>
            {`Reimbursed: ${formatPesos(value.totals.reimbursedCentavos)}`}
          </Text>
          <Words>An approved expense is not yet a reimbursement.</Words>
        </View>
      ) : (
        <Words>Your cash shows after the next sync with signal.</Words>
      )}
      <LiveText>{message}</LiveText>
      {openHistory && (
        <ReceiptAction disabled={work.busy || !isOnline} onPress={openHistory}>
          Your financial history
        </ReceiptAction>
      )}
    </DriverTabScreen>
  );
}

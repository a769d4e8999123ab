import { Text } from "react-native";
import { parseFinancialRequest } from "../../../money-book/messages/financial-request";
import { Card } from "../../../ui/frames/card";
import { Line } from "../../../ui/frames/words";
import { useRoles } from "../../../ui/theme/scheme";
import { type } from "../../../ui/theme/tokens";
import { billingFieldLabels, billingLabels } from "./billing-words";

/** The very request that is or was sent, in its own words. */
export function BillingRequestSummary({ bytes }: { bytes: string }) {
  const { command } = parseFinancialRequest(JSON.parse(bytes));
  const fields = Object.entries(command).filter(([name]) => Object.hasOwn(billingFieldLabels, name));
  return (
    <Card title={billingLabels[command.kind]}>
      <RequestLine label="Original request: ">{command.requestId}</RequestLine>
      {fields.map(([name, value]) => (
        <RequestLine key={name} label={`${billingFieldLabels[name]}: `}>
          {value as string}
        </RequestLine>
      ))}
      {"rates" in command &&
        command.rates.map(({ sourceLineId, ratePesos }) => (
          <RequestLine key={sourceLineId} label={`Material line ${sourceLineId} · agreed rate PHP `}>
            {ratePesos}
          </RequestLine>
        ))}
    </Card>
  );
}

function RequestLine({ label, children }: { label: string; children: string }) {
  const { muted } = useRoles();
  return (
    <Text selectable style={[type.body, { color: muted }]}>
      {label}
      <Line strong>{children}</Line>
    </Text>
  );
}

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
        <RequestLine key={name} label={`${billingFieldLabels[name]}: `} isAmount={name.endsWith("Pesos")}>
          {value as string}
        </RequestLine>
      ))}
      {"rates" in command &&
        command.rates.map(({ sourceLineId, ratePesos }) => (
          <RequestLine key={sourceLineId} isAmount label={`Material line ${sourceLineId} · agreed rate PHP `}>
            {ratePesos}
          </RequestLine>
        ))}
    </Card>
  );
}

interface RequestLineProps {
  label: string;
  isAmount?: boolean;
  children: string;
}

function RequestLine({ label, isAmount = false, children }: RequestLineProps) {
  const { muted } = useRoles();
  return (
    <Text selectable style={[type.body, { color: muted }]}>
      {label}
      <Line strong style={isAmount && type.figure}>
        {children}
      </Line>
    </Text>
  );
}

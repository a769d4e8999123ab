import { use } from "react";
import { View } from "react-native";
import { parseFinancialRequest } from "../../money-book/messages/financial-request";
import type { RateSheet } from "../../money-book/model/commands";
import { Card } from "../../ui/frames/card";
import { Line, Words } from "../../ui/frames/words";
import { KnownLine, type KnownLineProps, KnownRecordsContext } from "../../ui/kit/known-records";
import { billingFieldLabels, billingLabels } from "./billing-words";

/** Shows what a request says, read from the very text that is or was sent. */
export function BillingRequestSummary({ bytes }: { bytes: string }) {
  const { command } = parseFinancialRequest(JSON.parse(bytes));
  const fields = Object.entries(command).filter(([name]) => Object.hasOwn(billingFieldLabels, name));
  return (
    <Card title={billingLabels[command.kind]}>
      <RequestLine label="Original request: ">{command.requestId}</RequestLine>
      {fields.map(([name, value]) => (
        <RequestLine key={name} label={`${billingFieldLabels[name]}: `} figure={name.endsWith("Pesos")}>
          {value as string}
        </RequestLine>
      ))}
      {"rates" in command && command.rates.map((rate) => <AgreedRate key={rate.sourceLineId} {...rate} />)}
    </Card>
  );
}

interface RequestLineProps extends Pick<KnownLineProps, "children" | "figure"> {
  label: string;
}

/** One member of a request. An id is shown with the name of its record. */
export function RequestLine({ label, ...value }: RequestLineProps) {
  return <KnownLine strong selectable label={<Words>{label}</Words>} {...value} />;
}

function AgreedRate({ sourceLineId, ratePesos }: RateSheet["rates"][number]) {
  const material = use(KnownRecordsContext).get(sourceLineId);
  return (
    <View>
      {material && <Line strong>{material.name}</Line>}
      <RequestLine figure label={`Material line ${sourceLineId} · agreed rate PHP `}>
        {ratePesos}
      </RequestLine>
    </View>
  );
}

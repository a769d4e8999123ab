import { View } from "react-native";
import type { BillingPreview as Preview } from "../../../field-protocol/billing-reads";
import { formatPesos } from "../../../money-book/money";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { Card } from "../../../ui/frames/card";
import { Heading, Words } from "../../../ui/frames/words";
import { AmountLine } from "../../../ui/kit/money/amount-line";
import { BillingRequestSummary } from "../../money/billing-request-summary";
import { balanceLabels } from "../../money/billing-words";

/** What the user is about to send, and each balance that it changes. */
export function BillingPreview({ value }: { value: Preview }) {
  const before: Balances = value.before;
  const after: Balances = value.after;
  const changed = Object.keys(after).filter((name) => after[name] !== before[name]);
  return (
    <>
      <BillingRequestSummary bytes={value.bytes} />
      <Card title={`Balance changes · ${value.label}`}>
        {changed.map((name) => (
          <View key={name}>
            <Heading small>{labelOf(name)}</Heading>
            <AmountLine label="Before: ">{balanceOf(name, before[name])}</AmountLine>
            <AmountLine label="After: ">{balanceOf(name, after[name])}</AmountLine>
          </View>
        ))}
        {changed.length === 0 && <Words>This record does not change the tracked balances.</Words>}
      </Card>
      <Words>{fieldCopy(!isSessionPreview).billingEvidence}</Words>
    </>
  );
}

/** A server that is newer than this app may send balances that the app doesn't know, and leave out others. */
type Balances = Readonly<Record<string, number | null | undefined>>;

const labelOf = (name: string) =>
  Object.hasOwn(balanceLabels, name) ? balanceLabels[name as keyof typeof balanceLabels] : name;

function balanceOf(name: string, value: Balances[string]): string {
  if (typeof value !== "number") return "Unavailable";
  return name === "unresolvedCounts" || name === "unverifiedExpenses" ? `${value}` : formatPesos(value);
}

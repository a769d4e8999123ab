import { Text } from "react-native";
import { COST_CATEGORIES, formatPesos } from "../../money-book/money";
import type { TripChargeMargin } from "../../money-book/views/trip-margin";
import { Action } from "../../ui/frames/action";
import { Heading, Words } from "../../ui/frames/words";
import { MoneyFigure } from "../../ui/kit/money-figure";
import { costCategoryLabels, coverageLabels } from "../../ui/kit/money-words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { ChargeMarginPanel } from "../../ui/kit/money/charge-margin-panel";
import { useRoles } from "../../ui/theme/scheme";
import { type } from "../../ui/theme/tokens";
import { SourceCard, SourceLine } from "../money/source-card";
import type { MoneyReviewRow } from "./money-review";

export interface MoneyReviewCardProps {
  row: MoneyReviewRow;
  /** Who ordered the trip. */
  customer: string;
  expanded: boolean;
  toggle(): void;
}

/** What one trip still lacks, and what it earned so far. */
export function MoneyReviewCard({ row, customer, expanded, toggle }: MoneyReviewCardProps) {
  const { ok, liveText } = useRoles();
  const { tripId, summary, checklist } = row;
  const { margin, approved, pending } = summary;
  const verb = expanded ? "Hide" : "Show";
  return (
    <SourceCard title={`${tripId} · ${customer}`}>
      <Text style={[type.bodyStrong, { color: margin ? ok : liveText }]}>
        {margin ? "Charge review saved" : "Needs charge review"}
      </Text>
      {margin ? (
        <AmountLine label="Reviewed charges: ">
          {formatPesos(margin.effectiveCharges.totalCentavos)}
        </AmountLine>
      ) : (
        <SourceLine>Reviewed charges: Unavailable</SourceLine>
      )}
      <AmountLine label="Approved costs recorded: ">{formatPesos(approved.amountCentavos)}</AmountLine>
      <SourceLine>
        {`${checklist.resolvedCount} of ${COST_CATEGORIES.length} cost categories checked`}
      </SourceLine>
      <AmountLine label={`Pending claims excluded: ${pending.count} · `}>
        {formatPesos(pending.amountCentavos)}
      </AmountLine>
      {margin ? (
        <Margin margin={margin} />
      ) : (
        <SourceLine>Trip margin unavailable · Charges have not been reviewed.</SourceLine>
      )}
      <Action
        mode="outlined"
        accessibilityLabel={`${verb} money details for ${tripId}`}
        aria-expanded={expanded}
        onPress={toggle}
      >
        {`${verb} details`}
      </Action>
      {expanded && <Details row={row} />}
    </SourceCard>
  );
}

function Margin({ margin: { completeness, marginCentavos } }: { margin: TripChargeMargin }) {
  const { due } = useRoles();
  const isLoss = marginCentavos < 0;
  return (
    <>
      <SourceLine strong>
        {completeness === "provisional"
          ? "Provisional recorded margin"
          : "Recorded margin · Local costs checked"}
      </SourceLine>
      <MoneyFigure size={28} color={isLoss ? due : undefined}>
        {formatPesos(marginCentavos)}
      </MoneyFigure>
      {isLoss && <Text style={[type.bodyStrong, { color: due }]}>Recorded loss</Text>}
    </>
  );
}

function Details({ row: { summary, checklist } }: Pick<MoneyReviewCardProps, "row">) {
  return (
    <>
      <ChargeMarginPanel margin={summary.margin} />
      <Heading>Cost review status</Heading>
      {checklist.categories.map(({ category, state, stale }) => (
        <SourceLine key={category}>
          {`${costCategoryLabels[category]} · ${stale ? "Review again" : coverageLabels[state]}`}
        </SourceLine>
      ))}
      <Words>
        Review charges in Trip charges, claims in Sample expenses and missing categories in Cost checklist.
        This queue cannot change saved records.
      </Words>
    </>
  );
}

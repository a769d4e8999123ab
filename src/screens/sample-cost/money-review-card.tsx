/*
 * Turns one review row into a card with the charges, approved costs, pending claims and margin of
 * a trip, and a button that opens the details. The card keeps no state and works out no amounts:
 * the row arrives computed, and the parent decides whether it is expanded. Whether the row has a
 * margin decides most of the wording.
 */
import { COST_CATEGORIES, formatPesos } from "../../money-book/money";
import { Card } from "../../ui/frames/card";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Heading, Line, Words } from "../../ui/frames/words";
import { costCategoryLabels, coverageLabels } from "../../ui/kit/money-words";
import { AmountLine } from "../../ui/kit/money/amount-line";
import { ChargeMarginPanel } from "../../ui/kit/money/charge-margin-panel";
import { MarginFigure, marginTitles } from "../../ui/kit/money/margin-figure";
import { useRoles } from "../../ui/theme/scheme";
import type { MoneyReviewRow } from "./money-review";

export interface MoneyReviewCardProps {
  row: MoneyReviewRow;
  /** Who ordered the trip. */
  customer: string;
  /**
   * Owned by the parent, which changes it in answer to toggle(). That is how it can keep a single
   * card open.
   */
  expanded: boolean;
  toggle(): void;
}

/** What one trip still lacks, and what it earned so far. */
export function MoneyReviewCard({ row, customer, expanded, toggle }: MoneyReviewCardProps) {
  const { ok, liveText } = useRoles();
  const { tripId, summary, checklist } = row;
  // A missing margin means that the charges haven't been reviewed. The card then says
  // "Unavailable" and shows no ₱0.00, while approved costs and pending claims appear either way.
  const { margin, approved, pending } = summary;
  // Used in both the visible and the accessible label. The accessible one adds the trip id, since
  // several cards stand in one list.
  const verb = expanded ? "Hide" : "Show";
  return (
    <Card title={`${tripId} · ${customer}`}>
      <Line strong color={margin ? ok : liveText}>
        {margin ? "Charge review saved" : "Needs charge review"}
      </Line>
      {margin ? (
        <AmountLine label="Reviewed charges: ">
          {formatPesos(margin.effectiveCharges.totalCentavos)}
        </AmountLine>
      ) : (
        <Line>Reviewed charges: Unavailable</Line>
      )}
      <AmountLine label="Approved costs recorded: ">{formatPesos(approved.amountCentavos)}</AmountLine>
      <Line>{`${checklist.resolvedCount} of ${COST_CATEGORIES.length} cost categories checked`}</Line>
      <AmountLine label={`Pending claims excluded: ${pending.count} · `}>
        {formatPesos(pending.amountCentavos)}
      </AmountLine>
      {margin ? (
        <>
          <Line strong>{marginTitles[margin.completeness]}</Line>
          <MarginFigure margin={margin} size={28} />
        </>
      ) : (
        <Line>Trip margin unavailable · Charges have not been reviewed.</Line>
      )}
      <ReceiptAction
        accessibilityLabel={`${verb} money details for ${tripId}`}
        aria-expanded={expanded}
        onPress={toggle}
      >
        {`${verb} details`}
      </ReceiptAction>
      {expanded && <Details row={row} />}
    </Card>
  );
}

/**
 * A stale category reads "Review again" whatever its saved state, because that state was set
 * before something changed. A toll once marked as not applicable shows this after a late toll
 * claim.
 */
function Details({ row: { summary, checklist } }: Pick<MoneyReviewCardProps, "row">) {
  return (
    <>
      <ChargeMarginPanel margin={summary.margin} />
      <Heading>Cost review status</Heading>
      {checklist.categories.map(({ category, state, stale }) => (
        <Line key={category}>
          {`${costCategoryLabels[category]} · ${stale ? "Review again" : coverageLabels[state]}`}
        </Line>
      ))}
      <Words>
        Review charges in Trip charges, claims in Sample expenses and missing categories in Cost checklist.
        This queue cannot change saved records.
      </Words>
    </>
  );
}

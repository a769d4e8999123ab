/*
 * Shows review rows under overlapping filters and lets one card at a time be opened. Both the
 * counts on the chips and the list come from the same match over all rows, so a chip's number is
 * the number of cards it will show. The rows belong to the caller; only the filter and the open
 * trip are kept here.
 */
import { useState } from "react";
import { Card } from "../../ui/frames/card";
import { LiveText } from "../../ui/frames/live-text";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { FilterChips } from "../../ui/kit/choices/filter-chips";
import { assignmentOf } from "../../workspaces/lab/assignments";
import {
  matchesMoneyFilter,
  moneyFilterLabels,
  moneyFilters,
  type MoneyFilter,
  type MoneyReviewRow,
} from "./money-review";
import { MoneyReviewCard } from "./money-review-card";

/** The trips that match a filter, one of them with its details. */
export function MoneyReviewQueue({ rows }: { rows: readonly MoneyReviewRow[] }) {
  const [filter, setFilter] = useState<MoneyFilter>("all");
  // A single id, so opening one card closes the other. Null means that none is open.
  const [expandedId, expand] = useState<string | null>(null);
  const matching = (each: MoneyFilter) => rows.filter((row) => matchesMoneyFilter(row, each));
  const shown = matching(filter);

  // Changing the filter also closes the open card, so no details reappear when its trip comes back
  // into the list.
  function show(next: MoneyFilter) {
    setFilter(next);
    expand(null);
  }
  return (
    <>
      <Card
        title="Review priorities"
        text="Filters can overlap. Costs checked does not mean charges reviewed, paid or financially closed."
      >
        <FilterChips
          options={moneyFilters.map((value) => {
            const label = moneyFilterLabels[value];
            // Counted over all rows and not over those shown, so the numbers don't change with the
            // chosen filter. One trip can count under several chips, and they needn't add up to
            // the total.
            const { length } = matching(value);
            return {
              value,
              label: `${label} · ${length}`,
              accessibilityLabel: `Money filter ${label}: ${length}`,
            };
          })}
          value={filter}
          onChange={show}
        />
        <LiveText>{`${shown.length} of ${rows.length} trips shown · ${moneyFilterLabels[filter]}`}</LiveText>
        {filter !== "all" && (
          <ReceiptAction quiet onPress={() => show("all")}>
            Show all review trips
          </ReceiptAction>
        )}
      </Card>
      {shown.length === 0 && (
        <Card
          title="No trips match this filter"
          text="Other trips may still need review. This does not establish zero costs or complete finances."
        />
      )}
      {shown.map((row) => {
        const { tripId } = row;
        const isExpanded = tripId === expandedId;
        return (
          <MoneyReviewCard
            key={tripId}
            row={row}
            customer={assignmentOf(tripId)?.customer ?? "Sample customer"}
            expanded={isExpanded}
            toggle={() => expand(isExpanded ? null : tripId)}
          />
        );
      })}
    </>
  );
}

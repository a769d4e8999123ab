/*
 * Draws the facts of one claim for both the queue and the review: amount, category, trip, date,
 * payment source, status, note and reference. It only reads the record and keeps no state. The
 * caller chooses whether the photos appear within it.
 */
import type { PaymentClaim } from "../../money-book/model/commands";
import type { ExpenseRecord } from "../../money-book/model/records";
import { formatPesos } from "../../money-book/money";
import { DetailItem } from "../../ui/frames/detail-item";
import { Heading, Line, Note } from "../../ui/frames/words";
import { costCategoryLabels } from "../../ui/kit/money-words";
import { useRoles } from "../../ui/theme/scheme";
import { SampleEvidence } from "./sample-evidence";

/** Whose money paid an expense, as its driver says it. */
export const fundingLabels: Readonly<Record<PaymentClaim, string>> = {
  company_funds: "Company funds",
  personal_funds: "My own money",
  unpaid: "Not paid yet",
};

/**
 * Worded as full statements for a claim's own card, unlike the short labels on the queue's chips.
 */
const STATUS: Readonly<Record<ExpenseRecord["status"], string>> = {
  pending: "Pending sample review",
  approved: "Approved in local sample",
  rejected: "Rejected in local sample",
};

/**
 * With showEvidence left out, the photos are shown. They get no viewed or invalid callback here,
 * so opening one in the summary doesn't count towards an approval; the review shows them itself
 * for that reason.
 */
export interface ExpenseSummaryProps {
  record: ExpenseRecord;
  /** False where the photos are shown beside it. */
  showEvidence?: boolean;
}

/** One claim, within a card. */
export function ExpenseSummary({ record, showEvidence = true }: ExpenseSummaryProps) {
  const { due, liveText } = useRoles();
  // A record may lack attachments or fuelAllocations, and the empty defaults let both be read as
  // lists. The amount shown is that of the whole claim even when its fuel is split between trips.
  const { id, tripId, incurredDate, status, decision, attachments = [], fuelAllocations = [] } = record;
  return (
    <>
      <Heading>{`${formatPesos(record.amountCentavos)} · ${costCategoryLabels[record.category]}`}</Heading>
      <Line>{`${tripId} · Incurred ${incurredDate}`}</Line>
      <Line>{record.description}</Line>
      <DetailItem
        icon="wallet-outline"
        label="Payment source claimed"
        value={fundingLabels[record.paymentClaim]}
      />
      <Line strong color={status === "rejected" ? due : liveText}>
        {STATUS[status]}
      </Line>
      {fuelAllocations.length > 0 && (
        <Line>
          Fuel split across trips · Original claim amount shown here. Trip totals use allocated portions only.
        </Line>
      )}
      {decision && <Line>{`Review note: ${decision.note}`}</Line>}
      {showEvidence && <SampleEvidence photos={attachments} />}
      <Note selectable>{`Reference: ${id}`}</Note>
    </>
  );
}

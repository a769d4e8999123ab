/*
 * Shows the corrections of one trip's charge as cards, newest first, below a line that tells how
 * many are in view. Both the cards and that line come from the same latestOf call, so they can't
 * disagree.
 */
import type { ChargeCorrection } from "../../money-book/model/records";
import { formatPesos } from "../../money-book/money";
import type { TripChargeMargin } from "../../money-book/views/trip-margin";
import { Card } from "../../ui/frames/card";
import { Heading, Line, Note, Words } from "../../ui/frames/words";
import { latestOf } from "../../ui/kit/latest";
import { AmountsLine } from "../../ui/kit/money/amount-line";
import { ChargeAmounts } from "../../ui/kit/money/charge-summaries";

/** How the owner has corrected a trip's charge since its review; nothing for one that stands as it was. */
export function ChargeCorrectionHistory({ margin }: { margin: TripChargeMargin }) {
  const { corrections } = margin;
  if (corrections.length === 0) return null;
  // With 11 corrections, the line reads "Showing latest 10 of 11 corrections. Earlier history is
  // retained."
  const { latest, shown } = latestOf(corrections, "corrections. Earlier history is retained.");
  return (
    <>
      <Heading>Linked owner corrections</Heading>
      <Words>{shown}</Words>
      {latest.map((correction) => (
        <CorrectionCard key={correction.id} correction={correction} />
      ))}
    </>
  );
}

/**
 * Compares this version with the one before it: a total of ₱2,400.00 after ₱6,000.00 shows a
 * change of -₱3,600.00. The hauling mode is read from the command, the amounts from the record.
 */
function CorrectionCard({ correction }: { correction: ChargeCorrection }) {
  const { version, totalCentavos, previousTotalCentavos, deltaCentavos, command, at, by } = correction;
  return (
    <Card title={`Charge version ${version} · ${formatPesos(totalCentavos)}`}>
      <AmountsLine amounts={{ "Previous total": previousTotalCentavos, Change: deltaCentavos }} />
      <ChargeAmounts amounts={correction} mode={command.haulingMode} />
      <Line>{`Correction reason: ${command.reason}`}</Line>
      <Note>{`${at} · ${by}`}</Note>
    </Card>
  );
}

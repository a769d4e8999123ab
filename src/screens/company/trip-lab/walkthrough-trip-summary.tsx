/*
 * Draws one trip of the walkthrough as a card, for the sample trip and for its remainder alike.
 * Plan, report, exception and reasons stand in the order in which they come about, and a part that
 * the trip doesn't have yet is left out. It changes nothing: the card follows from the trip it is
 * given.
 */
import type { Trip, TripState } from "../../../trips/trip";
import { Card } from "../../../ui/frames/card";
import { officeColors } from "../../../ui/frames/office-styles";
import { Heading, Line, Words } from "../../../ui/frames/words";
import { useScheme } from "../../../ui/theme/scheme";
import { displayQuantity } from "./display-quantity";

/** Says whose turn it is, which the labels of the company's own lists don't. */
const STATE_LABELS: Readonly<Record<TripState, string>> = {
  draft: "Draft · Not assigned",
  assigned: "Assigned · Waiting for report",
  reported: "Reported · Needs office review",
  confirmed: "Office confirmed",
  failed: "Failed delivery · Office reviewed",
  cancelled: "Cancelled · Record retained",
};

/** All that has happened to the walkthrough's trip so far. */
export function WalkthroughTripSummary({ trip }: { trip: Trip }) {
  useScheme();
  // Quantities are whole thousandths, so a planned "6" is held as 6000 and shown as "6 m³".
  const { id, state, customer, site, truck, lines, report, exception, cancellationReason, parentId } = trip;
  // The first reported quantity stands for the whole report, which fits a sample trip with a
  // single line; a report without one reads 0. An empty receiver reads "Missing". The two reasons
  // are compared with null, so any text they hold is shown.
  return (
    <Card>
      <Line strong color={officeColors.amberInk}>{`${id} · ${STATE_LABELS[state]}`}</Line>
      <Heading>{customer.label}</Heading>
      <Words>{`${site.label} · ${truck.label}`}</Words>
      {lines.map(({ id: lineId, quantity, unit, label }) => (
        <Words key={lineId}>{`${displayQuantity(quantity)} ${unit === "m3" ? "m³" : unit} · ${label}`}</Words>
      ))}
      {report && (
        <>
          <Words>{`Reported: ${displayQuantity(report.actual[0]?.quantity ?? 0)} m³`}</Words>
          <Words>{`Receiver: ${report.receiver || "Missing"}`}</Words>
          <Words>{report.photoIds.length > 0 ? "Sample photo reference included" : "No photo proof"}</Words>
        </>
      )}
      {exception && <Words>{`Owner exception: ${exception.reason}`}</Words>}
      {report && report.failureReason !== null && <Words>{`Failure: ${report.failureReason}`}</Words>}
      {cancellationReason !== null && <Words>{`Reason: ${cancellationReason}`}</Words>}
      {parentId !== null && <Words>{`Remainder of ${parentId} · Review before assigning`}</Words>}
    </Card>
  );
}

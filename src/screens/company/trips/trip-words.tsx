/*
 * Turns a listed trip into short texts for the screens, such as "cancelled · Revision 2" for its
 * standing, and into one text element for each line of material it hauls.
 */
import type { TripListRecord } from "../../../trips/list";
import { quantityLabel } from "../../../trips/quantity-label";
import { Words } from "../../../ui/frames/words";

export const placeOf = ({ customer, site }: TripListRecord) => `${customer.label} · ${site.label}`;

export const standingOf = ({ state, version }: TripListRecord) => `${state} · Revision ${version}`;

/** What is hauled, a line for each material. */
export const TripMaterials = ({ trip: { lines } }: { trip: TripListRecord }) =>
  lines.map(({ id, label, quantityMilli, unit }) => (
    <Words key={id}>{`${label}: ${quantityLabel(quantityMilli)} ${unit}`}</Words>
  ));

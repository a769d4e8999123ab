/*
 * Shows one delivery report saved on this phone as a card, with its trip, customer, site, time of
 * saving, quantity, receiver and photo. The stored row is the only source: the assignment is
 * looked up by its trip id, and the details are worked out from the whole row on every render.
 * Either lookup may come back empty, and fixed words then stand in for it. The photo keeps its own
 * failure state, so a picture that can't be drawn changes nothing else on the card.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { Icon } from "react-native-paper";
import { Card } from "../../../ui/frames/card";
import { DetailItem } from "../../../ui/frames/detail-item";
import { officeColors, officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Line, Note, Words } from "../../../ui/frames/words";
import { manilaTime } from "../../../ui/kit/manila-time";
import type { LabReportRow } from "../../../ui/lab-reports";
import { useScheme } from "../../../ui/theme/scheme";
import { radius, space } from "../../../ui/theme/tokens";
import { assignmentOf } from "../../../workspaces/lab/assignments";
import { savedReportDetails } from "../../../workspaces/lab/lab-report";
import { TripStatusBadge } from "../trip-lab/trip-status-badge";
import { DeliveryPhoto } from "./delivery-photo";

export interface SavedReportCardProps {
  row: LabReportRow;
  onOpenTrip(tripId: string): void;
}

/** One report as it lies on this phone. If its payload doesn't agree with its row, the details are left out. */
export function SavedReportCard({ row, onOpenTrip }: SavedReportCardProps) {
  useScheme();
  const { trip_id: tripId, photo_uri: photoUri } = row;
  // Without an assignment the heading and site fall back to fixed words and the View trip button
  // is left out, so onOpenTrip is called just for trips that have one.
  const assignment = assignmentOf(tripId);
  const details = savedReportDetails(row);
  return (
    <Card>
      <View style={officeStyles.between}>
        <Note selectable>{tripId}</Note>
        <TripStatusBadge status="local" />
      </View>
      <Heading>{assignment?.customer ?? "Saved delivery report"}</Heading>
      <Words>{assignment?.site ?? "Assignment details unavailable"}</Words>
      <Words>Saved on this phone · Not uploaded</Words>
      <Note>{savedReportTime(row.created_at)}</Note>
      {details ? (
        <>
          <DetailItem icon="cube-outline" label="Reported quantity" value={details.quantity} />
          <DetailItem icon="account-outline" label="Receiver recorded" value={details.receiver} />
        </>
      ) : (
        <Line color={officeColors.redInk}>
          Report details unavailable. Keep this installation; the saved record has not been changed.
        </Line>
      )}
      <SavedPhoto key={photoUri} uri={photoUri} tripId={tripId} />
      {assignment && (
        <ReceiptAction opens accessibilityLabel={`View trip ${tripId}`} onPress={() => onOpenTrip(tripId)}>
          View trip
        </ReceiptAction>
      )}
    </Card>
  );
}

/**
 * Date.parse yields NaN for text it can't read, an empty string included. Such a row gets the
 * fallback words, and manilaTime is not called with it.
 */
export function savedReportTime(createdAt: string): string {
  const isTime = !Number.isNaN(Date.parse(createdAt));
  return isTime ? `Saved ${manilaTime(createdAt)} · Manila time` : "Saved time unavailable";
}

/**
 * Draws the photo or a placeholder. A failure lasts as long as this instance is mounted; the card
 * keys it by the photo's address, so a different photo starts afresh with hasFailed false.
 */
function SavedPhoto({ uri, tripId }: { uri: string; tripId: string }) {
  useScheme();
  const [hasFailed, setHasFailed] = useState(false);
  // Three slashes mean a file without a host, that is, one on this device. Any other address, such
  // as an https one, goes to the placeholder without an attempt to load it.
  if (uri.startsWith("file:///") && !hasFailed) {
    return (
      <DeliveryPhoto uri={uri} label={`Saved sample photo for ${tripId}`} onFail={() => setHasFailed(true)} />
    );
  }
  return (
    <View style={[styles.missing, { backgroundColor: officeColors.gray }]}>
      <Icon source="image-off-outline" size={28} color={officeColors.muted} />
      <Note style={styles.words}>
        Photo unavailable on this phone. Keep this installation; the saved record has not been changed.
      </Note>
    </View>
  );
}

const styles = StyleSheet.create({
  missing: {
    flexDirection: "row",
    alignItems: "center",
    gap: space.md,
    padding: space.md,
    borderRadius: radius.control,
  },
  words: { flex: 1 },
});

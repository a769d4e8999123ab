import { useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import { Icon } from "react-native-paper";
import { DetailItem } from "../../../ui/frames/detail-item";
import { officeColors, officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Words } from "../../../ui/frames/words";
import { manilaTime } from "../../../ui/kit/manila-time";
import type { LabReportRow } from "../../../ui/lab-reports";
import { radius, space, type } from "../../../ui/theme/tokens";
import { assignmentOf } from "../../../workspaces/lab/assignments";
import { savedReportDetails } from "../../../workspaces/lab/lab-report";
import { TripStatusBadge } from "../trip-lab/trip-status-badge";
import { DeliveryPhoto } from "./delivery-photo";

export interface SavedReportCardProps {
  row: LabReportRow;
  onOpenTrip(tripId: string): void;
}

/** One report as it lies on this phone. What its row doesn't bear out is not shown. */
export function SavedReportCard({ row, onOpenTrip }: SavedReportCardProps) {
  const { trip_id: tripId, photo_uri: photoUri } = row;
  const assignment = assignmentOf(tripId);
  const details = savedReportDetails(row);
  const small = [type.small, { color: officeColors.muted }];
  return (
    <View style={officeStyles.card}>
      <View style={officeStyles.between}>
        <Text selectable style={small}>
          {tripId}
        </Text>
        <TripStatusBadge status="local" />
      </View>
      <Heading>{assignment?.customer ?? "Saved delivery report"}</Heading>
      <Words>{assignment?.site ?? "Assignment details unavailable"}</Words>
      <Words>Saved on this phone · Not uploaded</Words>
      <Text style={small}>{savedReportTime(row.created_at)}</Text>
      {details ? (
        <>
          <DetailItem icon="cube-outline" label="Reported quantity" value={details.quantity} />
          <DetailItem icon="account-outline" label="Receiver recorded" value={details.receiver} />
        </>
      ) : (
        <Text style={[type.body, { color: officeColors.redInk }]}>
          Report details unavailable. Keep this installation; the saved record has not been changed.
        </Text>
      )}
      <SavedPhoto key={photoUri} uri={photoUri} tripId={tripId} />
      {assignment && (
        <ReceiptAction accessibilityLabel={`View trip ${tripId}`} onPress={() => onOpenTrip(tripId)}>
          View trip
        </ReceiptAction>
      )}
    </View>
  );
}

export function savedReportTime(createdAt: string): string {
  const isTime = !Number.isNaN(Date.parse(createdAt));
  return isTime ? `Saved ${manilaTime(createdAt)} · Manila time` : "Saved time unavailable";
}

function SavedPhoto({ uri, tripId }: { uri: string; tripId: string }) {
  const [hasFailed, setHasFailed] = useState(false);
  if (uri.startsWith("file:///") && !hasFailed) {
    return (
      <DeliveryPhoto uri={uri} label={`Saved sample photo for ${tripId}`} onFail={() => setHasFailed(true)} />
    );
  }
  return (
    <View style={[styles.missing, { backgroundColor: officeColors.gray }]}>
      <Icon source="image-off-outline" size={28} color={officeColors.muted} />
      <Text style={[type.small, styles.words, { color: officeColors.muted }]}>
        Photo unavailable on this phone. Keep this installation; the saved record has not been changed.
      </Text>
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

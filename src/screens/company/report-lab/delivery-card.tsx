/*
 * Draws one assignment as a card whose badge, text and buttons follow from `saved`. The card keeps
 * no state and does no routing: it hands the assignment's id to the caller's callbacks.
 */
import { View } from "react-native";
import { Card } from "../../../ui/frames/card";
import { DetailItem } from "../../../ui/frames/detail-item";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Note, Words } from "../../../ui/frames/words";
import type { SampleAssignment } from "../../../workspaces/lab/assignments";
import { TripStatusBadge } from "../trip-lab/trip-status-badge";

/**
 * The caller works out both flags. `isNext` only makes the report button the primary one, so it
 * has no effect on a saved delivery, which has no such button.
 */
export interface DeliveryCardProps {
  trip: SampleAssignment;
  /** Its report lies on this phone. */
  saved: boolean;
  /** The first that is to be reported. */
  isNext: boolean;
  /**
   * Offered whether or not the delivery is saved.
   */
  openTrip(id: string): void;
  /**
   * Offered only while `saved` is false, so a delivery already reported can't be started again
   * from its card.
   */
  reportDelivery(tripId: string): void;
}

/** One sample assignment, and what the driver does with it next. */
export function DeliveryCard({ trip, saved, isNext, openTrip, reportDelivery }: DeliveryCardProps) {
  const { id, customer, site, quantity, material, truck } = trip;
  return (
    <Card>
      <View style={officeStyles.between}>
        <Note selectable>{id}</Note>
        <TripStatusBadge status={saved ? "local" : "assigned"} />
      </View>
      <Heading>{customer}</Heading>
      <DetailItem icon="map-marker-outline" label="Delivery site" value={site} />
      <DetailItem icon="cube-outline" label="Planned load" value={`${quantity} m³ · ${material}`} />
      <DetailItem icon="truck-outline" label="Truck" value={truck} />
      <Words>
        {saved
          ? "Saved on this phone · Not sent to the office"
          : "Record the actual delivery quantity, receiver and a sample photo."}
      </Words>
      {!saved && (
        <ReceiptAction
          primary={isNext}
          opens
          accessibilityLabel={`Report delivery ${id}`}
          onPress={() => reportDelivery(id)}
        >
          Report delivery
        </ReceiptAction>
      )}
      <ReceiptAction opens accessibilityLabel={`View trip ${id}`} onPress={() => openTrip(id)}>
        View trip
      </ReceiptAction>
    </Card>
  );
}

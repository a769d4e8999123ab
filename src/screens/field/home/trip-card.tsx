/*
 * Draws a trip as one pressable card, with its reference and status on top, the customer and load
 * in the middle, and the truck and driver below a rule. A press opens the detail screen with the
 * trip's id and source, the pair by which that screen finds the trip again.
 */
import { router } from "expo-router";
import { StyleSheet, Text, View } from "react-native";
import { Icon } from "react-native-paper";
import { officeColors, officeStyles } from "../../../ui/frames/office-styles";
import { TouchableRipple } from "../../../ui/frames/touchable-ripple";
import { Line, Note, Words } from "../../../ui/frames/words";
import { useScheme } from "../../../ui/theme/scheme";
import { space, type } from "../../../ui/theme/tokens";
import { statusLabels, type OverviewTrip } from "../../company/trip-lab/trip-overview";
import { TripStatusBadge } from "../../company/trip-lab/trip-status-badge";

/** One trip of the lab. The whole card is its button. */
export function TripCard({ trip }: { trip: OverviewTrip }) {
  useScheme();
  // The source decides how the reference is written. A field trip shows its whole id, and any
  // other only the last eight characters: "trip-0123456789ab" becomes "LOCAL · 456789ab". The full
  // id still goes into the accessibility label and the route, so shortening it never affects which
  // trip is opened.
  const { id, source, customer, site, quantity, truck, driver, status } = trip;
  const { muted, line } = officeColors;
  return (
    <TouchableRipple
      borderless
      role="button"
      accessibilityLabel={`${customer}, ${statusLabels[status]}, ${id}`}
      onPress={() => router.push({ pathname: "/trip-detail", params: { id, source } })}
      style={officeStyles.card}
    >
      <View style={styles.content}>
        <View style={officeStyles.between}>
          <Text style={[type.label, { color: muted }]}>
            {source === "field" ? id : `LOCAL · ${id.slice(-8)}`}
          </Text>
          <TripStatusBadge status={status} />
        </View>
        <View style={styles.row}>
          <View style={styles.words}>
            <Line strong style={styles.customer}>
              {customer}
            </Line>
            <Words>{site}</Words>
            <Words>{quantity}</Words>
          </View>
          <Icon source="chevron-right" size={24} color={muted} />
        </View>
        <View style={[styles.row, styles.ruled, { borderColor: line }]}>
          <Icon source="truck-outline" size={20} color={muted} />
          <Note style={styles.words}>{`${truck} · ${driver}`}</Note>
        </View>
      </View>
    </TouchableRipple>
  );
}

/**
 * The words take the width left in their row, which pushes the chevron to the far edge.
 */
const styles = StyleSheet.create({
  content: { gap: space.sm },
  row: { flexDirection: "row", alignItems: "center", gap: space.md },
  words: { flex: 1 },
  customer: { fontSize: 19, lineHeight: 25 },
  ruled: { borderTopWidth: 1, paddingTop: space.md, marginTop: space.xs },
});

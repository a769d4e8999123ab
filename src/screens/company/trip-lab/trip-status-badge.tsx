/*
 * Shows a trip's status as a small coloured label, taking the words from the shared status labels
 * and the colours from a table kept here.
 */
import { StyleSheet, Text } from "react-native";
import { officeColors } from "../../../ui/frames/office-styles";
import { useScheme } from "../../../ui/theme/scheme";
import { fonts, radius, space } from "../../../ui/theme/tokens";
import { statusLabels, type TripStatus } from "./trip-overview";

type Colour = keyof typeof officeColors;

/**
 * A status added to TripStatus doesn't compile until it has a pair here. The pairs hold names of
 * office colours, not the colours themselves, so these are looked up on each render.
 */
const COLOURS: Readonly<Record<TripStatus, readonly [background: Colour, text: Colour]>> = {
  draft: ["gray", "grayInk"],
  assigned: ["blue", "blueInk"],
  reported: ["amberSoft", "amberInk"],
  confirmed: ["green", "greenInk"],
  cancelled: ["gray", "grayInk"],
  failed: ["red", "redInk"],
  local: ["amberSoft", "amberInk"],
};

export function TripStatusBadge({ status }: { status: TripStatus }) {
  useScheme();
  const [background, text] = COLOURS[status];
  return (
    <Text style={[styles.badge, { backgroundColor: officeColors[background], color: officeColors[text] }]}>
      {statusLabels[status]}
    </Text>
  );
}

/**
 * Created once, when the module loads. The colours stay out of it because they are read while
 * rendering.
 */
const styles = StyleSheet.create({
  badge: {
    alignSelf: "flex-start",
    maxWidth: "100%",
    overflow: "hidden",
    borderRadius: radius.ticket,
    paddingVertical: space.xs,
    paddingHorizontal: space.sm,
    fontFamily: fonts.bodySemi,
    fontSize: 13,
    lineHeight: 18,
  },
});

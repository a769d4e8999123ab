import { StyleSheet, Text, View } from "react-native";
import { Icon } from "react-native-paper";
import { useRoles } from "../theme/scheme";
import { fonts, paperTone, space } from "../theme/tokens";
import { readAsOne } from "./read-as-one";
import { stampIcons, type Tone } from "./tone";

export interface StampProps {
  tone: Tone;
  /** The state in a word or two, written as it is spoken. */
  children: string;
  /** Stands on a ticket, which is the colour of paper in both schemes. */
  onPaper?: boolean;
}

/** A state, stamped on like on a delivery note. */
export function Stamp({ tone, children, onPaper = false }: StampProps) {
  const roles = useRoles();
  const color = onPaper ? paperTone[tone] : roles[tone];
  return (
    <View {...readAsOne(`Status: ${children}`)} style={[styles.stamp, { borderColor: color }]}>
      <Icon source={stampIcons[tone]} size={14} color={color} />
      <Text style={[styles.word, { color }]}>{children}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  stamp: {
    flexDirection: "row",
    alignItems: "center",
    alignSelf: "flex-start",
    maxWidth: "100%",
    gap: space.xs,
    borderWidth: 1.5,
    borderRadius: 3,
    paddingVertical: 2,
    paddingHorizontal: 6,
    transform: [{ rotate: "-2deg" }],
  },
  word: {
    flexShrink: 1,
    fontFamily: fonts.monoSemi,
    fontSize: 11,
    lineHeight: 15,
    letterSpacing: 1,
    textTransform: "uppercase",
  },
});

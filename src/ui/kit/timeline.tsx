/*
 * Draws a list of steps, one row each, with a dot, a label and a detail. The state of a step
 * decides its dot, its text colour and the word a screen reader says for it. Each row is read as
 * one element, so what it shows and what it says are put together separately.
 */
import { StyleSheet, Text, View } from "react-native";
import { Icon } from "react-native-paper";
import { useRoles } from "../theme/scheme";
import { brand, space, type } from "../theme/tokens";
import { readAsOne } from "./read-as-one";

export interface TimelineStep {
  /** Tells the step from the others of its timeline. */
  label: string;
  state: "done" | "current" | "todo";
  /** When it happened, or what there is to know about it. */
  detail?: string | undefined;
}

/** How far something has come, step by step. */
export function Timeline({ steps }: { steps: readonly TimelineStep[] }) {
  return (
    <View role="list">
      {steps.map((step) => (
        <View key={step.label} role="listitem">
          <Step {...step} />
        </View>
      ))}
    </View>
  );
}

function Step({ label, state, detail }: TimelineStep) {
  const { ok, live, outline, ink, muted } = useRoles();
  const isDone = state === "done";
  const isCurrent = state === "current";
  // These styles come after `styles.dot` and override it: the current step gets a border of 3 in
  // place of 2. Only a finished step is filled, and it also carries a check mark, so colour isn't
  // the only sign.
  const dot = isDone
    ? { backgroundColor: ok, borderColor: ok }
    : isCurrent
      ? { borderColor: live, borderWidth: 3 }
      : { borderColor: outline };
  const spokenState = isDone ? "done" : isCurrent ? "current step" : "not yet";
  // A step "Loaded" that is done with detail "08:10" is read as "Loaded, done, 08:10". Without a
  // detail nothing is added here, because the "now" or dash on the screen would only repeat the
  // state.
  const words = [label, spokenState, ...(detail === undefined ? [] : [detail])];
  return (
    <View {...readAsOne(words.join(", "))} style={styles.step}>
      <View style={[styles.dot, dot]}>
        {isDone && <Icon source="check" size={10} color={brand.ground} />}
      </View>
      <Text style={[type.body, styles.label, { color: state === "todo" ? muted : ink }]}>{label}</Text>
      <Text style={[type.figure, styles.detail, { color: muted }]}>
        {detail ?? (isCurrent ? "now" : "—")}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  step: { flexDirection: "row", alignItems: "center", gap: space.md, minHeight: 28 },
  dot: {
    width: 16,
    height: 16,
    borderRadius: 8,
    borderWidth: 2,
    alignItems: "center",
    justifyContent: "center",
  },
  label: { flex: 1 },
  detail: { flexShrink: 1, fontSize: 13, textAlign: "right" },
});

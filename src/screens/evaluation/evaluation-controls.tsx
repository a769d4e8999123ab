import { useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import { officeColors, officeStyles } from "../../ui/frames/office-styles";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { pageStyles } from "../../ui/frames/scrolling-page";
import { Heading, Words } from "../../ui/frames/words";
import { SlidingPage } from "../../ui/kit/choices/sliding-page";
import { useScheme } from "../../ui/theme/scheme";
import { space, type } from "../../ui/theme/tokens";
import { useSnapshot } from "../../ui/use-snapshot";
import type { EvaluationRuntime } from "../../workspaces/evaluation/evaluation";
import { evaluationModes } from "../../workspaces/evaluation/evaluation-session";
import type { ArmedFault } from "../../workspaces/local-operations/local-service";

const SAVES: Readonly<Record<ArmedFault, string>> = {
  none: "Normal saves",
  "before-post": "Next save stops before posting",
  "lost-reply": "Next save loses its reply",
};

type OfRuntime = Pick<EvaluationRuntime, "session" | "service">;

/** Says under which circumstances the evaluation runs, and changes them. */
export function EvaluationControls({ runtime }: { runtime: OfRuntime }) {
  useScheme();
  const { session, service } = runtime;
  const mode = useSnapshot({ getSnapshot: session.mode, subscribe: session.subscribe });
  const fault = useSnapshot({ getSnapshot: service.fault, subscribe: service.subscribe });
  const [isOpen, setOpen] = useState(false);
  return (
    <View style={[styles.strip, { backgroundColor: officeColors.amberSoft }]}>
      <Text style={[type.small, styles.words, { color: officeColors.ink }]}>
        {`Local evaluation · ${mode} scenario · ${SAVES[fault]}`}
      </Text>
      <ReceiptAction quiet onPress={() => setOpen(true)}>
        Evaluation controls
      </ReceiptAction>
      {isOpen && <ScenarioSheet runtime={runtime} close={() => setOpen(false)} />}
    </View>
  );
}

function ScenarioSheet({ runtime, close }: { runtime: OfRuntime; close(): void }) {
  useScheme();
  const { session, service } = runtime;
  const arm = (fault: ArmedFault) => () => {
    service.arm(fault);
    close();
  };
  return (
    <SlidingPage title="Synthetic scenarios" onClose={close}>
      <View style={pageStyles.column}>
        <Text role="heading" style={officeStyles.title}>
          Synthetic scenarios
        </Text>
        <Words>
          These controls change this local evaluation only. Session changes clear unsaved entries and require
          reading current records again.
        </Words>
        {evaluationModes.map((mode) => (
          <ReceiptAction
            key={mode}
            onPress={() => {
              session.select(mode);
              close();
            }}
          >
            {`${mode} scenario`}
          </ReceiptAction>
        ))}
        <Heading>Interrupt the next local save</Heading>
        <Words>
          Choose one interruption, then review and confirm a sample action. Check its original result before
          retrying.
        </Words>
        <ReceiptAction onPress={arm("before-post")}>Stop next save before posting</ReceiptAction>
        <ReceiptAction onPress={arm("lost-reply")}>Lose next save reply</ReceiptAction>
        <ReceiptAction onPress={arm("none")}>Use normal saves</ReceiptAction>
        <ReceiptAction quiet onPress={close}>
          Close evaluation controls
        </ReceiptAction>
      </View>
    </SlidingPage>
  );
}

const styles = StyleSheet.create({
  // Large letters leave the words too little room beside the button, which then goes below them.
  strip: {
    flexDirection: "row",
    flexWrap: "wrap",
    alignItems: "center",
    gap: space.sm,
    paddingHorizontal: space.lg,
    paddingVertical: space.sm,
  },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: "40%" },
});

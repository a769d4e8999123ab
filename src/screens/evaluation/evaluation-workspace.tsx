import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { officeColors } from "../../ui/frames/office-styles";
import { createOpening } from "../../ui/opening";
import { useScheme } from "../../ui/theme/scheme";
import { useOwned } from "../../ui/use-owned";
import { useSnapshot } from "../../ui/use-snapshot";
import type { EvaluationRuntime } from "../../workspaces/evaluation/evaluation";
import { openEvaluationRuntime } from "../../workspaces/evaluation/open-evaluation";
import { ClosedWorkspace } from "../local-operations/closed-workspace";
import { EvaluationControls } from "./evaluation-controls";
import { ScopedEvaluation } from "./scoped-evaluation";

export interface EvaluationWorkspaceProps {
  open?: () => EvaluationRuntime;
}

/** The office's actions on made-up records, under access and saves that fail when their user says so. */
export function EvaluationWorkspace({ open = openEvaluationRuntime }: EvaluationWorkspaceProps) {
  const runtime = useOwned(open);
  const [opening] = useState(() => createEvaluationOpening(runtime));
  const { isOpened } = useSnapshot(opening);
  useEffect(() => opening.visit(), [opening]);
  if (isOpened) return <RunningEvaluation runtime={runtime} />;
  return (
    <ClosedWorkspace
      opening={opening}
      title="Financial workflow evaluation"
      subtitle="Try the connected steps using local samples"
      notice={{
        title: "Synthetic data only",
        text: "Open a current sample record, review an action, save locally and check the original result. This evaluation uses a separate encrypted set of sample records. No live financial access is enabled.",
      }}
      open="Open evaluation records"
      busy="Opening evaluation records"
    />
  );
}

const createEvaluationOpening = ({ initialize }: EvaluationRuntime) =>
  createOpening({
    async open(isStillHere) {
      await initialize();
      return isStillHere();
    },
    failure: "Evaluation storage is unavailable. Preserve this installation and its original requests.",
  });

function RunningEvaluation({ runtime }: { runtime: EvaluationRuntime }) {
  useScheme();
  const lease = useSnapshot(runtime.session);
  if (!lease) return null;
  const { companyId, userId } = lease;
  return (
    <View style={[styles.page, { backgroundColor: officeColors.background }]}>
      <EvaluationControls runtime={runtime} />
      <ScopedEvaluation key={`${companyId}/${userId}`} runtime={runtime} scope={{ companyId, userId }} />
    </View>
  );
}

const styles = StyleSheet.create({ page: { flex: 1 } });

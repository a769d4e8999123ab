/*
 * Shows a practice screen where the company's trip forms run over local samples. The outer
 * component decides whether the practice part is mounted at all, so outside a preview no sample
 * workspace is asked for. The inner one holds the workspace, opens it after mounting and hands it
 * to the trip component that does the real work. Its snapshot supplies the trip count and decides
 * when the practice button can be pressed.
 */
import { useRouter } from "expo-router";
import { useEffect, useState } from "react";
import { isReady } from "../../../kept-saves/save-workflow";
import { isSessionPreview } from "../../../session/settings";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Screen } from "../../../ui/frames/screen";
import { Words } from "../../../ui/frames/words";
import { useLockWhenLeft } from "../../../ui/use-lock-when-left";
import { useOwned } from "../../../ui/use-owned";
import { useSnapshot } from "../../../ui/use-snapshot";
import { CompanyTripWorkspace } from "./company-trip-workspace";
import { openSampleTripWorkspace } from "./open-sample-trips";

export interface TripControlsPreviewProps {
  isPreview?: boolean;
}

/** The company's trip screens, to try them out on samples. */
export function TripControlsPreview({ isPreview = isSessionPreview }: TripControlsPreviewProps) {
  const router = useRouter();
  return (
    <Screen title="Trip controls preview" subtitle="Shared company screens · Made-up sample data only">
      <Words>
        Practice the company trip controls with local samples. No real account, company connection, upload,
        charge or notification.
      </Words>
      {isPreview ? <PracticePanel /> : <Words>This preview is unavailable in a connected build.</Words>}
      <ReceiptAction quiet onPress={() => router.dismissTo("/")}>
        Back to lab home
      </ReceiptAction>
    </Screen>
  );
}

function PracticePanel() {
  const workspace = useOwned(openSampleTripWorkspace);
  const { flow, records, status } = useSnapshot(workspace);
  // An armed loss disables the button below, so it can't be armed twice for the same save.
  const isArmed = workspace.isReplyLossArmed();
  // The workspace doesn't tell when its switch is turned: the count of presses draws the screen again.
  const [, setPresses] = useState(0);

  useLockWhenLeft(workspace);
  // `void` drops the promise: React would take whatever an effect returns for its cleanup
  // function.
  useEffect(() => void workspace.open(), [workspace]);

  return (
    <>
      <Words>{`Saved sample trips: ${records.length}`}</Words>
      {status === "loaded" && !workspace.canCreate() && (
        <Words>The 50 sample trips limit is reached. Existing trips can still be cancelled.</Words>
      )}
      <ReceiptAction
        quiet
        disabled={isArmed || !isReady(flow)}
        onPress={() => {
          workspace.loseNextResponse();
          // Counting up gives a new value at each press. React may skip the draw when a state is
          // set to what it already was.
          setPresses((presses) => presses + 1);
        }}
      >
        Test lost reply on next sample save
      </ReceiptAction>
      {isArmed && (
        <Words>
          The next sample save reply will be lost for this test. Reopen to check its original request.
        </Words>
      )}
      <CompanyTripWorkspace workspace={workspace} allowDraft={workspace.canCreate()} />
    </>
  );
}

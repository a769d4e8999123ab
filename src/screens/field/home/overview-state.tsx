/*
 * Turns the state of the lab's overview into a single message, chosen by the first case that
 * holds, so the order of the checks is their priority. Somebody without a preview is sent to the
 * account before any error is told, and an error hides a saved request.
 */
import { router } from "expo-router";
import { AlertText } from "../../../ui/frames/alert-text";
import { Card } from "../../../ui/frames/card";
import { LiveText } from "../../../ui/frames/live-text";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Words } from "../../../ui/frames/words";
import { useScheme } from "../../../ui/theme/scheme";
import { type } from "../../../ui/theme/tokens";
import type { LabOverview } from "./lab-overview";

/** Why the lab's trips aren't shown, or may not be changed; nothing while all is well. */
export function OverviewState({ state }: { state: LabOverview }) {
  // Stays above the returns, since React needs the same hooks in the same order at each render,
  // whichever case is drawn.
  useScheme();
  if (!state.preview) {
    return (
      <Card>
        <Words>Sign in to open your company's trips, deliveries and money.</Words>
        <ReceiptAction primary onPress={() => router.push("/account")}>
          Open account
        </ReceiptAction>
      </Card>
    );
  }
  if (state.error !== "") {
    return (
      <Card>
        <AlertText style={type.body}>{state.error}</AlertText>
        {state.canRetry && <ReceiptAction onPress={state.reload}>Try reading again</ReceiptAction>}
      </Card>
    );
  }
  // Waits for loading to end, so the loading line is shown first even if a request is retained.
  if (!state.loading && state.retainedRequest) {
    return (
      <Card>
        <AlertText style={type.body}>
          A saved request needs attention. Check its original result before starting another action.
        </AlertText>
        <ReceiptAction onPress={() => router.push("/trip-controls-preview")}>
          Review saved request
        </ReceiptAction>
      </Card>
    );
  }
  // Rendered with empty text too, so the element stays in place when loading ends.
  return <LiveText style={officeStyles.body}>{state.loading ? "Opening local trips…" : ""}</LiveText>;
}

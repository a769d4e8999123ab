import { router } from "expo-router";
import { View } from "react-native";
import { Action } from "../../../ui/frames/action";
import { AlertText } from "../../../ui/frames/alert-text";
import { LiveText } from "../../../ui/frames/live-text";
import { officeStyles } from "../../../ui/frames/office-styles";
import { Words } from "../../../ui/frames/words";
import { type } from "../../../ui/theme/tokens";
import type { LabOverview } from "./lab-overview";

/** Why the lab's trips aren't shown, or may not be changed; nothing while all is well. */
export function OverviewState({ state }: { state: LabOverview }) {
  if (!state.preview) {
    return (
      <View style={officeStyles.card}>
        <Words>Sign in to open your company's trips, deliveries and money.</Words>
        <Action mode="contained" onPress={() => router.push("/account")}>
          Open account
        </Action>
      </View>
    );
  }
  if (state.error !== "") {
    return (
      <View style={officeStyles.card}>
        <AlertText style={type.body}>{state.error}</AlertText>
        {state.canRetry && (
          <Action mode="outlined" onPress={state.reload}>
            Try reading again
          </Action>
        )}
      </View>
    );
  }
  if (!state.loading && state.retainedRequest) {
    return (
      <View style={officeStyles.card}>
        <AlertText style={type.body}>
          A saved request needs attention. Check its original result before starting another action.
        </AlertText>
        <Action mode="outlined" onPress={() => router.push("/trip-controls-preview")}>
          Review saved request
        </Action>
      </View>
    );
  }
  return <LiveText style={officeStyles.body}>{state.loading ? "Opening local trips…" : ""}</LiveText>;
}

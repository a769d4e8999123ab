/*
 * Opens a workspace of local sample trips and leads it to the right form: the choice of a driver
 * when the address names a trip, otherwise a new draft. The workspace exists only in a preview
 * build and while the screen has focus. A save left unsettled from before is shown in place of
 * either form.
 */
import { useIsFocused } from "expo-router";
import { useEffect } from "react";
import { StyleSheet, Text } from "react-native";
import { isReady } from "../../../kept-saves/save-workflow";
import { isSessionPreview } from "../../../session/settings";
import { officeColors } from "../../../ui/frames/office-styles";
import { ScrollingPage } from "../../../ui/frames/scrolling-page";
import { Words } from "../../../ui/frames/words";
import { useScheme } from "../../../ui/theme/scheme";
import { space, type } from "../../../ui/theme/tokens";
import { useLockWhenLeft } from "../../../ui/use-lock-when-left";
import { useOwned } from "../../../ui/use-owned";
import { useSnapshot } from "../../../ui/use-snapshot";
import { CompanyTripWorkspace } from "../trips/company-trip-workspace";
import { openSampleTripWorkspace } from "../trips/open-sample-trips";

export interface TripEditorProps {
  /** As the route gives it: the trip whose driver is chosen. Without it a new trip is planned. */
  tripId?: unknown;
  isPreview?: boolean;
  openWorkspace?: typeof openSampleTripWorkspace;
}

/** Plans one of the lab's trips in the very form of the company's. */
export function TripEditor(props: TripEditorProps) {
  const { tripId, isPreview = isSessionPreview, openWorkspace = openSampleTripWorkspace } = props;
  const isFocused = useIsFocused();
  // Losing focus takes Editor off the screen, and coming back starts a new one. The key does the
  // same when the address changes to another trip.
  return (
    <ScrollingPage padding={styles.page}>
      {isPreview && isFocused ? (
        <Editor key={String(tripId)} tripId={tripId} openWorkspace={openWorkspace} />
      ) : (
        <Words>
          {isPreview
            ? "Opening local trip form…"
            : "The local trip form is unavailable in a connected build."}
        </Words>
      )}
    </ScrollingPage>
  );
}

function Editor({ tripId, openWorkspace }: Required<Pick<TripEditorProps, "tripId" | "openWorkspace">>) {
  useScheme();
  const workspace = useOwned(openWorkspace);
  // The result isn't used: the call is here to render again when the workspace changes, since
  // canCreate() is read during the render.
  useSnapshot(workspace);

  useLockWhenLeft(workspace);
  useEffect(() => {
    // Opening takes time, and the user may leave or go to another trip meanwhile. The cleanup sets
    // this, so that no form is begun afterwards.
    let hasLeft = false;
    async function begin() {
      await workspace.open();
      // A save that is still to be settled comes before any form.
      if (hasLeft || !isReady(workspace.getSnapshot().flow)) return;
      // A route can also give a list of values or nothing. Whatever is not a single string begins
      // a new draft.
      if (typeof tripId === "string") await workspace.beginAssignment(tripId);
      else workspace.beginDraft();
    }
    void begin();
    return () => void (hasLeft = true);
  }, [workspace, tripId]);

  return (
    <>
      <Text style={[type.label, { color: officeColors.amberInk }]}>LOCAL PREVIEW · SAMPLE DATA</Text>
      <CompanyTripWorkspace workspace={workspace} allowDraft={workspace.canCreate()} polished />
      <Words>Saved on this phone only. Nothing uploaded, billed or sent to a driver.</Words>
    </>
  );
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, paddingHorizontal: space.lg, paddingTop: space.md, paddingBottom: space.xxl },
});

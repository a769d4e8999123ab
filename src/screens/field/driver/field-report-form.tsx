import { useState } from "react";
import { Keyboard, Text } from "react-native";
import type { FieldDownload } from "../../../field-protocol/download";
import { type FieldDraft, hasEntries } from "../../../field/draft";
import { companyLabel } from "../../../field/runtime/company-label";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { BottomBar } from "../../../ui/frames/bottom-bar";
import { Card } from "../../../ui/frames/card";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { LiveText } from "../../../ui/frames/live-text";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { RefusedContext, useRefusal } from "../../../ui/frames/refusal";
import { SideBySide } from "../../../ui/frames/side-by-side";
import { Line, Note, Words } from "../../../ui/frames/words";
import { DISCARD_TITLE, useHomeBack, useHomeFlag } from "../../../ui/home-back";
import { tripNo } from "../../../ui/kit/trip-words";
import { useScheme } from "../../../ui/theme/scheme";
import { type } from "../../../ui/theme/tokens";
import { useLeaveGuard } from "../../../ui/use-leave-guard";
import { useManilaToday } from "../../../ui/use-manila-today";
import { useSnapshotPart } from "../../../ui/use-snapshot";
import { OfflineBanner, toldByWorkspace, useDriverOnline } from "./driver-status";
import { reportEntries } from "./report-entries";
import { draftNow, useDraftPart } from "./report-entry";
import { Confirmation, NextStep } from "./report-notices";
import { ReportPhotos } from "./report-photos";
import { GoneTripBanner } from "./trip-news-banner";
import { workDay } from "./work-day";

export interface FieldReportFormProps {
  runtime: FieldRuntime;
  /** The report as it was when the form was opened. The parts of the form read newer entries by themselves. */
  draft: FieldDraft;
}

/**
 * One report against one trip: first its entries, then a look at them before it is saved. The controller
 * holds the report, and says what is wrong with it.
 */
export function FieldReportForm({ runtime, draft }: FieldReportFormProps) {
  const { field } = runtime;
  const isOnline = useDriverOnline(runtime, draft);
  const isBusy = useSnapshotPart(field, ({ busy }) => busy);
  const mustBeChecked = useSnapshotPart(field, ({ checkpointRecovery }) => checkpointRecovery);
  const lacksPhoto = useSnapshotPart(field, ({ photoRecovery }) => photoRecovery);
  const message = useSnapshotPart(field, (snapshot) => snapshot.message);
  const refusal = useSnapshotPart(field, (snapshot) =>
    snapshot.refusal && snapshot.message.endsWith(snapshot.refusal.message) ? snapshot.refusal : undefined,
  );
  const { refused, unsaid } = useRefusal(refusal);
  const [isConfirming, setConfirming] = useState(false);

  const now = () => draftNow({ field, draft });
  const leave = useLeaveGuard({
    unsaved: useDraftPart({ field, draft }, hasEntries),
    busy: isBusy || mustBeChecked,
    title: DISCARD_TITLE,
    text: "Unsaved entries will be discarded. Saved reports and private photo originals remain on this phone.",
    leaveLabel: "Discard",
    discard: (leaveNow) => void field.discard(now()).then((isDone) => isDone && leaveNow()),
  });
  /** Asks whether to discard the report. Once it is gone, the workspace shows its tabs by itself. */
  const giveUp = () => leave(() => {});
  useHomeBack(1, () => giveUp);
  useHomeFlag("busy", isBusy);

  async function check() {
    Keyboard.dismiss();
    if (await field.validate(now())) setConfirming(true);
  }
  function save() {
    Keyboard.dismiss();
    field.save(now()).catch(toldByWorkspace);
  }

  const { kind, companyId, download } = draft;
  const Entries = reportEntries[kind];
  const isHeld = mustBeChecked || lacksPhoto;
  const isStopped = isBusy || isHeld;
  const part = { field, draft, disabled: isStopped || isConfirming };
  const backToTrips = (
    <ReceiptAction quiet disabled={isBusy || mustBeChecked} onPress={giveUp}>
      Back to my trips
    </ReceiptAction>
  );
  const gone = <GoneTripBanner runtime={runtime} download={download} />;
  const confirmation = (
    <BottomBar>
      {gone}
      <LiveText style={type.small}>{message}</LiveText>
      <ReceiptAction primary disabled={isStopped} onPress={save}>
        Save and send
      </ReceiptAction>
      <SideBySide>
        <ReceiptAction quiet disabled={isBusy} onPress={() => setConfirming(false)}>
          Back to report entries
        </ReceiptAction>
        {backToTrips}
      </SideBySide>
    </BottomBar>
  );
  return (
    <DetailScreen
      title={`Report ${kind}`}
      subtitle={companyLabel(runtime, companyId, download.tripId)}
      step={isConfirming}
      footer={isConfirming && confirmation}
    >
      {!isConfirming && gone}
      {!isOnline && <OfflineBanner runtime={runtime} />}
      <TripCard download={download} />
      {isConfirming ? (
        <Confirmation draft={now()} runtime={runtime} />
      ) : (
        <Note>{fieldCopy(!isSessionPreview).reportNotice}</Note>
      )}
      {mustBeChecked && (
        <NextStep
          title="Draft status needs checking"
          action="Check draft checkpoint"
          disabled={isBusy}
          onPress={() => void field.refresh()}
        >
          The last checkpoint step could not be confirmed. Check its saved state before editing, adding
          photos, discarding or saving this report.
        </NextStep>
      )}
      {lacksPhoto && !mustBeChecked && (
        <NextStep
          title="Photo was not finished"
          action="Resume draft without unfinished photo"
          disabled={isBusy}
          onPress={() => void field.resumePhoto(now()).catch(toldByWorkspace)}
        >
          Your entries were restored. The interrupted photo was not attached, and this report has not been
          saved. Resume the draft, then take or choose the photo again.
        </NextStep>
      )}
      <RefusedContext value={refused}>
        <Entries {...part} />
      </RefusedContext>
      {kind !== "collection" && (
        <ReportPhotos
          {...part}
          evidence={runtime.evidence}
          isBusy={isBusy}
          isConfirming={isConfirming}
          isHeld={isHeld}
        />
      )}
      {!isConfirming && (
        <>
          <LiveText>{refusal && unsaid === "" ? "" : message}</LiveText>
          <ReceiptAction primary disabled={isStopped} onPress={() => void check()}>
            Send report
          </ReceiptAction>
          {backToTrips}
        </>
      )}
    </DetailScreen>
  );
}

function TripCard({ download }: { download: FieldDownload }) {
  useScheme();
  const today = useManilaToday([download]);
  const { tripId, customerName, siteName, lines } = download;
  const load = lines.map(({ label }) => label).join(", ");
  return (
    <Card>
      <Text style={officeStyles.section}>{`Trip ${tripNo(tripId)} · ${customerName}`}</Text>
      <Line strong>{workDay(download, today)}</Line>
      <Words>{[siteName, load].filter(Boolean).join(" · ")}</Words>
    </Card>
  );
}

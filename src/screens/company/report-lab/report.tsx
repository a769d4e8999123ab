/*
 * Takes the delivery report of one assignment from empty fields to a stored record. `Report`
 * resolves the route's id, and `AssignmentReport` holds the entry and passes it to the form.
 * Camera and save both go through `run`, which lets one operation work at a time and clears old
 * messages first. After a save, or a failed one, the stored reports are loaded again, and a report
 * found there for this trip replaces the form just as a successful save does. If that reload fails
 * after a failed save, saving stays blocked while the screen is mounted.
 */
import { useRouter } from "expo-router";
import { useRef, useState } from "react";
import { Keyboard, type TextInput } from "react-native";
import { createSingleFlight } from "../../../basics/single-flight";
import { links } from "../../../platform/links";
import { pictures } from "../../../platform/pictures";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { LocalNotice } from "../../../ui/frames/local-notice";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Words } from "../../../ui/frames/words";
import { useReports } from "../../../ui/lab-reports";
import { useLeaveGuard } from "../../../ui/use-leave-guard";
import { saveLabReport } from "../../../workspaces/lab/app-lab";
import { assignmentOf, type SampleAssignment } from "../../../workspaces/lab/assignments";
import { validateReport, type LabReportEntry } from "../../../workspaces/lab/lab-report";
import type { SaveLabReport } from "../../../workspaces/lab/report-saver";
import { DeliveryReportForm } from "./delivery-report-form";

export interface ReportProps {
  /** As the route gives it. */
  tripId?: unknown;
  save?: SaveLabReport;
}

/** The delivery report of one sample assignment, which is saved on this phone once. */
export function Report({ tripId, save = saveLabReport }: ReportProps) {
  // A route parameter can be missing or malformed, so nothing is assumed of it until it has led to
  // an assignment.
  const assignment = assignmentOf(tripId);
  if (!assignment) {
    return (
      <DetailScreen title="Assignment unavailable">
        <Words>Choose a sample assignment from Your deliveries.</Words>
      </DetailScreen>
    );
  }
  // The key gives another assignment a fresh form; without it, entries and messages of the
  // previous one would stay.
  return <AssignmentReport key={assignment.id} assignment={assignment} save={save} />;
}

interface AssignmentReportProps {
  assignment: SampleAssignment;
  save: SaveLabReport;
}

function AssignmentReport({ assignment, save }: AssignmentReportProps) {
  const router = useRouter();
  const { reports, ready, error: storageError, refresh } = useReports();
  const [entry, setEntry] = useState<LabReportEntry>({
    tripId: assignment.id,
    quantity: "",
    receiver: "",
    photoUri: "",
  });
  const [error, setError] = useState("");
  const [refusal, setRefusal] = useState("");
  const [busy, setBusy] = useState(false);
  const [isCameraBlocked, setIsCameraBlocked] = useState(false);
  const [uncertain, setUncertain] = useState(false);
  // Needed beside the list: it shows the report as saved before the reload ends, and also when
  // that reload fails.
  const [hasSaved, setHasSaved] = useState(false);
  // Passed as an initializer, so one instance lasts as long as the screen. A new one on each
  // render would know nothing of work under way.
  const [flight] = useState(createSingleFlight);
  const quantityField = useRef<Pick<TextInput, "focus">>(null);
  const isSaved = hasSaved || reports.some((report) => report.trip_id === assignment.id);

  const { quantity, receiver, photoUri } = entry;
  // One filled field is enough: a quantity of "4" alone gives "4", and the driver is asked before
  // leaving. Blanks count as an entry too.
  const unsaved = !isSaved && `${quantity}${receiver}${photoUri}` !== "";
  useLeaveGuard({
    unsaved,
    title: "Leave this unsaved report?",
    text: "Only reports saved on this phone survive closing the app.",
    leaveLabel: "Leave report",
    busy: unsaved && busy,
    busyText: "Finish the current camera or save operation before leaving.",
  });

  // Merges into the latest entry, not the one of the render that started the work, since the photo
  // arrives after two awaits.
  const change = (changes: Partial<LabReportEntry>) => setEntry((now) => ({ ...now, ...changes }));

  /** One thing at a time: what is pressed meanwhile does nothing. */
  const run = (work: () => Promise<void>) =>
    flight.run(async () => {
      // `work` has to handle its own errors, as `takePhoto` and `saveReport` do. If it rejected,
      // the last line would be skipped and the form would stay busy.
      setBusy(true);
      setError("");
      setRefusal("");
      await work();
      setBusy(false);
    });

  async function takePhoto() {
    try {
      const { granted, mayAskAgain } = await pictures.askForCamera();
      if (!granted) {
        setIsCameraBlocked(!mayAskAgain);
        setError("Camera permission is needed for a sample photo. Your entries are still here.");
        return;
      }
      const taken = await pictures.takePhoto({ quality: 0.6 });
      // No result means that no photo was taken: an earlier photo stays, and no error is shown.
      if (!taken) return;
      // An empty list is treated like a camera that failed; the catch below turns it into the
      // message.
      if (taken[0] === undefined) throw new Error("No picture was taken.");
      change({ photoUri: taken[0] });
    } catch {
      setError("Camera could not open. Try again; your entries are still here.");
    }
  }

  async function saveReport() {
    Keyboard.dismiss();
    try {
      await save(entry);
      setHasSaved(true);
    } catch {
      // The report may have been saved in spite of the error: if so, it is in the list now, and is shown as saved.
      await refresh().catch(() => setUncertain(true));
      setError(
        "Save could not be confirmed. Keep this installation and check Saved reports before trying again. Your entries are still here.",
      );
      return;
    }
    // A failed reload changes nothing here, as `hasSaved` already shows the report as saved.
    await refresh().catch(() => {});
  }

  function submit() {
    // Asks the flight itself, because `busy` is state and reaches the button only with the next
    // render; a quick second press could come before that.
    if (flight.busy() || !ready || uncertain) return;
    const refused = validateReport(entry);
    if (refused === undefined) {
      void run(saveReport);
    } else {
      // A refused entry never enters `run`, so the old error has to be cleared here.
      setError("");
      setRefusal(refused);
      quantityField.current?.focus();
    }
  }

  // Must stay below the hooks, which have to run on each render. It also catches an assignment
  // that was reported earlier, whose form would otherwise invite a second report. `replace` keeps
  // this screen out of the way back from the reports.
  if (isSaved) return <DeliveryReportSaved onOpenReports={() => router.replace("/reports")} />;
  return (
    <DetailScreen title={assignment.customer} subtitle="Delivery report · Actual quantity and proof">
      <DeliveryReportForm
        assignment={assignment}
        entry={entry}
        onChange={change}
        quantityField={(field) => void (quantityField.current = field)}
        refusal={refusal}
        error={error}
        storageError={storageError}
        ready={ready}
        busy={busy}
        uncertain={uncertain}
        isCameraBlocked={isCameraBlocked}
        onTakePhoto={() => void run(takePhoto)}
        onOpenSettings={() => void links.openAppSettings()}
        onSave={submit}
      />
    </DetailScreen>
  );
}

function DeliveryReportSaved({ onOpenReports }: { onOpenReports(): void }) {
  return (
    <DetailScreen title="Saved on this phone" subtitle="Your local delivery report">
      <LocalNotice title="Report and photo saved">
        The report and photo are stored locally. They have not been uploaded or approved by the office.
      </LocalNotice>
      <ReceiptAction primary onPress={onOpenReports}>
        View saved report
      </ReceiptAction>
      <Words>
        Do not uninstall or clear app data. Unsynced work can be lost if this phone or its storage key is
        lost.
      </Words>
    </DetailScreen>
  );
}

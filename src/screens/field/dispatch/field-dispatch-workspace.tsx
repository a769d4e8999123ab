import { useEffect, useMemo, useState } from "react";
import { Keyboard, StyleSheet, View } from "react-native";
import type { DispatchCommand } from "../../../field-protocol/dispatch/commands";
import { openWorkIn } from "../../../field/journals/work-admission";
import type { DispatchSnapshot } from "../../../field/office/dispatch-controller";
import { REFUSED } from "../../../field/office/kept-original";
import { companyLabel } from "../../../field/runtime/company-label";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { CompanySessionLease } from "../../../session/company-session";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { LiveText } from "../../../ui/frames/live-text";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { pageStyles, useScrollToTop } from "../../../ui/frames/scrolling-page";
import { TakesOver } from "../../../ui/frames/taking-focus";
import { Words } from "../../../ui/frames/words";
import { useHeldEntries } from "../../../ui/held-entries";
import { DISCARD_TEXT, DISCARD_TITLE, useHomeBack, useHomeFlag } from "../../../ui/home-back";
import { byName } from "../../../ui/kit/choices/in-order";
import { UpdateBanner } from "../../../ui/updates/update-banner";
import { useCurrentStep } from "../../../ui/use-current-step";
import { useLeaveGuard } from "../../../ui/use-leave-guard";
import { useManilaToday } from "../../../ui/use-manila-today";
import { useSettledSnapshot, useSnapshot } from "../../../ui/use-snapshot";
import { WorkBeforePlanning, type WaysToWork } from "../open-requests/other-work";
import { DispatchReview } from "./dispatch-review";
import { HOME, isForm, type DispatchView } from "./dispatch-view";
import { driverLearns, mayBeDriving } from "./driver-learns";
import { OpenForm } from "./open-form";
import { RetainedDispatch } from "./retained-dispatch";
import { setupRows } from "./setup-list";
import { TripListHead, tripRows } from "./trip-list";

export interface FieldDispatchWorkspaceProps {
  runtime: FieldRuntime;
  /** The ways to where other kept requests are settled. */
  open: WaysToWork;
  title?: string;
  /** What is open at first, in place of the list of trips. */
  initial?: DispatchView | undefined;
}

/** The company's setup and its trips, each change shown before it is saved. */
export function FieldDispatchWorkspace(props: FieldDispatchWorkspaceProps) {
  const lease = useSnapshot(props.runtime.session);
  return lease && <DispatchOfLease key={lease.leaseId} {...props} lease={lease} />;
}

function DispatchOfLease(props: FieldDispatchWorkspaceProps & { lease: CompanySessionLease }) {
  const { runtime, title = "Dispatch", initial = HOME, open: leads, lease } = props;
  const { dispatch, dispatchService, session } = runtime;
  const { preview, original, receipt, notFound, refused, isUnreadable, refusal, message, busy, ...read } =
    useSettledSnapshot(dispatch);
  const directory = useChoices(read.directory);
  const [view, setView] = useState(initial);
  const [heard, setHeard] = useState("");
  const [date, setDate] = useState("");
  const whileCurrent = useCurrentStep({ session, lease });
  useDirectory(runtime, lease);

  // A new receipt means that a change was saved, and the list shows it. Later readings bring the same receipt.
  const [lastReceipt, setLastReceipt] = useState(receipt);
  if (receipt !== lastReceipt) {
    setLastReceipt(receipt);
    if (receipt) setView(HOME);
  }

  // The message is forgotten when the next change begins, which may end with the same words.
  if (message === "" && heard !== "") setHeard("");
  // Beside a refused request stands what can be done with it, so the message is left out.
  const news = message === heard || (refused && message === REFUSED) ? "" : message;
  function open(next: DispatchView) {
    setHeard(message);
    setView(next);
  }

  const { isUnsaved: hasEntries, holdEntries } = useHeldEntries();
  // What was sent is kept with its request. Only after a refusal would the user lose it by leaving the form.
  const isKept = original !== null && !refused;
  const isUnsaved = (hasEntries && !isKept) || preview !== null;
  useHomeFlag("busy", busy);
  useHomeFlag("unsaved", isUnsaved);
  useLeaveGuard({
    unsaved: isUnsaved,
    busy,
    title: DISCARD_TITLE,
    text: DISCARD_TEXT,
    leaveLabel: "Discard",
  });
  useHomeBack(1, () => (view.kind === "home" ? null : () => open(HOME)));

  const refresh = whileCurrent(() => {
    // An open form stays: a change that came too late is reviewed there again after this reading.
    if (!isForm(view)) setView(HOME);
    void dispatch.refresh(lease);
  });
  const review = whileCurrent((command: DispatchCommand) => {
    Keyboard.dismiss();
    void dispatch.preview(command, lease);
  });

  // The open request of this page is `original`. Here it is about those of other pages.
  const other =
    directory && !original && !preview ? openWorkIn({ ...directory.pending, dispatch: null }) : null;
  const isCovered = original !== null || preview !== null || other !== null;
  // Nothing was read, so reading again is the next step.
  const isUnread = !directory && !isCovered && !busy;
  const today = useManilaToday();
  const list = { busy, open };
  // The trip that was just changed is shown above the list, where its own place may be far down.
  const changedId = news === "" ? undefined : (receipt?.childId ?? receipt?.recordId);
  const learns = news !== "" && receipt && directory ? driverLearns(receipt, directory, today) : "";
  const arm = !original && dispatchService.arm;

  function rows() {
    if (preview) return [];
    const controls = (
      <View key="controls" style={pageStyles.column}>
        {arm && (
          <ReceiptAction quiet disabled={busy} onPress={whileCurrent(() => arm("lost-reply"))}>
            Simulate missing dispatch reply
          </ReceiptAction>
        )}
        <ReceiptAction quiet primary={isUnread} disabled={busy} onPress={refresh}>
          Refresh setup and dispatch
        </ReceiptAction>
      </View>
    );
    if (!directory || isCovered || isForm(view)) return [controls];
    const listed =
      view.kind === "home" ? tripRows(directory, { date, today }, list) : setupRows(directory.records, list);
    return [...listed, controls];
  }

  const step = [view.kind, original?.requestId, preview?.fingerprint, news].join();
  return (
    <DetailScreen title={title} subtitle={companyLabel(runtime, lease.companyId)} rows={rows()} step={step}>
      <UpdateBanner />
      <LiveText>{busy ? "Checking with the company service…" : news}</LiveText>
      {learns !== "" && !busy && <Words>{learns}</Words>}
      <StartsAtTop key={step} />
      {original && (
        <RetainedDispatch {...{ runtime, lease, original, notFound, refused, isUnreadable, refusal, busy }} />
      )}
      {preview && !original && (
        <TakesOver>
          <DispatchReview
            preview={preview}
            records={directory?.records ?? []}
            drivers={directory?.drivers ?? []}
            driving={directory ? mayBeDriving(preview, directory, today) : ""}
            busy={busy}
            onConfirm={whileCurrent(() => void dispatch.confirm(preview))}
            onBack={whileCurrent(dispatch.dismissPreview)}
          />
        </TakesOver>
      )}
      {isUnread && <Words>Refresh to load current company setup and trips.</Words>}
      {other && <WorkBeforePlanning work={other} open={leads} busy={busy} />}
      {directory && !isCovered && view.kind === "home" && (
        <TripListHead
          {...list}
          directory={directory}
          today={today}
          date={date}
          onDate={setDate}
          savedId={changedId}
        />
      )}
      {directory && isForm(view) && (
        // A covered form is only hidden, so that it keeps its entries.
        <View aria-hidden={isCovered} style={[pageStyles.column, isCovered && styles.covered]}>
          <TakesOver>
            <OpenForm
              view={view}
              directory={directory}
              busy={busy}
              id={runtime.newFieldId}
              onPreview={review}
              onBack={whileCurrent(() => open(HOME))}
              holdEntries={holdEntries}
            />
          </TakesOver>
        </View>
      )}
    </DetailScreen>
  );
}

/** Reads what dispatch shows. If the controller is still at work for the lease before, that ends first. */
function useDirectory({ dispatch }: FieldRuntime, lease: CompanySessionLease) {
  useEffect(() => {
    const stopWaiting = dispatch.subscribe(read);
    function read() {
      if (dispatch.getSnapshot().busy) return;
      stopWaiting();
      void dispatch.refresh(lease);
    }
    read();
    return () => {
      stopWaiting();
      dispatch.clear();
    };
  }, [dispatch, lease]);
}

/** The directory, with its records and drivers in the order of their names, as people choose them. */
const useChoices = (directory: DispatchSnapshot["directory"]) =>
  useMemo(
    () =>
      directory && {
        ...directory,
        records: byName(directory.records),
        drivers: byName(directory.drivers),
      },
    [directory],
  );

/** Scrolls up to what has just appeared: the button that led to it may stand at the other end of the page. */
function StartsAtTop() {
  const scrollToTop = useScrollToTop();
  useEffect(scrollToTop, [scrollToTop]);
  return null;
}

const styles = StyleSheet.create({ covered: { display: "none" } });

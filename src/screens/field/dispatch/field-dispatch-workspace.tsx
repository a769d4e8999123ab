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
import { WorkBeforePlanning, type WaysToWork } from "../office/other-work";
import { DispatchReview } from "./dispatch-review";
import { HOME, isForm, type DispatchView } from "./dispatch-view";
import { driverLearns } from "./driver-learns";
import { OpenForm } from "./open-form";
import { RetainedDispatch } from "./retained-dispatch";
import { setupRows } from "./setup-list";
import { TripListHead, tripRows } from "./trip-list";

export interface FieldDispatchWorkspaceProps {
  runtime: FieldRuntime;
  /** To where other kept work is settled. */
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

  // A change was saved: the list shows it. What is read again later comes with the old receipt.
  const [lastReceipt, setLastReceipt] = useState(receipt);
  if (receipt !== lastReceipt) {
    setLastReceipt(receipt);
    if (receipt) setView(HOME);
  }

  // What was said of the last change is none of the next one's business.
  if (message === "" && heard !== "") setHeard("");
  // What can be done with a refused request stands beside it.
  const news = message === heard || (refused && message === REFUSED) ? "" : message;
  function open(next: DispatchView) {
    setHeard(message);
    setView(next);
  }

  const { isUnsaved: hasEntries, holdEntries } = useHeldEntries();
  // What was sent is kept with its request, and may well be saved. Only once it was refused is the form all there is.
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
    // What is being entered stays: a change that came too late is to be reviewed again after this.
    if (!isForm(view)) setView(HOME);
    void dispatch.refresh(lease);
  });
  const review = whileCurrent((command: DispatchCommand) => {
    Keyboard.dismiss();
    void dispatch.preview(command, lease);
  });

  // Its own request is the original.
  const other =
    directory && !original && !preview ? openWorkIn({ ...directory.pending, dispatch: null }) : null;
  const isCovered = original !== null || preview !== null || other !== null;
  // Nothing else leads on from here.
  const isUnread = !directory && !isCovered && !busy;
  const today = useManilaToday();
  const list = { busy, open };
  // What has come of a trip is told together with the way to it: its place in the list may be far down.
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
        // It keeps its entries while something else is looked at.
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

/** Reads what dispatch shows. The lease before may have left its controller at work: that ends first. */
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

/** The directory, with all that is chosen from it by name. */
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

/** Shows what has come up from its top: the button that led to it may stand at the other end of the page. */
function StartsAtTop() {
  const scrollToTop = useScrollToTop();
  useEffect(scrollToTop, [scrollToTop]);
  return null;
}

const styles = StyleSheet.create({ covered: { display: "none" } });

/*
 * Lists the saved expenses and the sample trips, shows the selected one in detail, and leads on to
 * fuel allocation, allocation corrections or the trip's checklist. The outer component holds the
 * page and reads the book whenever the screen comes into focus; the inner one holds the selection.
 * Giving the inner one a new key, or taking it away in the background, drops the selection but not
 * the page. Before another screen is opened, the controller's latest state is checked, not the one
 * last drawn.
 */
import { router, useFocusEffect } from "expo-router";
import { useCallback, useMemo, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { CostSourceView } from "../../money-book/messages/cost-source";
import { projectCostSource } from "../../money-book/projections/cost-source";
import { pageCount, pageOf } from "../../money-book/views/posted-rows";
import { appEvents } from "../../platform/app-events";
import { AlertText } from "../../ui/frames/alert-text";
import { Card } from "../../ui/frames/card";
import { DetailScreen } from "../../ui/frames/detail-screen";
import { LiveText } from "../../ui/frames/live-text";
import { LocalNotice } from "../../ui/frames/local-notice";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { pageStyles, useScrollTo } from "../../ui/frames/scrolling-page";
import { Heading, Words } from "../../ui/frames/words";
import { pendingCostPath } from "../../ui/record-links";
import { useSnapshot } from "../../ui/use-snapshot";
import { expenseCompany, expenseTrip, sampleExpenseOffice } from "../../workspaces/sample-money/fixtures";
import { CostSourceCard } from "../money/cost-source-card";
import { OriginalWorkspace } from "../sample-workspace/original-workspace";
import { PageTurner } from "../sample-workspace/pages";
import { tripOptions } from "../sample-workspace/trip-options";
import { useSampleBook, workedOut } from "../sample-workspace/use-sample-book";

/**
 * Holds an id and not the record itself, so the details are worked out anew whenever a newer book
 * arrives.
 */
interface Selection {
  view: CostSourceView;
  /** The id of an expense or of a trip. */
  id: string;
}

type CostRoute = "/fuel-preview" | "/fuel-corrections-preview" | "/cost-checklist-preview";

/** The costs that the office has on record. Each record leads to the screen on which it is worked on. */
export function CostRecordsWorkspace() {
  const { controller, phase, message, book, retained } = useSampleBook();
  const isForeground = useSnapshot(APP) === "foreground";
  // Kept here and not in Records, which is taken away in the background. So the user finds the
  // same page on returning to the app. Pages count from 0.
  const [page, turnTo] = useState(0);
  // Counts the times that the screen was left or refreshed. The number is the key of Records, so
  // each count starts it afresh.
  const [visit, countVisit] = useState(0);
  // Without a book nothing below is drawn, so no record remains on the screen while the app is in
  // the background.
  const shown = isForeground ? book : null;

  // The callback must stay the same between renders, or the effect would run again each time and
  // start another read. Coming into focus turns to the first page and reads the book, so changes
  // made on the other screens show up.
  useFocusEffect(
    useCallback(() => {
      turnTo(0);
      void controller.read();
      // Runs when the screen loses focus, so the list is already restored when the user comes
      // back. The effect outlives single renders, so the count is taken from the current state and
      // not from the closure.
      return () => countVisit((count) => count + 1);
    }, [controller]),
  );

  // Goes back to the first page and to the list at once, and then reads. The result isn't awaited
  // here: it arrives through the controller's snapshot.
  function refresh() {
    turnTo(0);
    countVisit(visit + 1);
    if (isInFront()) void controller.read();
  }
  /** Asks the controller once more: since the button was drawn, a request may have been retained. */
  function open(pathname: CostRoute, sourceId: string) {
    // The hook's values belong to the last render; these belong to the moment of the press. While
    // a read is under way, without data or with a pending request, the press does nothing.
    const { phase: now, data } = controller.getSnapshot();
    if (isInFront() && now === "ready" && data && !data.pending) {
      // The fuel screens get the id of an expense, the checklist that of a trip. Both travel under
      // the name sourceId.
      router.push({ pathname, params: { sourceId } });
    }
  }
  // The kind of the retained command decides which screen can finish it. Without a path for that
  // kind the press has no effect.
  function openOriginal() {
    const home = retained && pendingCostPath(retained.command.kind);
    if (isInFront() && home) router.push(home);
  }
  return (
    <DetailScreen
      title="Current cost records"
      subtitle="Read the saved source before reviewing or allocating costs"
    >
      <LocalNotice title="Local office sample">
        Saved sample records on this phone. Office role is simulated; no server connection or real financial
        posting.
      </LocalNotice>
      <LiveText>{isForeground ? message : "Records hidden while the app is in the background."}</LiveText>
      <ReceiptAction quiet disabled={phase === "loading"} onPress={refresh}>
        Refresh saved records
      </ReceiptAction>
      {shown && retained && (
        <Card
          title="Original request needs recovery"
          text="Finish the existing request in its original workspace before creating another. Nothing was resent."
        >
          <OriginalWorkspace retained={retained} />
          <ReceiptAction primary onPress={openOriginal}>
            Open original request workspace
          </ReceiptAction>
        </Card>
      )}
      {shown && (
        <Records
          // With a new key the user comes back to the list, not to the record that was open.
          key={visit}
          book={shown}
          isSettled={retained === null}
          page={page}
          turnTo={turnTo}
          open={open}
        />
      )}
    </DetailScreen>
  );
}

/**
 * Made once, outside the component, so the hook gets the same functions at each render and has no
 * reason to subscribe again.
 */
const APP = { getSnapshot: appEvents.state, subscribe: appEvents.onStateChange };
/**
 * Asks for the state at the moment of the call. A press can come after the app has left the front
 * but before the screen is drawn again.
 */
const isInFront = () => appEvents.state() === "foreground";

interface RecordsProps {
  book: MoneyBook;
  /** Whether no request is retained: only then can a new one be made. */
  isSettled: boolean;
  page: number;
  turnTo(page: number): void;
  open(route: CostRoute, sourceId: string): void;
}

/** The list, or the selected record. The selection is forgotten whenever the book is hidden. */
function Records({ book, isSettled, page, turnTo, open }: RecordsProps) {
  const [selection, select] = useState<Selection | null>(null);
  const scrollTo = useScrollTo();
  // The place of this block as measured by onLayout, 0 until the first layout. A ref is enough,
  // since a new measurement needs no new render.
  const top = useRef(0);
  /** The pressed button can stand far below: scrolls up to the beginning of what it has opened. */
  const show = (change: () => void) => () => {
    // The content is changed first and the page then scrolled to where the block begins. That
    // beginning stays put, because what changes lies below it.
    change();
    scrollTo(top.current);
  };
  // List and record take each other's place within one measured block, so the same scroll position
  // serves both directions. Turning a page goes through the same wrapper, as the buttons for it
  // stand below the records.
  return (
    <View onLayout={({ nativeEvent }) => (top.current = nativeEvent.layout.y)} style={styles.records}>
      {selection ? (
        <>
          <ReceiptAction quiet onPress={show(() => select(null))}>
            Back to record list
          </ReceiptAction>
          <Source book={book} selection={selection} isSettled={isSettled} open={open} />
        </>
      ) : (
        <RecordList
          book={book}
          page={page}
          turnTo={(next) => show(() => turnTo(next))()}
          select={(chosen) => show(() => select(chosen))()}
        />
      )}
    </View>
  );
}

interface RecordListProps extends Pick<RecordsProps, "book" | "page" | "turnTo"> {
  select(selection: Selection): void;
}

function RecordList({ book, page, turnTo, select }: RecordListProps) {
  const { records } = book;
  const pages = pageCount(records.length);
  // The held page may lie beyond the end if a newer book has fewer records. With page 2 held and 2
  // pages left, the last index is 1 and that page is shown.
  const current = Math.min(page, pages - 1);
  // The heading counts all the records, not just those on the page. The trips below come from the
  // fixed options, so a trip can be checked even if it has no saved expense.
  return (
    <>
      <Heading>{`Saved expenses · ${records.length}`}</Heading>
      {records.length === 0 && <Words>No saved expenses yet. Add a sample expense in Sample expenses.</Words>}
      {pageOf(records, current).map(({ id, tripId, description }) => (
        <ReceiptAction key={id} opens onPress={() => select({ view: "expense", id })}>
          {`${tripId} · ${description}`}
        </ReceiptAction>
      ))}
      {pages > 1 && <PageTurner page={current} pages={pages} turnTo={turnTo} words={PAGES} />}
      <Heading>Trip cost checks</Heading>
      {tripOptions.map(({ value: id, label }) => (
        <ReceiptAction key={id} opens sharedWords="Check " onPress={() => select({ view: "trip", id })}>
          {`Check ${label}`}
        </ReceiptAction>
      ))}
    </>
  );
}

const PAGES = { page: "Page", previous: "Previous records", next: "Next records" };

interface SourceProps extends Pick<RecordsProps, "book" | "isSettled" | "open"> {
  selection: Selection;
}

function Source({ book, selection, isSettled, open }: SourceProps) {
  // A source that can't be worked out gives no detail instead of an error during rendering. The
  // user then sees the message below and can still return to the list.
  const { figures: detail } = useMemo(() => workedOut(() => sourceOf(book, selection)), [book, selection]);
  if (!detail) {
    return <AlertText>This source is unavailable. Refresh saved records before continuing.</AlertText>;
  }
  // For an expense, sourceId is the expense's own id, so the checklist button has to use the
  // trip's id. For a trip the two name the same thing.
  const { sourceId, trip, expense } = detail;
  // Allocating needs an amount that remains, and correcting needs at least one line. With 400 of
  // 1000 allocated both are possible, with all of it allocated only the correction. A retained
  // request locks all three buttons. The checklist becomes the main button where there is no fuel
  // to allocate.
  return (
    <>
      <CostSourceCard detail={detail} />
      {expense?.fuel && (
        <>
          <ReceiptAction
            primary
            opens
            disabled={!isSettled || expense.fuel.remainingCentavos === 0}
            onPress={() => open("/fuel-preview", sourceId)}
          >
            Allocate this fuel expense
          </ReceiptAction>
          <ReceiptAction
            opens
            disabled={!isSettled || expense.fuel.lines.length === 0}
            onPress={() => open("/fuel-corrections-preview", sourceId)}
          >
            Correct allocation (sample owner)
          </ReceiptAction>
        </>
      )}
      <ReceiptAction
        primary={!expense?.fuel}
        opens
        disabled={!isSettled}
        onPress={() => open("/cost-checklist-preview", trip.id)}
      >
        Review this trip checklist
      </ReceiptAction>
    </>
  );
}

/** The record as the company's server would show it. Fails for one that is gone or isn't sound. */
function sourceOf(book: MoneyBook, { view, id }: Selection) {
  // A trip stands for itself, while an expense has to be looked up in the book to learn its trip.
  const tripId = view === "trip" ? id : book.records.find((record) => record.id === id)?.tripId;
  // The view and id are put into the form of a cost source message, with protocol and company. The
  // projection is made for the office as actor.
  return projectCostSource(book, sampleExpenseOffice, expenseTrip(tripId ?? ""), {
    protocol: 1,
    companyId: expenseCompany,
    view,
    sourceId: id,
  });
}

/**
 * The block puts its own view between the page and its parts, so it repeats the page's gap to keep
 * the spacing even.
 */
const styles = StyleSheet.create({ records: { gap: pageStyles.column.gap } });

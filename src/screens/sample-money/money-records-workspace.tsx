/*
 * Lets the office look through saved collections, driver cash and personal expenses, one group at
 * a time, and leads from a record to the screen that acts on it. The sample book passes two gates
 * before anything is drawn from it: the app must be in front, and no request may be retained. What
 * remains feeds either the list or, once a record is selected, its detail. The group, page and
 * selection live in the parent, so that gaining focus or returning to the app can reset them and
 * read the book again.
 */
import { useFocusEffect, useRouter } from "expo-router";
import { useCallback, useEffect, useMemo, useState, useSyncExternalStore } from "react";
import type { MoneyBook } from "../../money-book/book/money-book";
import { pageCount, pageOf } from "../../money-book/views/posted-rows";
import { appEvents } from "../../platform/app-events";
import { AlertText } from "../../ui/frames/alert-text";
import { DetailScreen } from "../../ui/frames/detail-screen";
import { LiveText } from "../../ui/frames/live-text";
import { LocalNotice } from "../../ui/frames/local-notice";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { useScrollToTop } from "../../ui/frames/scrolling-page";
import { Heading, Words } from "../../ui/frames/words";
import { FormCard } from "../../ui/kit/form-card";
import { pendingCostPath } from "../../ui/record-links";
import { localMoneySource } from "../../workspaces/sample-money/local-money-source";
import { MoneySourceCard } from "../money/money-source-card";
import { OriginalWorkspace } from "../sample-workspace/original-workspace";
import { TurnedPage } from "../sample-workspace/pages";
import { useSampleBook, workedOut } from "../sample-workspace/use-sample-book";
import { moneyViewNames, moneyViews, type MoneyView } from "./money-views";

/**
 * Serves as the snapshot for rendering and is also called directly in handlers, where it tells the
 * state at that moment and not the one last drawn.
 */
const isInFront = () => appEvents.state() === "foreground";

/** The records of what drivers collected, hold and are owed. Each leads to the screen on which it is acted on. */
export function MoneyRecordsWorkspace() {
  const router = useRouter();
  const { controller, phase, message, book, retained } = useSampleBook();
  const isShown = useSyncExternalStore(appEvents.onStateChange, isInFront);
  const [view, setView] = useState<MoneyView>("collection");
  const [page, setPage] = useState(0);
  const [selectedId, select] = useState<string | null>(null);

  // Drops the selection and the page before reading, since either may no longer fit the new book;
  // the chosen group stays. In the background nothing is read, and the listener below reads once
  // the app returns.
  const readAnew = useCallback(() => {
    select(null);
    setPage(0);
    if (isInFront()) void controller.read();
  }, [controller]);
  // Runs on each gain of focus, so a record acted on elsewhere is up to date on return. The inner
  // useCallback is needed: a new function on every render would run the effect, and with it the
  // read, again and again. Losing focus clears the selection.
  useFocusEffect(
    useCallback(() => {
      readAnew();
      return () => select(null);
    }, [readAnew]),
  );
  useEffect(
    () =>
      appEvents.onStateChange((state) => {
        // Cleared on leaving as well as on returning, so the detail that was open doesn't
        // reappear. The page is left as it was.
        select(null);
        if (state === "foreground") void controller.read();
      }),
    [controller],
  );

  // From here on each value narrows the one before. In the background shownBook is null, and so
  // are the other two; with a retained request original is set and freeBook is null, which hides
  // both list and detail.
  const shownBook = isShown ? book : null;
  const original = shownBook && retained;
  const freeBook = original ? null : shownBook;
  // Works out a detail just when there is a free book and a selected record. The group is part of
  // the lookup, because the id is looked up within that view.
  const { figures: detail, failed } = useMemo(
    () => workedOut(() => freeBook && selectedId !== null && localMoneySource(freeBook, view, selectedId)),
    [freeBook, view, selectedId],
  );

  /** Checks again when pressed: since the button was drawn, the app may have been left, or another request retained. */
  function open(sourceId: string) {
    // The snapshot is taken from the controller and not from this render, whose book may be older
    // than the press.
    if (!isInFront() || controller.getSnapshot().data?.pending) return;
    router.push({ pathname: moneyViews[view].path, params: { sourceId } });
  }
  function openOriginal() {
    // Without a retained request, or when its kind has no path, home is empty and the press does
    // nothing. No sourceId is passed along, unlike when a record is opened.
    const home = original && pendingCostPath(original.command.kind);
    if (isInFront() && home) router.push(home);
  }
  return (
    <DetailScreen
      title="Current money records"
      subtitle="Inspect saved collections, cash and personal expenses"
    >
      <LocalNotice title="Local office sample">
        Saved synthetic records on this phone. Office role is simulated; no server connection or real
        financial posting.
      </LocalNotice>
      <LiveText>{isShown ? message : "Records hidden while the app is in the background."}</LiveText>
      <ReceiptAction quiet disabled={phase === "loading" || !isShown} onPress={readAnew}>
        Refresh money records
      </ReceiptAction>
      {original && (
        <FormCard title="Original request needs recovery">
          <OriginalWorkspace
            retained={original}
            told="Resolve the retained request in its original workspace. Records are hidden and nothing was resent."
          />
          <ReceiptAction primary onPress={openOriginal}>
            Open original request workspace
          </ReceiptAction>
        </FormCard>
      )}
      {freeBook && selectedId === null && (
        <RecordList book={freeBook} {...{ view, setView, page, setPage, select }} />
      )}
      {freeBook && selectedId !== null && (
        <ReceiptAction quiet onPress={() => select(null)}>
          Back to money record list
        </ReceiptAction>
      )}
      <AlertText>{failed ? UNAVAILABLE : ""}</AlertText>
      {detail && (
        <>
          <MoneySourceCard detail={detail} />
          <ReceiptAction primary opens onPress={() => open(detail.source.id)}>
            {moneyViews[view].action}
          </ReceiptAction>
        </>
      )}
    </DetailScreen>
  );
}

/**
 * Shared by the list and the detail. It can stand below the components because they read it when
 * they render, after the module has loaded.
 */
const UNAVAILABLE = "This source is unavailable. Refresh money records before continuing.";

/**
 * The page counts from 0, and it is the page asked for, which may lie beyond the end of the
 * current list.
 */
interface RecordListProps {
  book: MoneyBook;
  view: MoneyView;
  setView(view: MoneyView): void;
  page: number;
  setPage(page: number): void;
  select(recordId: string): void;
}

function RecordList({ book, view, setView, page: asked, setPage, select }: RecordListProps) {
  const scrollToTop = useScrollToTop();
  // A refusal by the book is turned into failed. The records then fall back to an empty list, and
  // the check on failed further down keeps that from being announced as an empty group.
  const { figures, failed } = useMemo(() => workedOut(() => moneyViews[view].recordsOf(book)), [book, view]);
  const records = figures ?? [];
  const pages = pageCount(records.length);
  // A shorter list may no longer have the page asked for. With asked at 2 and two pages left, the
  // last index is 1 and that page is drawn; the parent's state is not changed.
  const page = Math.min(asked, pages - 1);

  /** The record stands at the top, and the button that opens it can stand far below. */
  function open(recordId: string) {
    select(recordId);
    scrollToTop();
  }
  // The page belongs to the group just left, so the next group starts at its first page.
  function turnToView(next: MoneyView) {
    setView(next);
    setPage(0);
  }
  return (
    <>
      {moneyViewNames.map((each) => (
        <ReceiptAction
          key={each}
          selected={each === view}
          disabled={each === view}
          onPress={() => turnToView(each)}
        >
          {moneyViews[each].label}
        </ReceiptAction>
      ))}
      <Heading>{`${moneyViews[view].label} · ${records.length}`}</Heading>
      <AlertText>{failed ? UNAVAILABLE : ""}</AlertText>
      {!failed && records.length === 0 && <Words>No saved records in this group.</Words>}
      <TurnedPage {...{ page, pages, setPage }} words={PAGES} hidesOnlyPage>
        {pageOf(records, page).map(({ id, label }) => (
          <ReceiptAction key={id} opens onPress={() => open(id)}>
            {label}
          </ReceiptAction>
        ))}
      </TurnedPage>
    </>
  );
}

const PAGES = { page: "Page", previous: "Previous money records", next: "Next money records" };

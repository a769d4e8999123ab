import { useRef, useState, type ReactElement, type ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { pageCount, pageOf } from "../../money-book/views/posted-rows";
import { LiveText } from "../../ui/frames/live-text";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { pageStyles, useScrollTo } from "../../ui/frames/scrolling-page";

export interface PageWords {
  /** The word before the page's number. */
  page: string;
  previous: string;
  next: string;
}

export interface PagedListProps<Row> {
  /** In the order of the book: the newest are shown first. */
  rows: readonly Row[];
  words: PageWords;
  /** Shows the rows in the order in which they are given. */
  keepsOrder?: boolean;
  /** How many rows a page holds, where it isn't as many as on a statement. */
  pageRows?: number;
  /** Shows no buttons while one page holds all. */
  hidesOnlyPage?: boolean;
  /** One row. It needs a key. */
  children(row: Row): ReactElement;
}

/** A list that grows for months, in pages that the user turns. Put it directly into the column of its screen. */
export function PagedList<Row>(props: PagedListProps<Row>) {
  const { rows, keepsOrder = false, pageRows, children, ...turning } = props;
  const [held, setPage] = useState(0);
  const pages = pageCount(rows.length, pageRows);
  const page = Math.min(held, pages - 1);
  const inOrder = [...rows];
  if (!keepsOrder) inOrder.reverse();
  return (
    <TurnedPage {...turning} {...{ page, pages, setPage }}>
      {pageOf(inOrder, page, pageRows).map(children)}
    </TurnedPage>
  );
}

export interface TurnedPageProps extends Omit<PageTurnerProps, "turnTo"> {
  setPage(page: number): void;
  hidesOnlyPage?: boolean;
  /** What the page holds. */
  children: ReactNode;
}

/** One page of a list, and the buttons that turn it. Put it directly into the column of its screen. */
export function TurnedPage(props: TurnedPageProps) {
  const { page, pages, setPage, words, hidesOnlyPage = false, children } = props;
  const scrollTo = useScrollTo();
  const top = useRef(0);

  /** The buttons stand below the page, so the next one is scrolled to its beginning. */
  function turnTo(next: number) {
    setPage(next);
    scrollTo(top.current);
  }
  return (
    <View onLayout={({ nativeEvent }) => (top.current = nativeEvent.layout.y)} style={styles.list}>
      {children}
      {!(hidesOnlyPage && pages === 1) && <PageTurner {...{ page, pages, turnTo, words }} />}
    </View>
  );
}

export interface PageTurnerProps {
  /** The number of the page, from 0. */
  page: number;
  pages: number;
  turnTo(page: number): void;
  words: PageWords;
}

export function PageTurner({ page, pages, turnTo, words }: PageTurnerProps) {
  return (
    <>
      <LiveText>{`${words.page} ${page + 1} of ${pages}`}</LiveText>
      <ReceiptAction quiet={page === 0} disabled={page === 0} onPress={() => turnTo(page - 1)}>
        {words.previous}
      </ReceiptAction>
      <ReceiptAction quiet={page + 1 >= pages} disabled={page + 1 >= pages} onPress={() => turnTo(page + 1)}>
        {words.next}
      </ReceiptAction>
    </>
  );
}

const styles = StyleSheet.create({ list: { gap: pageStyles.column.gap } });

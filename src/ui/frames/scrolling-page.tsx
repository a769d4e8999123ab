import { createContext, use, useCallback, useMemo, useRef, type ReactElement, type ReactNode } from "react";
import {
  FlatList,
  ScrollView,
  StyleSheet,
  View,
  type LayoutChangeEvent,
  type Text,
  type ViewStyle,
} from "react-native";
import { useScheme } from "../theme/scheme";
import { HeldPresses } from "./held-presses";
import { officeColors } from "./office-styles";

export interface ScrollingPageProps {
  /** The space around the content. */
  padding: ViewStyle;
  /** Stays below the content and does not scroll with it. */
  footer?: ReactNode;
  children: ReactNode;
  /**
   * A list below the children that can grow for months. Only the rows near the screen are drawn: they
   * need keys, and hold no state of their own.
   */
  rows?: readonly ReactElement[] | undefined;
  /**
   * What the screen is at, such as whether it asks for a confirmation. After a new step the buttons take no press for a
   * moment.
   */
  step?: unknown;
}

/** The whole screen in the background colour, its content in one column that stays readable on a tablet. */
export function ScrollingPage({ padding, footer, children, rows, step }: ScrollingPageProps) {
  useScheme();
  const page = useRef<ScrollView>(null);
  const list = useRef<FlatList>(null);
  const column = useRef<View>(null);
  const scrolling = useMemo(() => {
    const scrollTo = (y: number) => {
      // Phones would slide there by default, browsers jump.
      page.current?.scrollTo({ y, animated: false });
      list.current?.scrollToOffset({ offset: y, animated: false });
    };
    const reveal = (text: Text) => {
      if (column.current) text.measureLayout(column.current, (_left, top) => scrollTo(top));
    };
    return { scrollTo, reveal };
  }, []);
  const props = {
    style: pageStyles.page,
    contentContainerStyle: padding,
    // A button pressed while the keyboard is open acts at once, not at the second press.
    keyboardShouldPersistTaps: "handled",
  } as const;
  const content = (
    <Scrolling value={scrolling}>
      <View ref={column} style={pageStyles.column}>
        {children}
      </View>
    </Scrolling>
  );
  return (
    <HeldPresses step={step}>
      <View style={[pageStyles.page, { backgroundColor: officeColors.background }]}>
        {rows ? (
          <FlatList
            ref={list}
            {...props}
            ListHeaderComponent={content}
            data={rows}
            keyExtractor={({ key }) => String(key)}
            // Draws two screens of rows above and below the visible one. By default it is ten, and presses would wait
            // for all of them.
            windowSize={5}
            renderItem={({ item }) => <View style={[pageStyles.column, styles.row]}>{item}</View>}
          />
        ) : (
          <ScrollView ref={page} {...props}>
            {content}
          </ScrollView>
        )}
        {footer}
      </View>
    </HeldPresses>
  );
}

/** For a screen whose buttons may stand far below the line that answers them. */
export function useScrollToTop(): () => void {
  const scrollTo = useScrollTo();
  return useCallback(() => scrollTo(0), [scrollTo]);
}

/** Scrolls to a place in the page's column, as `onLayout` tells it: for something that has appeared out of sight. */
export const useScrollTo = () => use(Scrolling).scrollTo;

/** Scrolls to a text, however deep in the page it stands. */
export const useReveal = () => use(Scrolling).reveal;

/** Returns an `onLayout` that scrolls to its component once, when that appears. */
export function useIntoView(isWanted = true) {
  const scrollTo = useScrollTo();
  const wasFound = useRef(false);
  return ({ nativeEvent: { layout } }: LayoutChangeEvent) => {
    if (!wasFound.current && isWanted) scrollTo(layout.y);
    wasFound.current = true;
  };
}

const Scrolling = createContext({ scrollTo: (_y: number) => {}, reveal: (_text: Text) => {} });

export const pageStyles = StyleSheet.create({
  page: { flex: 1 },
  column: { width: "100%", maxWidth: 680, alignSelf: "center", gap: 16 },
});

const styles = StyleSheet.create({ row: { marginTop: pageStyles.column.gap } });

import {
  createContext,
  use,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  type ReactElement,
  type ReactNode,
  type RefObject,
} from "react";
import {
  FlatList,
  ScrollView,
  StyleSheet,
  View,
  type LayoutChangeEvent,
  type NativeScrollEvent,
  type NativeSyntheticEvent,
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
  /** How far the page is scrolled, and how far it has done so by itself: they differ once the user has scrolled. */
  const scrolled = useRef({ now: 0, own: 0, height: 0 });
  const kept = useRef<RefObject<View | null>>(null);
  const scrolling = useMemo(() => {
    const scrollTo = (y: number) => {
      // Phones would slide there by default, browsers jump.
      page.current?.scrollTo({ y, animated: false });
      list.current?.scrollToOffset({ offset: y, animated: false });
    };
    const reveal = (text: Text) => {
      if (column.current) text.measureLayout(column.current, (_left, top) => scrollTo(top));
    };
    function follow() {
      const { own } = scrolled.current;
      column.current?.measureInWindow((_columnLeft, start) =>
        kept.current?.current?.measureInWindow((_left, partTop, _width, partHeight) => {
          const { now, height } = scrolled.current;
          // The user has scrolled, or the page has done so itself between the two measurements.
          if (Math.abs(now - own) > 1 || height === 0) return;
          const top = partTop - start;
          const wanted = Math.max(0, Math.min(top, top + partHeight + pageStyles.column.gap - height));
          if (Math.abs(wanted - own) <= 1) return;
          Object.assign(scrolled.current, { now: wanted, own: wanted });
          scrollTo(wanted);
        }),
      );
    }
    const keepInView = (part: RefObject<View | null>) => {
      kept.current = part;
      follow();
      return () => {
        kept.current = null;
        const { now, own } = scrolled.current;
        if (own === 0 || Math.abs(now - own) > 1) return;
        Object.assign(scrolled.current, { now: 0, own: 0 });
        scrollTo(0);
      };
    };
    return { scrollTo, reveal, keepInView, follow };
  }, []);
  const props = {
    style: pageStyles.page,
    contentContainerStyle: padding,
    // A button pressed while the keyboard is open acts at once, not at the second press.
    keyboardShouldPersistTaps: "handled",
    scrollEventThrottle: 100,
    onScroll: ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
      scrolled.current.now = nativeEvent.contentOffset.y;
    },
    onLayout: ({ nativeEvent }: LayoutChangeEvent) => {
      scrolled.current.height = nativeEvent.layout.height;
      scrolling.follow();
    },
  } as const;
  const content = (
    <Scrolling value={scrolling}>
      <View ref={column} style={pageStyles.column} onLayout={scrolling.follow}>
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

/**
 * Scrolls a page as little as shows the part whole, from when it opens until the user scrolls. The part may stand
 * anywhere on the page, also in one of its rows. This component stands among the page's children. When it is taken
 * away, the page returns to its top, unless the user has scrolled.
 */
export function KeptInView({ part }: { part: RefObject<View | null> }) {
  const { keepInView } = use(Scrolling);
  useEffect(() => keepInView(part), [keepInView, part]);
  return null;
}

const Scrolling = createContext({
  scrollTo: (_y: number) => {},
  reveal: (_text: Text) => {},
  keepInView: (_part: RefObject<View | null>) => () => {},
});

export const pageStyles = StyleSheet.create({
  page: { flex: 1 },
  column: { width: "100%", maxWidth: 680, alignSelf: "center", gap: 16 },
});

const styles = StyleSheet.create({ row: { marginTop: pageStyles.column.gap } });

/*
 * Shows a list of pages in a sheet that slides up while the backdrop behind it fades in. The only
 * state is the place in the list: Next and Back move it by one, and the heading, rows, counter and
 * buttons all follow from it. The sheet never hides itself. It calls `onClose`, and the caller has
 * to stop rendering it.
 */
import { useEffect, useState } from "react";
import { Animated, Modal, ScrollView, StyleSheet, Text, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { officeColors } from "../frames/office-styles";
import { ReceiptAction } from "../frames/receipt-action";
import { Heading, Line, Note, Words } from "../frames/words";
import { useLessMotion } from "../less-motion";
import { useScheme } from "../theme/scheme";
import { brand, space, type } from "../theme/tokens";

export interface GuidePage {
  title: string;
  text?: string;
  /**
   * The label is also the key of its row, so no two rows of a page may share one.
   */
  rows?: readonly { label: string; text: string }[];
}

export interface GuideSheetProps {
  pages: readonly GuidePage[];
  /** What the button of the last page says. */
  lastLabel: string;
  /** Called at the last page, by Skip and by the phone's back button. */
  onClose(): void;
}

/** A sheet from the bottom of the screen that is read page by page. */
export function GuideSheet({ pages, lastLabel, onClose }: GuideSheetProps) {
  useScheme();
  const [place, setPlace] = useState(0);
  const rise = useRise();
  const { bottom } = useSafeAreaInsets();
  const page = pages[place];
  const isLast = place === pages.length - 1;
  // An empty list shows nothing. The check stands below the hooks, which must run in the same
  // order at every render.
  if (!page) return null;

  // Backdrop and sheet are siblings, so that one can fade while the other slides. The two sides of
  // the bottom row take equal widths even when empty, which keeps "2 of 7" in the middle whether
  // or not Back and Skip are there. A single page needs no such row: its main button already
  // closes.
  return (
    <Modal
      transparent
      statusBarTranslucent
      navigationBarTranslucent
      aria-label={page.title}
      onRequestClose={onClose}
    >
      <Animated.View style={[StyleSheet.absoluteFill, styles.backdrop, { opacity: rise }]} />
      <Animated.View
        style={[
          styles.sheet,
          { backgroundColor: officeColors.surface, borderColor: officeColors.line },
          { paddingBottom: bottom + space.lg, transform: [{ translateY: belowTheScreen(rise) }] },
        ]}
      >
        <View aria-hidden style={[styles.handle, { backgroundColor: officeColors.line }]} />
        {/* The key lets each page begin at its top, however far the last one was scrolled. */}
        <ScrollView key={place} style={styles.scroll} contentContainerStyle={styles.page}>
          <Heading announced>{page.title}</Heading>
          {page.text !== undefined && <Words>{page.text}</Words>}
          {page.rows?.map((row) => (
            <Row key={row.label} {...row} />
          ))}
        </ScrollView>
        <ReceiptAction primary onPress={isLast ? onClose : () => setPlace(place + 1)}>
          {isLast ? lastLabel : "Next"}
        </ReceiptAction>
        {pages.length > 1 && (
          <View style={styles.steps}>
            <View style={styles.side}>
              {place > 0 && (
                <ReceiptAction quiet onPress={() => setPlace(place - 1)}>
                  Back
                </ReceiptAction>
              )}
            </View>
            <Text style={[type.small, { color: officeColors.muted }]}>
              {place + 1} of {pages.length}
            </Text>
            <View style={[styles.side, styles.right]}>
              {!isLast && (
                <ReceiptAction quiet onPress={onClose}>
                  Skip
                </ReceiptAction>
              )}
            </View>
          </View>
        )}
      </Animated.View>
    </Modal>
  );
}

/**
 * A screen reader takes the row as one element and says "Photos: Two of every delivery" instead of
 * stopping at each text.
 */
function Row({ label, text }: { label: string; text: string }) {
  return (
    <View accessible role="group" accessibilityLabel={`${label}: ${text}`}>
      <Line strong>{label}</Line>
      <Note>{text}</Note>
    </View>
  );
}

/** From 0 to 1 once the sheet is there: the kit's own slide would take the dimmed backdrop along. */
function useRise() {
  // With less motion the duration is 0, so the sheet is in place at once, by the same path.
  const duration = useLessMotion() ? 0 : 250;
  // Kept in state so that every render gets the same value: a new one would begin at 0 and hide
  // the sheet again.
  const [rise] = useState(() => new Animated.Value(0));
  useEffect(() => {
    // The native driver can move opacity and transforms but no layout, so `rise` must not drive a
    // height or a margin.
    Animated.timing(rise, { toValue: 1, duration, useNativeDriver: true }).start();
  }, [rise, duration]);
  return rise;
}

/**
 * The percentage is of the sheet's own height, so the slide fits a page of any length: at 0 the
 * sheet lies wholly below its place, at 0.5 half of it, at 1 nothing.
 */
const belowTheScreen = (rise: Animated.Value) =>
  rise.interpolate({ inputRange: [0, 1], outputRange: ["100%", "0%"] });

/**
 * The automatic top margin pushes the sheet to the bottom. `flexGrow: 0` stops the scroll view
 * from filling the space, so a short page makes a low sheet, and a long one scrolls once the sheet
 * reaches 92% of the height. The backdrop's colour gets its alpha as two more hex digits: 99 is
 * 153 of 255, or 60%.
 */
const styles = StyleSheet.create({
  backdrop: { backgroundColor: `${brand.ground}99` },
  sheet: {
    marginTop: "auto",
    alignSelf: "center",
    width: "100%",
    maxWidth: 680,
    maxHeight: "92%",
    borderWidth: 1,
    borderBottomWidth: 0,
    borderTopLeftRadius: 28,
    borderTopRightRadius: 28,
    paddingHorizontal: space.xl,
    paddingTop: space.md,
    gap: space.md,
  },
  handle: { alignSelf: "center", width: 36, height: 4, borderRadius: 2 },
  scroll: { flexGrow: 0 },
  page: { gap: space.md, paddingVertical: space.sm },
  steps: { flexDirection: "row", alignItems: "center" },
  side: { flex: 1, alignItems: "flex-start" },
  right: { alignItems: "flex-end" },
});

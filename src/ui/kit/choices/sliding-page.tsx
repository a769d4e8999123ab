import { useCallback, useEffect, useEffectEvent, useRef, type ReactNode } from "react";
import { Modal, ScrollView, StyleSheet, View, type Text } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { holdBrowserBack } from "../../../platform/browser-back";
import { useHeldAround } from "../../frames/held-presses";
import { pageStyles } from "../../frames/scrolling-page";
import { Lead, takeFocus } from "../../frames/taking-focus";
import { useKeyboardHeight } from "../../frames/use-keyboard-height";
import { useLessMotion } from "../../less-motion";
import { useRoles } from "../../theme/scheme";

export interface SlidingPageProps {
  /** What a screen reader calls the page. */
  title: string;
  /** Called by the phone's back button, and the browser's. */
  onClose(): void;
  children: ReactNode;
}

export const PAGE_PADDING = 20;

/** A page that slides in over the whole screen, for one short task. */
export function SlidingPage({ title, onClose, children }: SlidingPageProps) {
  const { background } = useRoles();
  const { top, bottom } = useSafeAreaInsets();
  const paddingBottom = bottom + useKeyboardHeight();
  const pressBack = useEffectEvent(onClose);
  useEffect(() => holdBrowserBack(() => pressBack()), []);
  useHeldAround();

  const heading = useRef<Text>(null);
  const lead = useCallback((next: Text | null) => void (heading.current ??= next), []);
  // In an effect, as the `Modal` has to remember first which button had the focus: it gives it back at the end.
  useEffect(() => takeFocus(heading.current), []);
  return (
    <Modal
      animationType={useLessMotion() ? "none" : "slide"}
      statusBarTranslucent
      navigationBarTranslucent
      aria-label={title}
      onRequestClose={onClose}
    >
      <View style={[pageStyles.page, { backgroundColor: background, paddingTop: top, paddingBottom }]}>
        {/* What was searched for is chosen at the first press, with the keyboard still open. */}
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.content}>
          <Lead value={lead}>{children}</Lead>
        </ScrollView>
      </View>
    </Modal>
  );
}

const styles = StyleSheet.create({ content: { padding: PAGE_PADDING } });

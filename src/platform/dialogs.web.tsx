import { useId, useSyncExternalStore, type CSSProperties, type KeyboardEvent } from "react";
import { Button, Text, useTheme } from "react-native-paper";
import { createObservable } from "../basics/observable";
import type { DialogButton, Dialogs } from "./ports";

interface ShownDialog {
  title: string;
  text: string;
  buttons: readonly DialogButton[];
  /** Called without a button when the browser closed the dialog. */
  onClosed(pressed?: DialogButton): void;
}

const shown = createObservable<readonly ShownDialog[]>([]);

export const dialogs: Dialogs = {
  show(title, text, buttons = []) {
    open({
      title,
      text,
      buttons: buttons.length > 0 ? buttons : [{ label: "OK" }],
      onClosed: (pressed) => pressed?.onPress?.(),
    });
  },
};

/** True when the user pressed the second button; false for the first, and however else the dialog closed. */
export function askInDialog(title: string, text: string, no: string, yes: string): Promise<boolean> {
  const buttons = [{ label: no }, { label: yes }];
  return new Promise((resolve) =>
    open({ title, text, buttons, onClosed: (pressed) => resolve(pressed === buttons[1]) }),
  );
}

function open(dialog: ShownDialog) {
  shown.set([...shown.get(), dialog]);
}

/** Draws the dialogs of this module, the newest on top. The root layout mounts one. */
export function DialogHost() {
  const all = useSyncExternalStore(shown.subscribe, shown.get, shown.get);
  return all.map((dialog, place) => <OpenDialog key={place} dialog={dialog} />);
}

function OpenDialog({ dialog }: { dialog: ShownDialog }) {
  const { colors } = useTheme();
  const id = useId();
  const { title, text, buttons } = dialog;

  function close(pressed?: DialogButton) {
    shown.set(shown.get().filter((other) => other !== dialog));
    dialog.onClosed(pressed);
  }
  /** Escape takes the button that changes nothing, if there is one, and goes no further. */
  function pressEscape(event: KeyboardEvent) {
    if (event.key !== "Escape") return;
    event.stopPropagation();
    const harmless = buttons.find((button) => !button.onPress);
    if (harmless) close(harmless);
  }

  return (
    <dialog
      ref={showAsModal}
      role="alertdialog"
      aria-labelledby={`${id}-title`}
      aria-describedby={`${id}-text`}
      // Otherwise some browsers close the dialog on a second Escape, without an answer.
      closedby="none"
      // A press beside the buttons must not give the keyboard back to the page below.
      tabIndex={-1}
      onClose={() => close()}
      onKeyUp={pressEscape}
      style={{ ...styles.screen, background: colors.backdrop }}
    >
      <div style={{ ...styles.box, background: colors.elevation.level3 }}>
        <Text variant="headlineSmall" id={`${id}-title`}>
          {title}
        </Text>
        <Text variant="bodyMedium" id={`${id}-text`}>
          {text}
        </Text>
        <div style={styles.buttons}>
          {buttons.map((button) => (
            <Button
              key={button.label}
              onPress={() => close(button)}
              contentStyle={styles.button}
              {...(button.destructive && { textColor: colors.error })}
            >
              {button.label}
            </Button>
          ))}
        </div>
      </div>
      <div ref={coverAtFirst} style={styles.cover} />
    </dialog>
  );
}

/**
 * Shows the dialog above the page, which can't be used meanwhile. On closing, the browser gives the focus
 * back to the button that opened it.
 */
function showAsModal(element: HTMLDialogElement) {
  element.showModal();
  return () => element.close();
}

/** Longer than between the two taps of a double tap. */
const COVERED_MS = 500;

/** Catches the second tap of a double tap: it would press a button of a question that nobody has read yet. */
function coverAtFirst(cover: HTMLDivElement) {
  const timer = setTimeout(() => (cover.hidden = true), COVERED_MS);
  return () => clearTimeout(timer);
}

const styles = {
  cover: { position: "fixed", inset: 0 },
  screen: {
    display: "flex",
    alignItems: "center",
    justifyContent: "center",
    boxSizing: "border-box",
    width: "100%",
    height: "100%",
    maxWidth: "none",
    maxHeight: "none",
    padding: 24,
    border: 0,
  },
  box: { display: "flex", flexDirection: "column", gap: 16, maxWidth: 400, padding: 24, borderRadius: 28 },
  button: { minHeight: 48 },
  buttons: { display: "flex", flexWrap: "wrap", justifyContent: "flex-end", gap: 8 },
} satisfies Record<string, CSSProperties>;

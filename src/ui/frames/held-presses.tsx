import {
  createContext,
  use,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type ReactNode,
} from "react";
import { systemTimers, type TimerPorts } from "../../basics/expiry-timer";
import { onTab } from "../../platform/screen-reader";

/** Longer than between the two taps of a double tap, and too short to be waited for. */
const HOLD_MS = 500;

export interface HeldPressesProps {
  /** What the screen is at, such as whether it asks for a confirmation. */
  step: unknown;
  children: ReactNode;
}

/**
 * After each new step the buttons within take no press for a moment: the second tap of a double tap was
 * meant for what stood there before, and must confirm or clear nothing unread.
 */
export function HeldPresses({ step, children }: HeldPressesProps) {
  const { setTimer, clearTimer } = use(PressTimers);
  const around = useNewestStep();
  const [held, setHeld] = useState<object>();
  const hold = useCallback(() => setHeld({}), []);
  useChange(step, hold);
  useEffect(() => {
    if (!held) return undefined;
    const release = () => setHeld(undefined);
    const timer = setTimer(release, HOLD_MS);
    // Whoever goes on with the keyboard taps nothing, and would pass the buttons by.
    const stopListening = onTab(release);
    return () => {
      clearTimer(timer);
      stopListening();
    };
  }, [held, setTimer, clearTimer]);
  return (
    <Hold value={hold}>
      <Held value={held ?? around}>{children}</Held>
    </Hold>
  );
}

/** For a part of a screen that has steps of its own: each new one holds the buttons of the whole screen. */
export const useNewStep = (step: unknown) => useChange(step, use(Hold));

function useChange(value: unknown, onChange: () => void) {
  const last = useRef(value);
  // Before the new step is painted, and can be pressed.
  useLayoutEffect(() => {
    if (last.current === value) return;
    last.current = value;
    onChange();
  }, [value, onChange]);
}

export const useHeldPresses = () => useNewestStep() !== undefined;

/** An object of its own for each new step, until its buttons take presses. */
export const useNewestStep = () => use(Held);

const Held = createContext<object | undefined>(undefined);
const Hold = createContext(() => {});

/** Tests hand in timers of their own. */
export const PressTimers = createContext<Pick<TimerPorts, "setTimer" | "clearTimer">>(systemTimers);

import { NavigationContext } from "expo-router/react-navigation";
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
 * After each new step the buttons within take no press for a moment. The second tap of a double tap was meant for the
 * step before, and must not confirm or delete what the user hasn't read.
 */
export function HeldPresses({ step, children }: HeldPressesProps) {
  const { setTimer, clearTimer } = use(PressTimers);
  const around = use(Held);
  const [held, setHeld] = useState<HeldSince>();
  const hold = useCallback(
    (isStep: boolean) => setHeld((last) => ({ isStep: isStep || last?.isStep === true })),
    [],
  );
  useChange(step, hold, true);
  useEffect(() => {
    if (!held) return undefined;
    const release = () => setHeld(undefined);
    const timer = setTimer(release, HOLD_MS);
    // A user of the Tab key doesn't double-tap, and would skip buttons that are still disabled.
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
export const useNewStep = (step: unknown) => useChange(step, use(Hold), true);

/**
 * For what moves buttons below the finger while the screen stays at its step, such as another row of a form.
 * They are held too, but the focus stays where it is.
 */
export const useMovedButtons = (arrangement: unknown) => useChange(arrangement, use(Hold), false);

/**
 * For a component that appears where other buttons were pressed, and uncovers others when it goes: the buttons are held
 * both times, and when the user comes back to the screen.
 */
export function useHeldAround() {
  const hold = use(Hold);
  const navigation = use(NavigationContext);
  useLayoutEffect(() => {
    const holdAround = () => hold(false);
    holdAround();
    const stopListening = navigation?.addListener("focus", holdAround);
    return () => {
      stopListening?.();
      holdAround();
    };
  }, [hold, navigation]);
}

function useChange(value: unknown, hold: (isStep: boolean) => void, isStep: boolean) {
  const last = useRef(value);
  // A layout effect, as it runs before the new step is painted and can be pressed.
  useLayoutEffect(() => {
    if (last.current === value) return;
    last.current = value;
    hold(isStep);
  }, [value, hold, isStep]);
}

export const useHeldPresses = () => use(Held) !== undefined;

/** A new object for each new step, and undefined once the buttons take presses again. */
export function useNewestStep() {
  const held = use(Held);
  return held?.isStep === true ? held : undefined;
}

interface HeldSince {
  /** True for a new step, false where buttons have only moved. */
  isStep: boolean;
}

const Held = createContext<HeldSince | undefined>(undefined);
const Hold = createContext((_isStep: boolean) => {});

/** Tests hand in timers of their own. */
export const PressTimers = createContext<Pick<TimerPorts, "setTimer" | "clearTimer">>(systemTimers);

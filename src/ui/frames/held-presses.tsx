import { createContext, use, useEffect, useState, type ReactNode } from "react";
import { systemTimers, type TimerPorts } from "../../basics/expiry-timer";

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
  const [readStep, setReadStep] = useState(() => step);
  useEffect(() => {
    const timer = setTimer(() => setReadStep(() => step), HOLD_MS);
    return () => clearTimer(timer);
  }, [step, setTimer, clearTimer]);
  return <Held value={readStep !== step}>{children}</Held>;
}

export const useHeldPresses = () => use(Held);

const Held = createContext(false);

/** Tests hand in timers of their own. */
export const PressTimers = createContext<Pick<TimerPorts, "setTimer" | "clearTimer">>(systemTimers);

/** A device's timers stand still while it sleeps: whoever wakes it should not wait for what ended meanwhile. */
const LONGEST_DELAY_MS = 2000;

export interface TimerPorts {
  now(): number;
  setTimer(callback: () => void, delayMs: number): unknown;
  clearTimer(timer: unknown): void;
}

export const systemTimers: TimerPorts = {
  now: () => Date.now(),
  setTimer: (callback, delayMs) => setTimeout(callback, delayMs),
  clearTimer: (timer) => clearTimeout(timer as ReturnType<typeof setTimeout>),
};

/** Calls `onExpiry` once at the given time, however far away it is. Returns what cancels it. */
export function startExpiryTimer(expiresAt: number, onExpiry: () => void, ports: TimerPorts = systemTimers) {
  let timer: unknown;

  function wait() {
    const delayMs = Math.max(1, Math.min(LONGEST_DELAY_MS, expiresAt - ports.now()));
    timer = ports.setTimer(() => {
      if (ports.now() < expiresAt) wait();
      else onExpiry();
    }, delayMs);
  }

  wait();
  return () => ports.clearTimer(timer);
}

/** Calls `work` again and again, after each such period. Returns what ends it. */
export function startInterval(work: () => void, periodMs: number, ports: TimerPorts = systemTimers) {
  let timer: unknown;

  function wait() {
    timer = ports.setTimer(() => {
      wait();
      work();
    }, periodMs);
  }

  wait();
  return () => ports.clearTimer(timer);
}

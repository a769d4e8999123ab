/**
 * A device's timers stand still while it sleeps. So the clock is looked at this often, and an expiry is
 * noticed soon after waking.
 */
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

/** Calls `onExpiry` once at the given time, however far away that is. Returns a function that cancels it. */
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

/** Calls `work` each time the period has passed. Returns a function that ends this. */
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

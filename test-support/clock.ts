import type { TimerPorts } from "../src/basics/expiry-timer";

export interface Clock extends TimerPorts {
  /** Moves the time on, and fires the timers that fall due, each at its own moment. */
  advance(ms: number): void;
}

interface Timer {
  dueAt: number;
  callback: () => void;
}

/** A clock that stands still until the test moves it. */
export function createClock(startsAt = Date.parse("2026-03-02T08:00:00+08:00")): Clock {
  let time = startsAt;
  const timers = new Set<Timer>();

  function nextDue(until: number): Timer | undefined {
    const due = Array.from(timers).filter((timer) => timer.dueAt <= until);
    return due.toSorted((a, b) => a.dueAt - b.dueAt)[0];
  }

  return {
    now: () => time,
    setTimer(callback, delayMs) {
      const timer = { dueAt: time + delayMs, callback };
      timers.add(timer);
      return timer;
    },
    clearTimer: (timer) => void timers.delete(timer as Timer),
    advance(ms) {
      const until = time + ms;
      for (let timer = nextDue(until); timer; timer = nextDue(until)) {
        timers.delete(timer);
        time = timer.dueAt;
        timer.callback();
      }
      time = until;
    },
  };
}

/** What `npm run bench` measures: one piece of work at several sizes, and how its time may grow. */
export interface Benchmark {
  work: string;
  mustHold: string;
  /** What the runs count themselves, and answer with. Without it, their time is measured. */
  unit?: string;
  /** By size, the smallest first. Each run is timed alone; what comes between two runs is not. */
  runs: Readonly<Record<string, () => Iterable<() => unknown> | AsyncIterable<() => unknown>>>;
}

/** The same work again and again, for as long as it is asked for. */
export function* again(work: () => unknown): Iterable<() => unknown> {
  for (;;) yield work;
}

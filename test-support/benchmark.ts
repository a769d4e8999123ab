/** What `npm run bench` measures: one piece of work at several sizes, and how its time may grow. */
export interface Benchmark {
  work: string;
  mustHold: string;
  /** What the answers of the runs are counted in, such as requests. Without it, their time is measured. */
  unit?: string;
  /**
   * The runs of each size, by the size's name, the smallest first. Each run is timed by itself, without what
   * happens between two.
   */
  runs: Readonly<Record<string, () => Iterable<() => unknown> | AsyncIterable<() => unknown>>>;
}

/** The same work again and again, for as long as it is asked for. */
export function* again(work: () => unknown): Iterable<() => unknown> {
  for (;;) yield work;
}

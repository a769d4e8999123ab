/** The same calls, with a moment before and after each: what happens there happens while somebody waits. */
export function withMoments<Calls extends object>(calls: Calls, moment: () => void): Calls {
  const watched = Object.entries(calls).map(([name, call]) => {
    if (typeof call !== "function") return [name, call];
    const watch = async (...values: unknown[]) => {
      moment();
      const result: unknown = await call(...values);
      moment();
      return result;
    };
    return [name, watch];
  });
  return Object.fromEntries(watched) as Calls;
}

const MOST_SHOWN = 10;

/** The end of a history that grows for months, newest first, and the line that says how much of it this is. */
export function latestOf<Row>(history: readonly Row[], ending: string): { latest: Row[]; shown: string } {
  const latest = history.slice(-MOST_SHOWN);
  latest.reverse();
  return { latest, shown: `Showing latest ${latest.length} of ${history.length} ${ending}` };
}

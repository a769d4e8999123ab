const MOST_SHOWN = 10;

/** The latest entries of a history that grows for months, newest first, and the line "Showing latest 10 of 42 …". */
export function latestOf<Row>(history: readonly Row[], ending: string): { latest: Row[]; shown: string } {
  const latest = history.slice(-MOST_SHOWN);
  latest.reverse();
  return { latest, shown: `Showing latest ${latest.length} of ${history.length} ${ending}` };
}

/** Records in the order of their names, to choose from. The company lists them by id, which tells nobody anything. */
export function byName<Row extends { readonly label: string }>(rows: readonly Row[]): readonly Row[] {
  // Truck 9 comes before Truck 10.
  const { compare } = new Intl.Collator("en", { numeric: true });
  return Array.from(rows).sort((a, b) => compare(a.label, b.label));
}

/** A list that grows for months begins with what is still to be done. Otherwise it keeps its order. */
export const openFirst = <Row>(rows: readonly Row[], isOpen: (row: Row) => boolean): readonly Row[] =>
  Array.from(rows).sort((a, b) => Number(isOpen(b)) - Number(isOpen(a)));

/** The rows with the latest on top. They are kept in the order in which they came. */
export function newestFirst<Row>(rows: readonly Row[]): readonly Row[] {
  const latest = Array.from(rows);
  latest.reverse();
  return latest;
}

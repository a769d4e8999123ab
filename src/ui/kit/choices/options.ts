export interface Option<Value extends string = string> {
  value: Value;
  label: string;
}

/** One option for each record, by its name. */
export const recordOptions = (
  records: readonly { readonly id: string; readonly label: string }[],
): Option[] => records.map(({ id, label }) => ({ value: id, label }));

/** One option for each entry of a table of words, in its order. */
export const optionsOf = <Value extends string>(labels: Readonly<Record<Value, string>>): Option<Value>[] =>
  (Object.keys(labels) as Value[]).map((value) => ({ value, label: labels[value] }));

/**
 * A message again and again, each time with one place in it that is wrong: half a number in place of a
 * value, nothing in place of a record, or a member too many. A parser must refuse them all.
 */
export function* broken(value: unknown): Iterable<unknown> {
  yield -0.5;
  if (typeof value !== "object" || value === null) return;
  yield null;
  const copyWith = (changes: object) =>
    Object.assign(Array.isArray(value) ? [...value] : { ...value }, changes);
  if (!Array.isArray(value)) yield copyWith({ extra: 1 });
  for (const [name, member] of Object.entries(value)) {
    for (const wrong of broken(member)) yield copyWith({ [name]: wrong });
  }
}

/** True for a text of so many characters at the most. An empty one is a text, too. */
export function isTextUpTo(value: unknown, longest: number): value is string {
  return typeof value === "string" && value.length <= longest;
}

/** Whether the search finds this text of a list's entry. */
export const isFound = (text: string, search: string): boolean =>
  text.toLocaleLowerCase().includes(search.trim().toLocaleLowerCase());

/** Equal for names that people take for the same, such as "Juan  Cruz" and "juan cruz". */
export const nameKey = (name: string): string => name.replace(/\s+/g, " ").trim().toLowerCase();

/** Such as "1 trip" and "3 trips". */
export const counted = (count: number, one: string, many = `${one}s`): string =>
  `${count} ${count === 1 ? one : many}`;

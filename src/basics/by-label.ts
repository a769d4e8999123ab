/** The items as people look for them: by name, and "Truck 2" before "Truck 10". */
export function byLabel<Item extends { readonly label: string }>(items: readonly Item[]): readonly Item[] {
  const { compare } = new Intl.Collator(undefined, { numeric: true });
  return Array.from(items).sort((a, b) => compare(a.label, b.label));
}

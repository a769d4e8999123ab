import { useSitemap } from "expo-router";

/** A screen that a menu leads to. */
export interface MenuItem {
  title: string;
  path: `/${string}`;
}

/** The rows of a menu whose screens are there: a row may stand in its table before its screen is built. */
export function useMenu<Item extends MenuItem>(items: readonly Item[]): readonly Item[] {
  const screens = useSitemap()?.children ?? [];
  return items.filter(({ path }) => screens.some(({ href }) => href === path));
}

import type { Context } from "hono";
import type { Page, PageQuery } from "../src/app-api/api-pages";
import { isRecord, type UnknownRecord } from "../src/basics/records";
import { byCodeUnits } from "../src/money-book/canonical-json";

/** The record that a request brings; an empty one when it brings none. */
export async function bodyOf(context: Context): Promise<UnknownRecord> {
  const body: unknown = await context.req.json().catch(() => null);
  return isRecord(body) ? body : {};
}

export function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}

export function tokenOf(context: Context): string {
  return context.req.header("authorization")?.replace(/^Bearer /, "") ?? "";
}

export function parametersOf(context: Context): URLSearchParams {
  return new URL(context.req.url).searchParams;
}

/** The page that was asked for, of records in the order of their ids. */
export function pageOf<Entry extends { readonly id: string }>(
  entries: readonly Entry[],
  { afterId, pageSize }: PageQuery,
): Page<Entry> {
  const records = entries
    .filter(({ id }) => id > (afterId ?? ""))
    .toSorted((a, b) => byCodeUnits(a.id, b.id))
    .slice(0, pageSize);
  const last = records.at(-1);
  return { records, nextAfterId: last && records.length === pageSize ? last.id : null };
}

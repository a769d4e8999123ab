import type { Context } from "hono";
import { isRecord, type UnknownRecord } from "../src/money-book/records";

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

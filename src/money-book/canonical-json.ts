import { requireFinancial } from "./financial-error";

/** A record or list whose members are being written. Lists have no names. */
interface Open {
  source: Record<string, unknown> | readonly unknown[];
  names: readonly string[] | null;
  next: number;
}

const LONE_SURROGATE = /[\uD800-\uDBFF](?![\uDC00-\uDFFF])|(?<![\uD800-\uDBFF])[\uDC00-\uDFFF]/g;

/** Records that are nested deeper are written by our own writer, which doesn't recurse. There are few. */
const MOST_DEPTH = 50;

/** Some engines write half of a surrogate pair as it is. The canonical text has its code (`\ud800`). */
const engineWritesHalves = JSON.stringify("\ud800") === String.raw`"\ud800"`;

/**
 * The canonical text of a value: names sorted by code units at every depth, no spaces. Two requests are the
 * same exactly when these texts are equal, so phone and server must agree on every character. The engine's
 * own writer is many times faster, and is used for every value that it writes in the same way.
 */
export function financialJson(value: unknown): string {
  const ordered = engineWritesHalves ? inOrder(value, MOST_DEPTH) : undefined;
  return ordered === undefined ? writtenOut(value) : JSON.stringify(ordered);
}

/**
 * The value with its names sorted, or the same object where they were already. Undefined when the engine
 * would write it in another way.
 */
function inOrder(value: unknown, depth: number): unknown {
  if (typeof value !== "object" || value === null) return isScalar(value) ? value : undefined;
  // Ends also for a value that contains itself.
  if (depth === 0) return undefined;
  const kind: unknown = Object.getPrototypeOf(value);
  if (kind === Array.prototype) return listInOrder(value as unknown[], depth);
  return kind === Object.prototype ? recordInOrder(value as Record<string, unknown>, depth) : undefined;
}

function listInOrder(list: readonly unknown[], depth: number): readonly unknown[] | undefined {
  let copy: unknown[] | undefined;
  for (let place = 0; place < list.length; place += 1) {
    const item = inOrder(list[place], depth - 1);
    if (item === undefined) return undefined;
    if (item !== list[place]) (copy ??= [...list])[place] = item;
  }
  return copy ?? list;
}

function recordInOrder(record: Record<string, unknown>, depth: number): Record<string, unknown> | undefined {
  const names = Object.keys(record);
  let isSorted = true;
  let copy: Record<string, unknown> | undefined;
  for (let place = 0; place < names.length; place += 1) {
    const name = names[place]!;
    if (place > 0 && names[place - 1]! > name) isSorted = false;
    const member = inOrder(record[name], depth - 1);
    if (member === undefined) return undefined;
    if (member !== record[name]) (copy ??= { ...record })[name] = member;
  }
  const ordered = copy ?? record;
  return isSorted ? ordered : sorted(ordered, names.sort(byCodeUnits));
}

/** Undefined when the engine would order these names in another way: in any record, whole numbers come first. */
function sorted(
  record: Record<string, unknown>,
  names: readonly string[],
): Record<string, unknown> | undefined {
  const copy: Record<string, unknown> = {};
  for (const name of names) copy[name] = record[name];
  const own = Object.keys(copy);
  return names.every((name, place) => name === own[place]) ? copy : undefined;
}

/** Works without recursion, so that depth is no limit. */
function writtenOut(value: unknown): string {
  const open: Open[] = [];
  const parents = new Set<unknown>();
  let text = "";
  let current = value;

  for (;;) {
    if (typeof current === "object" && current !== null) {
      // A value that holds itself has no text.
      requireFinancial(!parents.has(current), "invalid_request");
      parents.add(current);
      const isList = Array.isArray(current);
      const source = current as Open["source"];
      open.push({ source, names: isList ? null : Object.keys(source).sort(byCodeUnits), next: 0 });
      text += isList ? "[" : "{";
    } else {
      text += scalarJson(current);
    }

    let inside = open.at(-1);
    while (inside && inside.next === (inside.names ?? (inside.source as readonly unknown[])).length) {
      text += inside.names ? "}" : "]";
      parents.delete(inside.source);
      open.pop();
      inside = open.at(-1);
    }
    if (!inside) return text;

    if (inside.next > 0) text += ",";
    if (inside.names) {
      const name = inside.names[inside.next]!;
      text += `${textJson(name)}:`;
      current = (inside.source as Record<string, unknown>)[name];
    } else {
      current = (inside.source as readonly unknown[])[inside.next];
    }
    inside.next += 1;
  }
}

/** A fresh value tree, read back from the canonical text: nothing is shared with the original. */
export function canonicalCopy<Value>(value: Value): Value {
  return JSON.parse(financialJson(value)) as Value;
}

export function byCodeUnits(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0;
}

function isScalar(value: unknown): boolean {
  return (
    typeof value === "string" || typeof value === "number" || typeof value === "boolean" || value === null
  );
}

function scalarJson(value: unknown): string {
  requireFinancial(isScalar(value), "invalid_request");
  return typeof value === "string" ? textJson(value) : JSON.stringify(value);
}

/** Half of a surrogate pair is written as its code, also by engines that would write it as it is. */
function textJson(text: string): string {
  return JSON.stringify(text).replace(
    LONE_SURROGATE,
    (half) => `\\u${half.charCodeAt(0).toString(16).padStart(4, "0")}`,
  );
}

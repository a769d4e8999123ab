import { requireFinancial } from "./financial-error";

/** A record or list whose members are being written. Lists have no names. */
interface Open {
  source: Record<string, unknown> | readonly unknown[];
  names: readonly string[] | null;
  next: number;
}

const LONE_SURROGATE = /[\uD800-\uDBFF](?![\uDC00-\uDFFF])|(?<![\uD800-\uDBFF])[\uDC00-\uDFFF]/g;

/**
 * The one text of a value: names sorted by code units at every depth, no spaces. Two requests are
 * the same exactly when these texts are equal, so phone and server must agree on every character.
 * Works without recursion, so that depth is no limit.
 */
export function financialJson(value: unknown): string {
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

function scalarJson(value: unknown): string {
  if (typeof value === "string") return textJson(value);
  if (typeof value === "number" || typeof value === "boolean" || value === null) return JSON.stringify(value);
  requireFinancial(false, "invalid_request");
  return "";
}

/** Half of a surrogate pair is written as its code, also by engines that would write it as it is. */
function textJson(text: string): string {
  return JSON.stringify(text).replace(
    LONE_SURROGATE,
    (half) => `\\u${half.charCodeAt(0).toString(16).padStart(4, "0")}`,
  );
}

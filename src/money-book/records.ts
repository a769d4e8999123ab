/** Any record that came from outside and has not been checked yet. */
export type UnknownRecord = Record<string, unknown>;

/** True for records of keys and values; lists and null are none. */
export function isRecord(value: unknown): value is UnknownRecord {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** True when the record has each of these keys as its own, and no other. */
export function hasExactKeys<Key extends string>(
  value: unknown,
  keys: readonly Key[],
): value is Record<Key, unknown> {
  if (!isRecord(value)) return false;
  const own = Object.keys(value);
  return own.length === keys.length && keys.every((key) => Object.hasOwn(value, key));
}

/**
 * Freezes a value with all it holds, and returns that same value. What is frozen already is not
 * walked again: a record of many parts, built from frozen ones, costs only its own members.
 * Works without recursion, so that depth is no limit.
 */
export function deepFreeze<Value>(value: Value): Value {
  const waiting: unknown[] = [value];
  while (waiting.length > 0) {
    const next = waiting.pop();
    if (typeof next !== "object" || next === null || Object.isFrozen(next) || ArrayBuffer.isView(next))
      continue;
    Object.freeze(next);
    for (const member of Object.values(next)) waiting.push(member);
  }
  return value;
}

/** A deep copy of a value tree, frozen. Works without recursion, so that depth is no limit. */
export function frozenCopy<Value>(value: Value): Value {
  const root: { copy?: unknown } = {};
  const waiting: { from: unknown; into: object; key: string }[] = [{ from: value, into: root, key: "copy" }];
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const { from, into, key } = next;
    let copy = from;
    if (typeof from === "object" && from !== null) {
      const container = Array.isArray(from) ? Array.from({ length: from.length }) : {};
      for (const name of Object.keys(from)) {
        waiting.push({ from: (from as UnknownRecord)[name], into: container, key: name });
      }
      copy = container;
    }
    // Defined, not assigned: a member named "__proto__" stays a member like any other.
    Object.defineProperty(into, key, { value: copy, enumerable: true, writable: true, configurable: true });
  }
  return deepFreeze(root.copy as Value);
}

/**
 * Remembers what was worked out for a frozen record, for as long as the record lives. One that can
 * still change is worked out each time.
 */
export function rememberFrozen<Source extends object, Result>(
  workOut: (source: Source) => Result,
): (source: Source) => Result {
  const known = new WeakMap<Source, { result: Result }>();
  return (source) => {
    const earlier = known.get(source);
    if (earlier) return earlier.result;
    const result = workOut(source);
    if (Object.isFrozen(source)) known.set(source, { result });
    return result;
  };
}

/** Any record that came from outside and has not been checked yet. */
export type UnknownRecord = Record<string, unknown>;

/** True for records of keys and values; lists and null are none. */
export function isRecord(value: unknown): value is UnknownRecord {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** The names in a text such as "id version". */
export type NamesIn<Names extends string> = Names extends `${infer Name} ${infer Others}`
  ? Name | NamesIn<Others>
  : Names;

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
 * Freezes a value with everything in it, and returns the same value. Parts that are frozen already are not
 * walked through again, so a record made of them is frozen quickly. It doesn't recurse, so a value may be of
 * any depth.
 */
export function deepFreeze<Value>(value: Value): Value {
  const waiting: object[] = canFreeze(value) ? [value] : [];
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    Object.freeze(next);
    for (const member of Object.values(next)) if (canFreeze(member)) waiting.push(member);
  }
  return value;
}

function canFreeze(value: unknown): value is object {
  return typeof value === "object" && value !== null && !Object.isFrozen(value) && !ArrayBuffer.isView(value);
}

/** A deep copy of a value tree, frozen. Works without recursion, so that depth is no limit. */
export function frozenCopy<Value>(value: Value): Value {
  const waiting: { from: object; copy: object }[] = [];
  const copyOf = (from: unknown) => {
    if (typeof from !== "object" || from === null) return from;
    const copy = Array.isArray(from) ? [] : {};
    waiting.push({ from, copy });
    return copy;
  };
  const root = copyOf(value);
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const from = next.from as UnknownRecord;
    const copy = next.copy as UnknownRecord;
    for (const name of Object.keys(from)) {
      const member = copyOf(from[name]);
      // An assignment to `__proto__` would replace the copy's prototype instead of adding a member.
      if (name === "__proto__") Object.defineProperty(copy, name, { value: member, enumerable: true });
      else copy[name] = member;
    }
    Object.freeze(copy);
  }
  return root as Value;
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

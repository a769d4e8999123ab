/*
 * Pins down the canonical text character by character: order of names, numbers, escapes and
 * refused values. Random values then compare the two ways of writing it, the engine's and our own,
 * which must agree. The last tests cover very deep nesting and the independence of a canonical
 * copy.
 */
import { expect, test } from "vitest";
import { forSeeds, type Random } from "../../test-support/random";
import { canonicalCopy, financialJson } from "./canonical-json";

test("names are sorted by code units at every depth, and lists keep their order", () => {
  // An engine lists whole-number names by value, 9 before 10. By code units "10" comes first, and
  // "B" comes before "a".
  const value = { b: 1, a: [{ z: null, y: true }, "x"], B: "é/", "10": 1.5, "9": {} };
  expect(financialJson(value)).toBe('{"10":1.5,"9":{},"B":"é/","a":[{"y":true,"z":null},"x"],"b":1}');
});

// A whole surrogate pair stays as it is, while each half on its own becomes a lowercase escape.
test.each([
  [-0, "0"],
  [1e21, "1e+21"],
  [1e-7, "1e-7"],
  [0.000001, "0.000001"],
  [Number.NaN, "null"],
  ['"\\\n\t\u001f\u2028', '"\\"\\\\\\n\\t\\u001f\u2028"'],
  ["\ud83d\ude9a", '"\ud83d\ude9a"'],
  ["\ud83d-\udE9A", '"\\ud83d-\\ude9a"'],
])("writes %j as %s", (value, text) => expect(financialJson(value)).toBe(text));

test("what has no text fails the whole call", () => {
  const itself: Record<string, unknown> = {};
  itself["self"] = [itself];
  for (const value of [undefined, { a: undefined }, [undefined], { a: () => 1 }, 1n, itself]) {
    expect(() => financialJson(value)).toThrow("invalid_request");
  }
  // The same record twice side by side is no cycle, so it is written twice.
  const shared = { a: 1 };
  expect(financialJson([shared, shared])).toBe('[{"a":1},{"a":1}]');
});

test("the engine's own writer writes no other text than ours", async () => {
  // The engine's writer is never used for values that are nested deeper than this.
  const depth = 50;
  await forSeeds(300, (random) => {
    const value = anyValue(random, 4);
    let deep = value;
    // Fifty lists around a record or list use up the depth allowed to the engine's writer, so our
    // own writes it. Each list adds one bracket at either end, which the slice takes off again.
    for (let list = 0; list < depth; list += 1) deep = [deep];
    expect(financialJson(value)).toBe(financialJson(deep).slice(depth, -depth));
  });
});

/**
 * Holds names that engines treat in their own way: whole numbers move to the front, "01" does not,
 * and assigning to `__proto__` sets no ordinary member.
 */
const NAMES = [
  "a",
  "b",
  "B",
  "aa",
  "10",
  "9",
  "01",
  "",
  "é",
  "\ud83d",
  "\uffff",
  "🚚",
  "__proto__",
  "toJSON",
];
const SCALARS = [null, true, "", "\ude9a x", '"', "\u2028", 0, -0, 1.5, 1e21, Number.NaN, 2 ** 53];

function anyValue(random: Random, depth: number): unknown {
  // At depth 0 only scalars are picked, so the value always ends.
  if (depth === 0 || random.chance(0.3)) return random.pick(SCALARS);
  const members = Array.from({ length: random.below(5) }, () => anyValue(random, depth - 1));
  return random.chance(0.3)
    ? members
    : Object.fromEntries(members.map((member) => [random.pick(NAMES), member]));
}

test("depth is no limit", () => {
  let value: unknown = 1;
  for (let depth = 0; depth < 50_000; depth += 1) value = depth % 2 === 0 ? [value] : { a: value };
  // Of the 50,000 layers, half are lists with 2 characters and half records with 6, as in
  // `{"a":}`. With the digit inside, that makes 200,001.
  expect(financialJson(value)).toHaveLength(25_000 * 2 + 25_000 * 6 + 1);
});

test("a canonical copy shares nothing, and keeps a member named __proto__ as a member", () => {
  // JSON.parse makes `__proto__` an ordinary member, whereas an object literal would set the
  // prototype.
  const value = JSON.parse('{"b":{"c":1},"__proto__":{"admin":true}}') as { b: object };
  const copy = canonicalCopy(value);
  expect(copy).toEqual(value);
  expect(copy.b).not.toBe(value.b);
  expect(Object.getPrototypeOf(copy)).toBe(Object.prototype);
});

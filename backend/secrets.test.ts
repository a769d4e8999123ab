import { expect, test } from "vitest";
import { digestOf, typedCodeDigest } from "./secrets";

test.each(["10AB-C0D1", "ioab cod1", "LO AB-CO-DL"])("a code is known however it was read: %s", (typed) => {
  expect(typedCodeDigest(typed)).toBe(digestOf("10ABC0D1"));
});

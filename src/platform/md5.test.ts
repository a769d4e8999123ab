import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { md5 } from "./md5";

test("MD5 gives the known digest for every way in which the last block can fill", () => {
  expect(md5(new Uint8Array())).toBe("d41d8cd98f00b204e9800998ecf8427e");
  for (const length of [1, 3, 55, 56, 63, 64, 65, 119, 120, 100_000]) {
    const bytes = Uint8Array.from({ length }, (_, place) => (place * 167) ^ length);
    expect([length, md5(bytes)]).toEqual([length, createHash("md5").update(bytes).digest("hex")]);
  }
});

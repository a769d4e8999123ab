/*
 * Sends decimals through `quantity` and back through `quantityLabel`, from zero to 999999.999, and
 * expects the same text.
 */
import { expect, test } from "vitest";
import { quantity } from "./checks";
import { quantityLabel } from "./quantity-label";

test("a quantity is written as it can be typed again", () => {
  const texts = ["0", "0.001", "0.5", "6", "6.05", "6.5", "12.345", "999999.999"];
  expect(texts.map((text) => quantityLabel(quantity(text, "m3", true)))).toEqual(texts);
});

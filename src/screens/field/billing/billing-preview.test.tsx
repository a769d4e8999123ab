import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { createBilledCompany, type EntryName } from "../../../../test-support/server/billed-company";
import type { BillingPreview as Preview } from "../../../field-protocol/billing-reads";
import { BillingPreview } from "./billing-preview";

afterEach(cleanup);

async function previewOf(name: EntryName) {
  const { reads, request } = await createBilledCompany();
  return reads.preview(await request(name));
}

const linesUnder = (heading: string) =>
  Array.from(screen.getByRole("heading", { name: heading }).parentElement!.children)
    .slice(1)
    .map(({ textContent }) => textContent);

test("a request is shown by its own words, in the order in which it is sent", async () => {
  render(<BillingPreview value={await previewOf("charge")} />);
  expect(linesUnder("Record trip charges")).toEqual([
    "Original request: charge",
    "Hauling treatment: included",
    "Hauling (PHP): 0",
    "Note: Agreed",
    "Trip: trip-1",
    "Material line line-1 · agreed rate PHP 100",
    "Material line line-2 · agreed rate PHP 200",
  ]);
});

test("only what changes is shown; counts are no money, and what the server left out is not made up", async () => {
  const value = await previewOf("custody");
  const { opening: _leftOut, ...before } = { ...value.before, unresolvedCounts: 1, opening: 0 };
  const { rerender } = render(<BillingPreview value={{ ...value, before } as Preview} />);
  expect(linesUnder("Balance changes · Ramon Cruz")).toEqual([
    "Opening custodyBefore: UnavailableAfter: ₱1,000.00",
    "Tracked Driver custodyBefore: ₱0.00After: ₱1,000.00",
    "Unresolved countsBefore: 1After: 0",
  ]);
  rerender(<BillingPreview value={{ ...value, after: value.before } as Preview} />);
  expect(linesUnder("Balance changes · Ramon Cruz")).toEqual([
    "This record does not change the tracked balances.",
  ]);
});

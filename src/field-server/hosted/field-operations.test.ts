import { expect, test } from "vitest";
import { FIELD_OPERATIONS, type Posted } from "./field-operations";
import type { HostedRequestServices } from "./hosted-field-server";

test("only phones that ask for it are told which reports were seen to: others would refuse the whole answer", async () => {
  const report = { authorId: "driver-1", tripSince: "cancelled" };
  const outcomes = { protocol: 1, rows: [] };
  const services = {
    session: { companyId: "north", token: "token" },
    intake: { inbox: async () => [{ ...report, seenToAt: "2027-01-04T04:00:00.000Z" }, report] },
    financial: { outcomes: async () => ({ ...outcomes, seenTo: ["report-1"] }) },
  } as unknown as HostedRequestServices;
  const ask = (operation: string, ...also: string[]) =>
    FIELD_OPERATIONS[operation]!(services, { also } as unknown as Posted);
  expect(await ask("financial-outcomes")).toEqual(outcomes);
  expect(await ask("financial-outcomes", "seenTo")).toEqual({ ...outcomes, seenTo: ["report-1"] });
  expect(await ask("inbox")).toEqual([report, report]);
  expect(await ask("inbox", "seenToAt")).toEqual([
    { ...report, seenToAt: "2027-01-04T04:00:00.000Z" },
    report,
  ]);
});

test("only phones that ask for it are told which payments the book refuses: others take that for a decision", async () => {
  const [decided, refused] = ["approved", "reference_used"].map((status) => ({
    sourceId: "report-1",
    status,
  }));
  const services = {
    financial: { decisions: async () => [decided, refused] },
  } as unknown as HostedRequestServices;
  const ask = (...also: string[]) =>
    FIELD_OPERATIONS["financial-decisions"]!(services, { also } as unknown as Posted);
  expect(await ask()).toEqual([decided]);
  expect(await ask("reference_used")).toEqual([decided, refused]);
});

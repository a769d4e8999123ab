import { expect, test } from "vitest";
import { digest } from "../../../test-support/records/field";
import type { AskHosted } from "./hosted-calls";
import { askingForNews, withoutKnown } from "./known-rows";

interface Row {
  wire: { sha256: string };
  receipt: { review: string; reviewVersion: number };
  currentWorkDate: string | null;
  tripSince?: string;
}

const report = (n: number, changes: Partial<Row> = {}): Row => ({
  wire: { sha256: `sha of report ${n}` },
  receipt: { review: "needs_review", reviewVersion: 1 },
  currentWorkDate: null,
  ...changes,
});
const reports = (count: number) => Array.from({ length: count }, (_, n) => report(n));

test("a phone is told again only of what has changed around it", async () => {
  let rows: readonly Row[] = [];
  let sent = 0;
  let isOld = false;
  const server = (async (_operation, { members, read } = {}) => {
    const known = isOld ? undefined : (members as { known?: unknown } | undefined)?.known;
    const answer = (await withoutKnown("inbox", rows, known, digest)) as readonly (Row | null)[];
    sent = answer.filter((row) => row !== null).length;
    return read!(JSON.parse(JSON.stringify(answer)));
  }) as AskHosted;
  const { ask } = askingForNews(server, digest);

  const approved = report(7, { receipt: { review: "approved", reviewVersion: 2 } });
  for (const [what, next, told] of [
    ["all", reports(60), 60],
    ["nothing", reports(60), 0],
    ["one more", reports(61), 11],
    ["an approval", reports(61).with(7, approved), 25],
    ["another day", reports(61).with(30, report(30, { currentWorkDate: "2027-03-02" })), 50],
    ["a trip that went on", reports(61).with(60, report(60, { tripSince: "cancelled" })), 36],
    ["fewer", reports(3), 3],
    ["more of them", reports(30), 30],
  ] as const) {
    rows = next;
    expect([what, await ask("inbox"), sent]).toEqual([what, rows, told]);
  }
  isOld = true;
  expect([await ask("inbox"), sent]).toEqual([rows, 30]);
});

test("a customer's account is told once, until it changes", async () => {
  let context: object = { revision: 1, settlement: { receipts: [{ id: "receipt-1" }] } };
  const sent: unknown[] = [];
  const server = (async (operation, { members, read } = {}) => {
    const { known } = (members ?? {}) as { known?: unknown };
    sent.push(await withoutKnown(operation, context, known, digest));
    return read!(JSON.parse(JSON.stringify(sent.at(-1))));
  }) as AskHosted;
  const { ask } = askingForNews(server, digest);
  for (const next of [context, context, { ...context, revision: 2 }]) {
    context = next;
    expect(await ask("billing-context")).toEqual(context);
  }
  expect(sent).toEqual([{ ...context, revision: 1 }, null, context]);
});

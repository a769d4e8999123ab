import { expect, test } from "vitest";
import { deferred } from "../../../test-support/deferred";
import type { FieldTransactionRunner } from "../ports";
import { createFairShare } from "./fair-share";

test("a company holds few connections, and who asks for hundreds of things at once is put off", async () => {
  const answered = deferred();
  let running = 0;
  const transaction: FieldTransactionRunner = async (body) => {
    running += 1;
    await answered.promise;
    try {
      return await body({} as never);
    } finally {
      running -= 1;
    }
  };
  const transactionOf = createFairShare(transaction);
  const order: string[] = [];
  const ask = (userId: string, companyId = "north") =>
    transactionOf(
      userId,
      companyId,
    )(async () => {
      order.push(userId);
      if (userId === "broken") throw new Error("broken");
      return "done";
    }).catch((refusal: Error) => refusal.message);

  const flood = Array.from({ length: 200 }, () => ask("driver"));
  const colleagues = [ask("broken"), ask("office")];
  expect(running).toBe(2);
  const other = ask("owner", "south");
  expect(running).toBe(3);
  answered.resolve();
  expect(await other).toBe("done");
  expect(await Promise.all(flood)).toEqual([...Array(25).fill("done"), ...Array(175).fill("unavailable")]);
  expect(await Promise.all(colleagues)).toEqual(["broken", "done"]);
  expect(order.slice(-2)).toEqual(["broken", "office"]);
  expect([await ask("driver"), running]).toEqual(["done", 0]);
});

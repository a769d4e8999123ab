import { expect, test } from "vitest";
import type { FieldTransactionRunner } from "../ports";
import { createFairShare } from "./fair-share";

test("who asks for hundreds of things at once is put off, and others are not", async () => {
  let answer = () => {};
  const answered = new Promise<void>((resolve) => (answer = resolve));
  const transaction: FieldTransactionRunner = async (body) => {
    await answered;
    return body({} as never);
  };
  const transactionOf = createFairShare(transaction);
  const ask = (userId: string) =>
    transactionOf(userId)(async () => "done").catch((refusal: Error) => refusal.message);

  const flood = Array.from({ length: 200 }, () => ask("driver"));
  const colleague = ask("office");
  answer();
  expect(await Promise.all(flood)).toEqual([...Array(25).fill("done"), ...Array(175).fill("unavailable")]);
  expect(await colleague).toBe("done");
  expect(await ask("driver")).toBe("done");
});

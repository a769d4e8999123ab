import { expect, onTestFinished, test, vi } from "vitest";
import { forSeeds } from "../../test-support/random";
import { digest } from "../../test-support/records/field";
import { COMPANY } from "../../test-support/records/money";
import { deliverTrips, openCompanyServices } from "../../test-support/server/company-services";
import { outcomeOf, randomAsk } from "../../test-support/server/random-asks";
import { SAMPLE_FIELD_LIMITS as limits } from "../field-protocol/limits";
import { memoryOf } from "../money-book/book/memory-book";
import { reconcileRows } from "./rows/reconcile";

const STEPS = 250;

test("a company cannot tell how its money is stored, nor when that changes", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  await forSeeds(1, async (random) => {
    let offices = [await openCompanyServices("document"), await openCompanyServices("rows")] as const;
    for (const company of offices) await deliverTrips(company);
    for (let n = 10; n < STEPS; n += 1) {
      if (n === STEPS / 2) {
        const [documents, rows] = offices;
        offices = [
          await openCompanyServices("rows", documents.database),
          await openCompanyServices("rows", rows.database),
        ];
      }
      const now = await offices[0].store.financial.transaction(
        COMPANY,
        async ({ state, money }) => ({ result: { random, n, state, book: memoryOf(await money.whole()) } }),
        () => {},
      );
      const ask = randomAsk(now);
      const outcomes = [];
      for (const company of offices) {
        company.desk.seconds = n * 100;
        outcomes.push(await outcomeOf(() => ask(company)));
      }
      expect(outcomes[1]).toEqual(outcomes[0]);
    }
    for (const { database } of offices) {
      const found = await database.transaction((tx) => reconcileRows(tx, COMPANY, limits, digest));
      expect(found.problems).toEqual([]);
    }
  });
});

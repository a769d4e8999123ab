import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { postgresPrograms } from "../backend/postgres-server";
import type { HostedCompany } from "../postgres-tests/hosted-company";
import { json } from "../src/field-protocol/checks";
import { PILOT_FIELD_LIMITS } from "../src/field-protocol/limits";
import type { FieldState } from "../src/field-protocol/state";
import { openConnected, press } from "../test-support/browser/browser";
import { sha256 } from "../test-support/records/field";
import { busyCompany } from "../test-support/server/busy-company";
import { enterOffice, openCompany } from "./hosted-office";

/** Gives the company as many trips and reports as its server holds. */
async function fillUp({ companyId, database }: HostedCompany) {
  const { state } = (await busyCompany(PILOT_FIELD_LIMITS, 1)).server;
  const payload = json(state).replaceAll(`"${state.companyId}"`, `"${companyId}"`);
  const { revision } = JSON.parse(payload) as FieldState;
  await database.begin((query) =>
    query("UPDATE field_private.field_server SET revision=$1,payload=$2,sha256=$3 WHERE company_id=$4", [
      revision,
      payload,
      sha256(payload),
      companyId,
    ]),
  );
}

/** How long the slowest tenth of these steps takes at least, each until it is on the screen. */
const slowSteps = (page: Page, kind: "type" | "scroll") =>
  page.evaluate(async (does) => {
    const times: number[] = [];
    const field = document.querySelector("input")!;
    const setText = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!.set!;
    const list = Array.from(document.querySelectorAll("div")).findLast(
      (part) => part.scrollHeight > part.clientHeight + 1000 && getComputedStyle(part).overflowY === "auto",
    )!;
    for (let step = 1; step <= 60; step += 1) {
      const startedAt = performance.now();
      if (does === "scroll") list.scrollTop += 150;
      else {
        setText.call(field, "trip-499".slice(0, step % 9));
        field.dispatchEvent(new Event("input", { bubbles: true }));
      }
      await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
      times.push(performance.now() - startedAt);
    }
    list.scrollTop = 0;
    return times.sort((a, b) => a - b)[54];
  }, kind);

test.skipIf(!postgresPrograms())(
  "in a company with 500 trips and 1,400 reports nobody waits for a list to be searched or scrolled",
  async () => {
    const company = await openCompany();
    await fillUp(company);
    const { page, consoleMessages } = await openConnected(company.backend);
    await enterOffice(page, company, "owner");
    await page.getByRole("button", { name: /to review/ }).click();
    await page
      .getByRole("heading", { name: /^Delivery · Trip/ })
      .first()
      .waitFor();
    expect(await slowSteps(page, "scroll")).toBeLessThan(250);
    await press(page, "Account and company");
    await press(page, "Sign out");

    await enterOffice(page, company, "office");
    await page.getByRole("tab", { name: "Trips" }).click();
    await page.getByText("Company trips · 500").waitFor();
    expect(await slowSteps(page, "type")).toBeLessThan(250);
    await page.getByLabel("Search company trips").fill("");
    expect(await slowSteps(page, "scroll")).toBeLessThan(250);
    expect(consoleMessages).toEqual([]);
  },
);

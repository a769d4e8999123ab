import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { postgresPrograms } from "../backend/postgres-server";
import { SAMPLE_PASSWORD } from "../backend/sample-company";
import type { HostedCompany } from "../postgres-tests/hosted-company";
import { PILOT_FIELD_LIMITS as limits } from "../src/field-protocol/limits";
import type { FieldTransactionRunner } from "../src/field-server/ports";
import { postgresFieldSql } from "../src/field-server/postgres/postgres-sql";
import { MONEY_IN_ROWS } from "../src/field-server/rows/money-in-rows";
import { createServerStore } from "../src/field-server/store/server-store";
import { MOST_DRIVERS } from "../src/money-book/model/snapshots";
import { fill, openOverLine, press } from "../test-support/browser/browser";
import { digest } from "../test-support/records/field";
import { storeCompany } from "../test-support/server/booked-company";
import { behindTheBack } from "../test-support/server/field-server";
import { fullCompany } from "../test-support/server/full-company";
import { enterOffice, openBilling, openCompany } from "./hosted-office";

/** Gives the company as much as its server holds, and as many drivers. */
async function fillUp({ backend, company, companyId, database, owner, driver }: HostedCompany) {
  const driverIds = [driver.id];
  while (driverIds.length < MOST_DRIVERS) {
    const contact = `driver-${driverIds.length}@hauling.example`;
    const { id } = await backend.accounts.create(contact, SAMPLE_PASSWORD);
    company.members.set(id, { role: "driver", status: "active" });
    driverIds.push(id);
  }
  await backend.save();
  const asOwner: FieldTransactionRunner = (body) =>
    database.begin(async (query) => {
      await query("SET LOCAL search_path TO field_private", []);
      return body(postgresFieldSql(query));
    });
  const { execute } = behindTheBack(asOwner, "", "");
  const store = createServerStore(asOwner, digest, undefined, limits, MONEY_IN_ROWS);
  const full = await fullCompany({ companyId, ownerId: owner.id, driverIds, endsAt: Date.now() });
  await storeCompany({ store, database: { transaction: asOwner, execute } }, full);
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

/** A common mobile line: 400 kbit/s, and 400 ms on each way to the server and back. */
const MOBILE = { offline: false, latency: 400, downloadThroughput: 50_000, uploadThroughput: 50_000 };

test.skipIf(!postgresPrograms())(
  "in a full company nobody waits for a list, and the owner gets on over a mobile line",
  async () => {
    const company = await openCompany();
    await fillUp(company);
    const { page, context, consoleMessages } = await openOverLine(company.backend);
    await enterOffice(page, company, "office");
    await page.getByRole("tab", { name: "Review" }).click();
    await page
      .getByRole("heading", { name: /^Delivery · Trip/ })
      .first()
      .waitFor();
    expect(await slowSteps(page, "scroll")).toBeLessThan(250);
    await page.getByRole("tab", { name: "Trips" }).click();
    await page.getByText("Company trips · 499").waitFor();
    expect(await slowSteps(page, "type")).toBeLessThan(250);
    await page.getByLabel("Search company trips").fill("");
    expect(await slowSteps(page, "scroll")).toBeLessThan(250);
    await press(page, "Account and company");
    await press(page, "Sign out");

    const line = await context.newCDPSession(page);
    await line.send("Network.emulateNetworkConditions", MOBILE);
    page.setDefaultTimeout(90_000);
    const t = Date.now();
    const lap = async (what: string) => { console.log(what, Date.now() - t); await page.screenshot({ path: `/tmp/e/${what}.png` }); };
    await enterOffice(page, company, "owner");
    await lap("entered");
    await page.getByRole("button", { name: /to review/ }).first().click();
    await lap("review");
    await page.getByRole("button", { name: /^Review delivery/ }).first().click();
    await lap("report");
    await fill(page, "Owner proof exception reason", "The site manager called");
    await press(page, "Approve delivery");
    await press(page, "Confirm approval");
    await page.getByText(/^Office delivery review confirmed/).waitFor();
    await lap("approved");
    await openBilling(page);
    await lap("billing");
    await page.getByRole("button", { name: /^Record charges/ }).first().click({ timeout: 10_000 });
    await lap("charge");
    expect(consoleMessages).toEqual([]);
  },
  180_000,
);

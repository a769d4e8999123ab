import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { postgresPrograms } from "../backend/postgres-server";
import { SAMPLE_PASSWORD } from "../backend/sample-company";
import type { HostedCompany } from "../postgres-tests/hosted-company";
import { manilaDate } from "../src/basics/dates";
import { json } from "../src/field-protocol/checks";
import { PILOT_FIELD_LIMITS as limits } from "../src/field-protocol/limits";
import type { FieldState } from "../src/field-protocol/state";
import type { FieldTransactionRunner } from "../src/field-server/ports";
import { postgresFieldSql } from "../src/field-server/postgres/postgres-sql";
import { MONEY_IN_ROWS } from "../src/field-server/rows/money-in-rows";
import { createServerStore } from "../src/field-server/store/server-store";
import { MOST_DRIVERS } from "../src/money-book/model/snapshots";
import { bill, fill, openConnected, openOverLine, press } from "../test-support/browser/browser";
import { digest, sha256 } from "../test-support/records/field";
import { storeCompany } from "../test-support/server/booked-company";
import { busyCompany } from "../test-support/server/busy-company";
import { behindTheBack } from "../test-support/server/field-server";
import { CUSTOMERS, fullCompany, STILL_OPEN } from "../test-support/server/full-company";
import { enterOffice, openBilling, openCompany } from "./hosted-office";

/** Gives the company as many trips and reports as its server holds. */
async function fillUp({ companyId, database }: HostedCompany) {
  const { state } = (await busyCompany(limits, 1)).server;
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

/** Gives the company three months of work, and as many drivers as it may have. */
async function live({ backend, company, companyId, database, owner, driver }: HostedCompany) {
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

/** Timed again while the machine is busy with other things: a slow list is slow each time. */
const expectQuick = (page: Page, kind: "type" | "scroll") =>
  expect.poll(() => slowSteps(page, kind), { timeout: 120_000 }).toBeLessThan(250);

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
    await expectQuick(page, "scroll");
    await press(page, "Account and company");
    await press(page, "Sign out");

    await enterOffice(page, company, "office");
    await page.getByRole("tab", { name: "Trips" }).click();
    await page.getByText("Company trips · 500").waitFor();
    await expectQuick(page, "type");
    await page.getByLabel("Search company trips").fill("");
    await expectQuick(page, "scroll");
    expect(consoleMessages).toEqual([]);
  },
);

/** A common mobile line: 400 kbit/s, and 400 ms until the first byte of an answer. */
const MOBILE = { offline: false, latency: 400, downloadThroughput: 50_000, uploadThroughput: 50_000 };

test.skipIf(!postgresPrograms())(
  "after three months the owner approves, bills and takes in money over a mobile line",
  async () => {
    const company = await openCompany();
    await live(company);
    const { page, context, consoleMessages } = await openOverLine(company.backend);
    // Phones have all of the app. A browser fetches the rest of it with the first sign-in.
    await enterOffice(page, company, "office");
    // How many trips are of today depends on the time of the day.
    await page.getByText(/^Earlier · 49\d$/i).waitFor();
    await press(page, "Account and company");
    await press(page, "Sign out");

    const line = await context.newCDPSession(page);
    await line.send("Network.emulateNetworkConditions", MOBILE);
    await enterOffice(page, company, "owner");
    await page.getByText(`${STILL_OPEN} delivered trips not billed`).waitFor();
    await page.getByText("Checking what needs you…").waitFor();
    await press(page, `${STILL_OPEN} deliveries to review. Open`);
    await page
      .getByRole("button", { name: /^Review delivery/ })
      .first()
      .click();
    await fill(page, "Owner proof exception reason", "The site manager called");
    await press(page, "Approve delivery");
    await press(page, "Confirm approval");
    await page.getByText(/^Office delivery review confirmed/).waitFor();

    await openBilling(page);
    const toCharge = page.getByRole("button", { name: /^Record charges/ }).first();
    await bill(page, {
      start: (await toCharge.getAttribute("aria-label"))!,
      pick: { "Hauling treatment: Choose hauling treatment": "Included in material rates" },
      fill: {
        "Material rate 1 in pesos": "850",
        "Material rate 2 in pesos": "900",
        "Charge review note": "As agreed",
      },
      review: "Review trip charges",
    });
    await press(page, `Customer account · ${CUSTOMERS[0]!.label}`);
    await bill(page, {
      start: "Record verified office receipt",
      pick: { "Payment method: Choose payment method": "Cash received" },
      fill: {
        "Received amount (PHP)": "5000",
        "Received date (YYYY-MM-DD)": manilaDate(Date.now()),
        "Company receipt reference": "OR 1024",
        "Payment verification note": "Counted",
      },
      review: "Review customer receipt",
    });
    expect(consoleMessages).toEqual([]);
  },
);

/*
 * Walks the hosted office screens in a browser, from sign-in to company records, team and billing.
 * Each test opens a company of its own, connects a page to that company's backend and enters as
 * office or owner before its journey begins. What a journey achieved is read from the page, or
 * from the company object that the backend shares with the test. The tests are skipped when
 * `postgresPrograms()` finds nothing to run with.
 */
import { expect, test } from "vitest";
import { authenticatorCode } from "../backend/authenticator";
import { postgresPrograms } from "../backend/postgres-server";
import { fill, fillIn, openConnected, press } from "../test-support/browser/browser";
import { enterOffice, openBilling, openCompany } from "./hosted-office";

test.skipIf(!postgresPrograms())(
  "office staff reach the company's records through the authenticator, and lose no entry without signal",
  async () => {
    const company = await openCompany();
    const { page, context } = await openConnected(company.backend);
    await enterOffice(page, company, "office");
    await press(page, "Account and company");
    await press(page, "Open company records");
    await press(page, "Verify authenticator to open company records");
    // The code depends on the time, so it is made right before it is typed.
    const code = authenticatorCode(company.office.factors[0]!.secret, Date.now());
    await page.getByRole("textbox", { name: "Six-digit authenticator code" }).fill(code);
    await press(page, "Verify code");

    await press(page, "New customer");
    await fill(page, "Name (required)", "Santos Builders");
    await context.setOffline(true);
    // The request for companies is aborted on top of the offline mode, and both are undone before
    // access is checked again. A route left in place would keep aborting that check.
    await context.route("**/v1/companies", (route) => route.abort());
    await press(page, "Save customer");
    await page.getByText(/^Access needs checking\. Your entries remain saved privately\./).waitFor();
    await context.setOffline(false);
    await context.unroute("**/v1/companies");
    await press(page, "Check access and open catalogue");
    // The name is not filled in again: this second save works only if the form kept "Santos
    // Builders" through the failed one.
    await press(page, "Save customer");
    await page.getByText("Saved to company records.").waitFor();
    // Exactly one customer is expected, so the attempt without signal must not have left a second.
    expect(Array.from(company.company.catalogue.values(), ({ label }) => label)).toEqual(["Santos Builders"]);
  },
);

test.skipIf(!postgresPrograms())(
  "the records and the team lead back to the account at home, and a team that was not read is read again",
  async () => {
    const company = await openCompany();
    const { page } = await openConnected(company.backend);
    await enterOffice(page, company, "owner");
    await press(page, "Account and company");
    // The arrow of the header, and the last button.
    for (const back of ["Pantrova, back", "Back to your account"]) {
      await press(page, "Open company records");
      await page.getByText("No customers on this page.").waitFor();
      await page.getByLabel(back, { exact: true }).click();
      // Both ways must end at the root path, where the next round finds "Open company records"
      // again.
      await page.waitForURL((url) => url.pathname === "/");
    }
    // Set before the press, because it makes the next request for the team fail. The request
    // behind "Try again" then goes through.
    company.backend.failNext("unavailable", "/team");
    await press(page, "Manage team and Drivers");
    await press(page, "Try again");
    await page.getByText("No Driver or Office setups yet.").waitFor();
    await press(page, "Back to your account");
    await press(page, "Open field work");
    await page.getByRole("tab", { name: "Money" }).waitFor();
  },
);

test.skipIf(!postgresPrograms())(
  "the owner reads why a receipt is refused, and records it once all is right",
  async () => {
    const company = await openCompany();
    await company.planFirstTrip();
    const { page, consoleMessages } = await openConnected(company.backend);
    await enterOffice(page, company, "owner");
    await openBilling(page);
    await page.getByRole("button", { name: /^Customer account/ }).click();
    await press(page, "Record verified office receipt");
    await fillIn(page, {
      pick: { "Payment method: Choose payment method": "Cash received" },
      fill: {
        "Received amount (PHP)": "1,000",
        "Received date (YYYY-MM-DD)": "2026-02-30",
        "Company receipt reference": "#12",
      },
    });
    // The order is that of the refusals: a round corrects just the field that was refused, which
    // brings up the next one. "1,000" fails for its comma, then "#12" as a reference, then
    // February 30 as a day that does not exist, and last the note, which was left empty.
    const corrections = [
      ["Received amount (PHP)", "1000", "Use plain nonnegative pesos with at most two decimals"],
      ["Company receipt reference", "OR 12", /^Use a receipt reference of 1–60 letters/],
      ["Received date (YYYY-MM-DD)", "2026-02-28", "Enter a real received date."],
      ["Payment verification note", "Counted", /^Verification note is required/],
    ] as const;
    const review = async () => {
      await page.getByRole("checkbox").click();
      await press(page, "Review customer receipt");
    };
    for (const [field, text, refusal] of corrections) {
      await review();
      await page.getByText(refusal).waitFor();
      await fill(page, field, text);
    }
    await review();
    await press(page, "Confirm billing action");
    await page.getByText(/^Confirmed original: /).waitFor();
    // The browser logs answers with an error status, so an empty list also means that the refusals
    // came without a failed request.
    expect(consoleMessages).toEqual([]);
  },
);

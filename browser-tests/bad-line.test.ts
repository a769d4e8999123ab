/*
 * Takes a driver through sign-in, a delivery report and sign-out while the connection fails at
 * chosen moments. Signal is switched off for the whole browser, single replies are lost at the
 * backend, and the app's later code is held back separately. A second phone, that of the office,
 * looks into the inbox to show when the report arrives and that it arrives once.
 */
import type { BrowserContext } from "playwright-core";
import { expect, test } from "vitest";
import { postgresPrograms } from "../backend/postgres-server";
import { SAMPLE_CONTACTS, SAMPLE_PASSWORD } from "../backend/sample-company";
import session from "../backend/session.json";
import { fill, openConnected, press } from "../test-support/browser/browser";
import { openCompany } from "./hosted-office";

/**
 * Matches the scripts that are loaded after the first page, so they can fail while the sign-in
 * itself works.
 */
const LATER_CODE = "**/later-code-*.js";

/** Requests are led past the browser's own connection: without signal, both ways are closed. */
async function setSignal(context: BrowserContext, hasSignal: boolean) {
  const address = `${session.apiOrigin}/**`;
  await context.setOffline(!hasSignal);
  // A route is lifted only with the same address and the same handler. Naming `abort` leaves other
  // routes alone, including the one on LATER_CODE, which uses a different address.
  if (hasSignal) await context.unroute(address, abort);
  else await context.route(address, abort);
}
const abort: Parameters<BrowserContext["route"]>[1] = (route) => route.abort("internetdisconnected");

// The journey needs a real Postgres server and is skipped where its programs aren't installed.
test.skipIf(!postgresPrograms())(
  "a driver on a bad line gets in and out, and the report that waits on the phone arrives once",
  async () => {
    const company = await openCompany();
    const { backend, companyId } = company;
    await company.planFirstTrip();
    const office = await company.phoneOf(company.office);

    const { page, context, consoleMessages } = await openConnected(backend);
    const told = (words: string | RegExp) => page.getByText(words).waitFor();
    const noSignal = "No signal, so nothing was sent. Try again when this phone is connected.";
    // Writes the number the way a driver would type it: +639001112222 becomes 0900 111 2222. The
    // app has to recognise it in this form.
    const ownNumber = SAMPLE_CONTACTS.driver.replace(/^\+63(...)(...)/, "0$1 $2 ");
    async function signIn(password = SAMPLE_PASSWORD) {
      await fill(page, "Password", password);
      await press(page, "Sign in");
    }
    const enterNumber = async () => {
      await page.getByRole("radio", { name: "Driver" }).click();
      await fill(page, "Phone number or email", ownNumber);
    };
    /** After a refused sign-in the number is still there: only the password has to be entered again. */
    const expectNumberKept = async () =>
      expect(await page.getByLabel("Phone number or email").inputValue()).toBe(ownNumber);

    // The sign-in gets through, and the code of the work behind it does not.
    await context.route(LATER_CODE, abort);
    // The page is loaded anew so that it starts with the later code already blocked.
    await page.reload();
    await enterNumber();
    await setSignal(context, false);
    await signIn();
    await told(noSignal);
    await setSignal(context, true);
    // The reply is lost on its way back, so the app can't know whether the sign-in worked. It must
    // say so, and not call it a refusal.
    backend.failNext("lost-reply", "/token");
    await signIn();
    await told(/^Sign-in result could not be confirmed/);
    await press(page, "Check session");
    await told("Your last sign-in was not confirmed. Please sign in again.");
    await expectNumberKept();
    await signIn("mistyped");
    await told("Sign-in was not accepted. Check your details.");
    await expectNumberKept();
    await signIn();
    // The sign-in is accepted now, and the blocked code is what holds the driver up. Lifting the
    // block lets the workspace open.
    await told("Fetching your workspace… This needs signal once.");
    await context.unroute(LATER_CODE, abort);
    await press(page, "Skip");

    await setSignal(context, false);
    await told("Saved on this phone. Sends by itself when signal returns.");
    await page.getByRole("button", { name: /^Report delivery/ }).click();
    await fill(page, "Receiver name", "J. Santos");
    // Waiting for the file chooser starts before the press that opens it; started afterwards, it
    // could miss the event.
    const chooser = page.waitForEvent("filechooser");
    await press(page, "Choose photo");
    await (await chooser).setFiles("assets/samples/delivery-receipt.jpg");
    await press(page, "Unlock");
    await press(page, "Send report");
    await press(page, "Save and send");
    // Without signal the report is kept on the phone and counted as waiting.
    await told("Waiting to upload: 1");
    await press(page, "Account and connection");
    await press(page, "Sign out");
    // Signing out needs the server, so without signal the driver stays signed in and the report
    // stays where it is.
    await told(noSignal);
    // The driver works on.
    await press(page, "Open field work");
    await told("Waiting to upload: 1");
    await press(page, "Account and connection");

    await setSignal(context, true);
    // This time there is signal, but the answer to the sign-out gets lost. The app can't promise
    // that the server ended the session, and tells the driver so.
    backend.failNext("lost-reply", "/logout");
    await press(page, "Sign out");
    await told(/the server did not confirm sign-out/);
    await page.reload();
    await press(page, "Check session");
    await enterNumber();
    // The inbox is still empty before the driver signs in again, so the report that turns up below
    // must have been sent after that sign-in.
    expect(await office.intake.inbox(companyId, office.token)).toEqual([]);
    await signIn();
    await page.getByRole("tab", { name: "Report" }).click();
    await told("Uploaded · Needs review");
    // Exactly one: the interruptions neither lost the report nor doubled it.
    expect(await office.intake.inbox(companyId, office.token)).toHaveLength(1);
    // The browser itself tells of the requests that this journey lets fail.
    expect(consoleMessages.filter((message) => !message.includes("Failed to load resource"))).toEqual([]);
  },
);

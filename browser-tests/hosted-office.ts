import type { Page } from "playwright-core";
import { onTestFinished } from "vitest";
import { authenticatorCode } from "../backend/authenticator";
import { openHostedDatabase } from "../backend/postgres";
import { startPostgres } from "../backend/postgres-server";
import { SAMPLE_CONTACTS, SAMPLE_PASSWORD } from "../backend/sample-company";
import { databaseAddress } from "../postgres-tests/field-servers";
import { openHostedCompany, type HostedCompany } from "../postgres-tests/hosted-company";
import { fill, press } from "../test-support/browser/browser";

/** The sample company as it is hosted, on a database server of its own. */
export async function openCompany(): Promise<HostedCompany & { databaseAddress: string }> {
  const postgres = await startPostgres();
  onTestFinished(postgres.stop);
  const database = await openHostedDatabase(postgres.folder, "postgres");
  const company = await openHostedCompany({ database, now: Date.now });
  return { ...company, databaseAddress: databaseAddress(postgres.folder, "postgres") };
}

/** Leads a member of the office to their work. Only an owner is asked for the authenticator on the way. */
export async function enterOffice(page: Page, company: HostedCompany, role: "owner" | "office") {
  await fill(page, "Email address", SAMPLE_CONTACTS[role]);
  await fill(page, "Password", SAMPLE_PASSWORD);
  await press(page, "Sign in");
  if (role === "owner") {
    const code = authenticatorCode(company.owner.factors[0]!.secret, Date.now());
    await fill(page, "Six-digit authenticator code", code);
    await press(page, "Verify code");
  }
  await press(page, "Skip");
}

/** Opens customers' billing. Its button moves down when the balances come, and a press just then would miss it. */
export async function openBilling(page: Page) {
  await page.getByRole("tab", { name: "Money" }).click();
  await page.getByRole("heading", { name: "Money screens" }).waitFor();
  await press(page, "Customer billing");
}

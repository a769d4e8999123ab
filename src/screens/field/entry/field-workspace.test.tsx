import { act, cleanup, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test } from "vitest";
import { button, press } from "../../../../test-support/screens/hands";
import { renderRoutes } from "../../../../test-support/screens/router";
import { membership, PASSWORD } from "../../../../test-support/sign-in/sign-in";
import { USER } from "../../../../test-support/sign-in/tokens";
import { until } from "../../../../test-support/until";
import { createConnectedWorkspace } from "../../../../test-support/workspaces/connected-workspace";
import {
  createPreviewWorkspace,
  driver,
  saveReport,
} from "../../../../test-support/workspaces/preview-workspace";
import type { FieldRuntimeOwner } from "../../../field/runtime/runtime-owner";
import { DialogHost } from "../../../platform/dialogs";
import { resetGuide } from "../../../ui/guide/guide";
import { workspaceCompanies } from "../../../workspaces/sample-company/accounts";
import { OwnedFieldWorkspace } from "./field-workspace";

afterEach(cleanup);

const show = (owner: FieldRuntimeOwner, home: boolean) =>
  renderRoutes({
    index: () => (
      <>
        <OwnedFieldWorkspace owner={owner} home={home} isPreview={!home} />
        <DialogHost />
      </>
    ),
  });
const buttons = (words: string) =>
  screen.queryAllByRole<HTMLButtonElement>("button", { name: new RegExp(words) });
const allDisabled = (words: string) => buttons(words).every(({ disabled }) => disabled);

test("a preview offers its sample accounts, their workspaces, and what their drivers have downloaded", async () => {
  const { owners } = createPreviewWorkspace();
  show(owners.fieldRuntimeOwner()!, false);
  await press("Open local field workspace");
  await button("Sample Owner");
  const accounts = "^(Second |Revoked )?Sample (Owner|Office|Driver|Account)$";
  expect(buttons(accounts).map(({ textContent }) => textContent)).toEqual([
    "Sample Owner",
    "Sample Office",
    "Second Sample Owner",
    "Sample Driver",
    "Revoked Sample Account",
    "Second Sample Driver",
  ]);
  const unlock = "Sample offline unlock";
  expect(buttons(unlock).map(({ textContent }) => textContent)).toEqual([
    `${unlock} · Zedur Ozadezu · Sample`,
    `${unlock} · Second Sample Driver · Zedur Ozadezu · Sample`,
    `${unlock} · Vuzeze Rerazuvi · Sample`,
  ]);

  await press("Simulate offline");
  await screen.findByText("Offline simulation · Only previously downloaded work is available");
  expect([allDisabled(accounts), allDisabled(unlock)]).toEqual([true, false]);
  await press("Restore sample connection");
  await press("Sample Owner");
  await press("Use sample code");
  await press("Open Zedur Ozadezu · Sample");
  await button("Open field work");
  expect(allDisabled(unlock)).toBe(true);
  await press("Open field work");
  await press("Account and company");
  await button("Open field work");
});

test("the home leads a user of two companies from the sign-in to the choice", async () => {
  const workspace = await createConnectedWorkspace();
  workspace.service.memberships = [membership("driver"), membership("driver", 1)];
  show(workspace.startField(), true);
  screen.getByText("Opening Pantrova…");
  await userEvent.type(await screen.findByLabelText("Email address"), "ana@office.ph");
  await userEvent.type(screen.getByLabelText("Password"), PASSWORD);
  await press("Sign in");
  await screen.findByRole("heading", { name: "Choose your company" });
  screen.getByText("Choose a company");
});

test("whoever is not let in at once need not say again who they are, and the next user finds nothing of it", async () => {
  const workspace = await createConnectedWorkspace();
  const owner = workspace.startField();
  show(owner, true);
  const field = (label: string) => screen.findByLabelText<HTMLInputElement>(label);
  const number = "0917 123 4567";
  async function signIn(password: string) {
    await userEvent.type(await field("Password"), password);
    await press("Sign in");
  }
  await userEvent.click(await screen.findByRole("radio", { name: "Driver" }));
  await userEvent.type(await field("Phone number or email"), number);
  await signIn("mistyped");
  await screen.findByText("Sign-in was not accepted. Check your details.");
  expect([(await field("Phone number or email")).value, (await field("Password")).value]).toEqual([
    number,
    "",
  ]);

  workspace.service.loseNext("signin", "back");
  await signIn(PASSWORD);
  await press("Check session");
  await screen.findByText("Your last sign-in was not confirmed. Please sign in again.");
  expect((await field("Phone number or email")).value).toBe(number);
  await signIn(PASSWORD);
  await button("Skip");
  await act(() => owner.runtime.account.signout());
  expect((await field("Email address")).value).toBe("");
});

test("who signs out is told of the reports that wait on the phone, also once the work is locked", async () => {
  const { owners } = createPreviewWorkspace();
  resetGuide(driver.id, workspaceCompanies[0]!.id);
  const owner = owners.fieldRuntimeOwner()!;
  show(owner, false);
  await press("Open local field workspace");
  for (const step of ["Sample Driver", "Use sample code", "Open Zedur Ozadezu · Sample", "Open field work"])
    await press(step);
  await press("Skip");
  const waiting = "1 report waits on this phone. If you sign out, it goes out after your next sign-in here.";
  await press("Account and connection");
  await button("Sign out");
  expect(screen.queryByText(waiting)).toBeNull();
  await press("Open field work");
  await press("Simulate offline");
  await act(() => saveReport(owner.runtime, 0, { photos: 0 }));
  await press("Disable offline access and lock");
  await press("Lock");
  await screen.findByText(waiting);
});

test("a driver without signal leaves the saved work for the account, and finds the way back", async () => {
  const workspace = await createConnectedWorkspace();
  const owner = workspace.startField();
  show(owner, true);
  await button("Sign in");
  await act(() => owner.runtime.account.signin("email", "ana@office.ph", PASSWORD));
  await press("Skip");

  await press("Sync saved reports and review results");
  await screen.findByText(/^Queue checked/);
  workspace.hasSignal = false;
  await press("Sync saved reports and review results");
  await screen.findByText(/^No answer now\. Trips as of /);
  expect(screen.queryByText(/^Queue checked/)).toBeNull();
  act(() => workspace.phone.moveTo("background"));
  screen.getByRole("heading", { name: "Your account" });
  act(() => workspace.phone.moveTo("foreground"));
  await press("Account and connection");
  await screen.findByText("Unable to check the saved session. Your field reports remain on this phone.");
  // Only the way back to the trips looks like the next step.
  const look = async (name: string) => getComputedStyle(await button(name)).backgroundColor;
  expect(await look("Check session")).toBe(await look("Sign out"));
  expect(await look("Open field work")).not.toBe(await look("Sign out"));
  await press("Open field work");
  await button("Account and connection");
});

test("where only the driver can have saved reports sent, their work says so and leads there", async () => {
  const workspace = await createConnectedWorkspace();
  const owner = workspace.startField();
  const { account, field } = owner.runtime;
  resetGuide(USER, String(membership("driver").company_id));
  show(owner, true);
  await button("Sign in");
  await act(() => account.signin("email", "ana@office.ph", PASSWORD));
  await press("Skip");

  // The token can't be renewed, and the phone's lock was never passed: a password has opened the app.
  workspace.hasSignal = false;
  await act(() => saveReport(owner.runtime));
  act(() => workspace.phone.clock.advance(3_600_000));
  await screen.findByText("Saved on this phone. Unlock Pantrova to send.");
  expect(screen.queryByText(/tried again by itself/)).toBeNull();
  workspace.hasSignal = true;
  await press("Unlock");
  await screen.findByText("All reports uploaded");

  // The password was changed elsewhere.
  workspace.service.endSessions();
  act(() => workspace.phone.clock.advance(3_600_000));
  await act(() => until(account, () => account.getSnapshot().kind === "signed_out"));
  await screen.findByText("Sign in again to send reports and get trips.");
  await act(() => saveReport(owner.runtime, 1));
  await screen.findByText("Saved on this phone. Sign in again to send.");
  act(() => void field.begin(field.getSnapshot().downloads[1]!, "expense", field.getSnapshot().grant!));
  field.edit(field.getSnapshot().draft!, { amount: "250" });
  await press("Sign in");
  await screen.findByText("Please sign in again.");
  await act(() => account.signin("email", "ana@office.ph", PASSWORD));
  // What was being entered is there again.
  expect((await screen.findByLabelText<HTMLInputElement>("Amount (PHP)")).value).toBe("250");
  await act(() => field.discard(field.getSnapshot().draft!));
  await screen.findByText("All reports uploaded");
});

test("a driver whom the company's server lets in no more reads whom to ask, and keeps their reports", async () => {
  const workspace = await createConnectedWorkspace();
  const owner = workspace.startField();
  show(owner, true);
  await button("Sign in");
  await act(() => owner.runtime.account.signin("email", "ana@office.ph", PASSWORD));
  await button("Download current assignments");
  workspace.refusal = "Ask your Owner.";
  await act(() => saveReport(owner.runtime));
  await screen.findByText("Saved on this phone. Ask your Owner.");
  await press("Unlock");
  await screen.findByText("Saved on this phone. Ask your Owner.");
  expect(screen.queryAllByText(/Ask your Owner|to send/)).toHaveLength(1);
  workspace.refusal = "";
  await press("Unlock");
  await screen.findByText("All reports uploaded");
});

import { expect, onTestFinished, test } from "vitest";
import { startBackend } from "../backend/backend";
import { postgresPrograms } from "../backend/postgres-server";
import { addSampleCompany, SAMPLE_CONTACTS, SAMPLE_PASSWORD } from "../backend/sample-company";
import session from "../backend/session.json";
import { openCompany } from "../browser-tests/hosted-office";
import { tripNo } from "../src/ui/kit/trip-words";
import { TRIP } from "../test-support/records/first-plans";
import { createPhone } from "./phone";
import { runApp } from "./run-app";

const FIELD_WORK = "pantrova://field-workspace-preview";

test("the first screen is drawn, a button leads on, and the phone's own leads back", async () => {
  const app = runApp({ phone: createPhone() });
  await app.see("Assigned & draft trips");
  await app.press("Sign in to company field work");
  await app.see("Trips, delivery reports and reviews");
  app.tell("hardwareBackPress", {});
  await app.see("Assigned & draft trips");
  await app.kill();
  expect(app.complaints).toEqual([]);
});

test("a screen reader is sent to each new page, and to what takes a form's place", async () => {
  const app = runApp({ phone: createPhone(), openedBy: FIELD_WORK });
  for (const [button, heard] of [
    ["Open local field workspace", "Field account"],
    ["Sample Driver", "Authenticator check"],
    ["Use sample code", "Choose your company"],
  ] as const) {
    await app.press(button);
    await app.hear(heard);
  }
  for (const name of ["Open Zedur Ozadezu · Sample", "Open field work", "Skip"]) await app.press(name);
  await app.hear("My trips");
  await app.press("Report expense · FIELD-001");
  await app.hear("Report expense");
  await app.fill("Amount (PHP)", "90");
  await app.fill("Expense description", "Toll");
  await app.press("Send report");
  await app.hear("Confirm your report");
  await app.kill();
  expect(app.complaints).toEqual([]);
});

test("a driver's entries and their photo outlast the app, and are sent from an encrypted database", async () => {
  const app = runApp({ phone: createPhone(), openedBy: FIELD_WORK });
  const toWork = ["Open Zedur Ozadezu · Sample", "Open field work"];
  const signIn = ["Open local field workspace", "Sample Driver", "Use sample code", ...toWork, "Skip"];
  for (const name of signIn) await app.press(name);
  await app.press("Report expense · FIELD-001");
  await app.fill("Amount (PHP)", "1250.50");
  await app.fill("Expense description", "Toll to the site");
  await app.press("Attach a made-up proof card");
  await app.see("Private supporting photos · 1");

  const phone = await app.kill();
  let isKeyRead = false;
  const startedAt = Date.now();
  const keyStore = {
    isDiskFull: false,
    /**
     * The key store doesn't answer for two seconds, and fails once more when the key of the driver's database is
     * read.
     */
    answers(question: string) {
      if (Date.now() < startedAt + 2000) return false;
      if (isKeyRead || !/read .*rbshv-bwqjugwzb/.test(question)) return true;
      isKeyRead = true;
      return false;
    },
  };
  const again = runApp({ phone, keyStore, openedBy: FIELD_WORK });
  for (const name of ["Open local field workspace", ...toWork]) await again.press(name);
  await again.see("Private supporting photos · 1");
  expect(await again.entryIn("Amount (PHP)")).toBe("1250.50");
  for (const name of ["Send report", "Save and send", "Report"]) await again.press(name);
  await again.see("Money review: needs review");
  await again.kill();
  expect([app.complaints, again.complaints]).toEqual([[], []]);
});

test.skipIf(!postgresPrograms())(
  "a driver signs in, sends a photo from the camera to the company, and works on without signal",
  async () => {
    const company = await openCompany();
    await company.planFirstTrip();

    const app = runApp({ phone: createPhone(), session, server: company.backend.address });
    await app.press("Driver");
    await app.fill("Phone number or email", SAMPLE_CONTACTS.driver);
    await app.fill("Password", SAMPLE_PASSWORD);
    for (const name of ["Sign in", "Skip", `Report delivery · ${tripNo(TRIP)}`]) await app.press(name);
    await app.fill("Receiver name", "J. Santos");
    // The phone asks for the app's lock by itself when the camera is closed.
    await app.press("Take photo");
    await app.see("Private supporting photos · 1");
    for (const name of ["Send report", "Save and send", "Report"]) await app.press(name);
    await app.see("Uploaded · Needs review");
    await app.press("My trips");
    await app.see("Connected. Saved reports send by themselves.");
    await app.seeChange(app.sleepAndWake);
    await app.see("Connected. Saved reports send by themselves.");
    app.loseSignal();
    await app.see("Saved on this phone. Sends by itself when signal returns.");

    const withoutSignal = runApp({ phone: await app.kill(), session });
    await withoutSignal.see("Saved on this phone. Sends by itself when signal returns.");
    await withoutSignal.press("Report");
    await withoutSignal.see("Uploaded · Needs review");
    await withoutSignal.kill();
    expect([app.complaints, withoutSignal.complaints]).toEqual([[], []]);
  },
);

test.each([
  ["Android 9, in a dead spot", 28, false],
  ["Android 16, in a dead spot", 36, false],
  ["Android 16, where it has just lost its connection", 36, true],
])("a sign-in without a connection is not sent, and can be repeated: %s", async (_case, version, isLost) => {
  const server = isLost ? { server: "http://localhost" } : {};
  const app = runApp({ phone: createPhone(), session, version, ...server });
  await app.press("Driver");
  if (isLost) app.loseSignal();
  await app.fill("Phone number or email", "0917 123 4567");
  for (let time = 1; time <= 2; time += 1) {
    await app.fill("Password", SAMPLE_PASSWORD);
    await app.press("Sign in");
    await app.see("No signal, so nothing was sent. Try again when this phone is connected.");
  }
  await app.kill();
  expect(app.complaints).toEqual([]);
});

test("the office signs in with Google, and is asked for the phone's lock again when it left too early to see it", async () => {
  const backend = await startBackend();
  onTestFinished(backend.close);
  await addSampleCompany(backend);
  const app = runApp({
    phone: createPhone(),
    session: { ...session, googleWebClientId: "pantrova" },
    server: backend.address,
    googleToken: await backend.google.idToken(SAMPLE_CONTACTS.office),
  });
  await app.press("Continue with Google");
  await app.see("Sample Hauling Company");
  await app.see("Dispatch");

  app.moveTo("background");
  await app.see("Unlock");
  // The app asks for the phone's lock when the user comes back, but they have left again before it can be shown.
  app.moveTo("active");
  app.moveTo("background");
  await app.see("Checking securely…");
  app.moveTo("active");
  await app.press("Unlock");
  await app.see("Dispatch");
  await app.kill();
  expect(app.complaints).toEqual([]);
});

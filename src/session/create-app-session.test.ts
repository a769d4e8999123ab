/*
 * Checks how a sign-in is put together for a connected and for a preview build. `ports` rests both
 * on a phone in memory and notes each audience a vault is asked for. The connected tests stop at
 * construction, where wrong settings must already throw; the preview test goes on from a restore
 * through password and code to the list of companies.
 */
import { expect, test, vi } from "vitest";
import { createMemoryPhone } from "../../test-support/phone/phone";
import { createConnectedSession, createPreviewSession, type AppSessionPorts } from "./create-app-session";
import { createDeviceKeep } from "./device-keep";
import { createSessionVault } from "./session-vault";
import type { SessionSettings } from "./settings";

const settings: SessionSettings = {
  enabled: true,
  authUrl: "https://project1.supabase.co/",
  apiOrigin: "https://api.pantrova.test",
  publishableKey: "sb_publishable_1",
  driverSetupUrl: "https://project1.supabase.co/functions/v1/driver-setup",
};

function ports() {
  const { secureStore: store, deviceLock: lock, network, crypto } = createMemoryPhone();
  const audiences: string[] = [];
  const made: AppSessionPorts = {
    vault(audience) {
      audiences.push(audience);
      return createSessionVault(store, "session", audience);
    },
    keep: (audience) => createDeviceKeep({ store, lock, audience }),
    fetcher: vi.fn<AppSessionPorts["fetcher"]>(),
    network,
    newRequestId: crypto.randomUuid,
    google: { configure() {}, requireServices: vi.fn(), signIn: vi.fn(), signOut: vi.fn() },
  };
  return { audiences, ports: made };
}

// The first two rows hold a second fault as well, so the message also shows the order: the sign-in
// service is built first, then what uses the app API, then the account setup.
test.each<[string, Partial<Record<keyof SessionSettings, unknown>>, string]>([
  [
    "the sign-in service",
    { authUrl: "https://example.com/", apiOrigin: "http://x" },
    "Invalid Auth configuration",
  ],
  [
    "the app API",
    { apiOrigin: "http://api.pantrova.test", driverSetupUrl: "" },
    "A secure API origin is required",
  ],
  ["the account setup", { driverSetupUrl: "" }, "Invalid driver setup configuration"],
])("a connected build says at once that %s is wrongly set", (_, fault, message) => {
  expect(() => createConnectedSession({ ...settings, ...fault } as SessionSettings, ports().ports)).toThrow(
    message,
  );
});

test("a connected build offers Google where it has a client id and the phone has accounts", () => {
  const { ports: phone, audiences } = ports();
  const googleWebClientId = "client";
  expect(createConnectedSession({ ...settings, googleWebClientId }, phone).googleIdToken).toBeDefined();
  expect(createConnectedSession(settings, phone).googleIdToken).toBeUndefined();
  const browser = { ...phone, google: undefined };
  expect(createConnectedSession({ ...settings, googleWebClientId }, browser).googleIdToken).toBeUndefined();
  // The audience takes the address as it is set, with its closing slash, so another spelling would
  // name another audience.
  expect(audiences[0]).toBe("https://project1.supabase.co/|https://api.pantrova.test");
});

test("a preview build signs its one owner in, and sends nothing", async () => {
  const { ports: phone, audiences } = ports();
  const session = createPreviewSession({ authenticatorCode: "112233" }, phone);
  const { sessionController } = session;
  await sessionController.restore();
  await sessionController.signin("email", "any@one.ph", "anything");
  // After the password alone the access is still signed out; the sample company is listed only
  // once a token can be had.
  expect(sessionController.access.getSnapshot().kind).toBe("signed_out");
  await sessionController.verify("112233");
  expect(sessionController.access.getSnapshot()).toMatchObject({
    kind: "choose_company",
    companies: [{ companyName: "Sample Hauling Company", role: "owner" }],
  });
  expect([session.passwordReset, session.googleIdToken]).toEqual([undefined, undefined]);
  // Without a "|" this cannot equal the audience of a connected build, so neither finds a sign-in
  // kept under the other's.
  expect(audiences[0]).toMatch(/^pantrova-[^|]+-v1$/);
  expect(phone.fetcher).not.toHaveBeenCalled();
});

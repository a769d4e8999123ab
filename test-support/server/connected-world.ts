/*
 * Joins a running backend and a phone in memory, so that a test can go through the real sign-in.
 * Both use the phone's clock, and what the app keeps lies in the phone's secure store. `start` can
 * therefore be called again to get a new app over what an earlier one left there, and `enter`
 * takes such an app from sign-in to the chosen company.
 */
import type { Account } from "../../backend/accounts";
import { authenticatorCode } from "../../backend/authenticator";
import { startBackend } from "../../backend/backend";
import { addSampleCompany, SAMPLE_PASSWORD } from "../../backend/sample-company";
import session from "../../backend/session.json";
import { createConnectedSession } from "../../src/session/create-app-session";
import { createDeviceKeep } from "../../src/session/device-keep";
import type { SessionController } from "../../src/session/session-controller";
import { createSessionVault } from "../../src/session/session-vault";
import { createMemoryPhone } from "../phone/phone";

export type ConnectedWorld = Awaited<ReturnType<typeof createConnectedWorld>>;

/** The backend with its sample company, and a phone with the connected app. */
export async function createConnectedWorld() {
  const phone = createMemoryPhone();
  phone.enrolLock("credential");
  const { secureStore: store, deviceLock: lock, network, clock } = phone;
  const backend = await startBackend({ now: clock.now });
  const sample = await addSampleCompany(backend);

  return {
    phone,
    backend,
    sample,
    /** The app after a new start. */
    start: () =>
      createConnectedSession(session, {
        // The vault is made anew for each app, but over the same store, so a saved session
        // outlives a restart.
        vault: (audience) => createSessionVault(store, "session", audience),
        keep: (audience) => createDeviceKeep({ store, lock, audience }),
        fetcher: backend.fetcher,
        network,
        newRequestId: () => globalThis.crypto.randomUUID(),
        google: undefined,
        now: clock.now,
      }),
    /** Signs in with the authenticator, and chooses the sample company. */
    async enter(app: SessionController, { contact, factors }: Account) {
      await app.signin("email", contact, SAMPLE_PASSWORD);
      // A sign-in that is already "ready" has not asked for a code. Stepping up makes it ask, so
      // that the code below has its place in both cases.
      if (app.getSnapshot().kind === "ready") app.stepUp();
      // The code depends on the time. It is made from the clock that the backend also reads, so
      // moving the phone's clock does not part them.
      await app.verify(authenticatorCode(factors[0]!.secret, clock.now()));
      await app.access.select(sample.company.id);
      // Stops here with a plain message; otherwise a failed sign-in would show only later, as some
      // odd failure in the test.
      if (app.access.getSnapshot().kind !== "ready")
        throw new Error("The sign-in did not reach the company.");
    },
  };
}

import { onTestFinished } from "vitest";
import type { Account } from "../backend/accounts";
import { authenticatorCode } from "../backend/authenticator";
import { SAMPLE_PASSWORD } from "../backend/sample-company";
import session from "../backend/session.json";
import type { Fetcher } from "../src/app-api/http-request";
import { createFieldEvidence } from "../src/field/create-field-evidence";
import { createConnectedFieldWorkspace } from "../src/field/runtime/connected-field-workspace";
import { createRuntimeOwner } from "../src/field/runtime/runtime-owner";
import { createHttpAccessGateway } from "../src/session/access-gateway";
import { createConnectedSession } from "../src/session/create-app-session";
import { createDeviceKeep } from "../src/session/device-keep";
import { createSessionVault } from "../src/session/session-vault";
import { openFieldPhone } from "../test-support/phone/field-phone";
import { createMemoryPhone } from "../test-support/phone/phone";
import { until } from "../test-support/until";
import type { HostedCompany } from "./hosted-company";

/** A phone with the connected app as it is released, on which somebody of the company has signed in. */
export async function openConnectedPhone(
  company: HostedCompany,
  { contact, factors }: Account,
  number: number,
) {
  const { backend, clock, companyId } = company;
  const phone = createMemoryPhone({ number, clock });
  phone.enrolLock("credential");
  const { secureStore, deviceLock: lock, network, crypto } = phone;
  /** The services that the phone asked, in order. */
  const asked: string[] = [];
  const fetcher: Fetcher = (address, init) => {
    asked.push(new URL(address).pathname.split("/")[1]!);
    return backend.fetcher(address, init);
  };
  const { sessionController } = createConnectedSession(session, {
    vault: (audience) => createSessionVault(secureStore, "session", audience),
    keep: (audience) => createDeviceKeep({ store: secureStore, lock, audience }),
    fetcher,
    network,
    newRequestId: crypto.randomUuid,
    google: undefined,
    now: clock.now,
  });
  const owners = createRuntimeOwner({
    appEvents: phone.appEvents,
    isPreview: false,
    open: () =>
      createConnectedFieldWorkspace({
        origin: session.authUrl,
        publishableKey: session.publishableKey,
        account: sessionController,
        store: openFieldPhone().store,
        digest: crypto.sha256,
        newId: crypto.randomUuid,
        evidence: createFieldEvidence(phone),
        fetcher,
        companies: (token) =>
          createHttpAccessGateway({
            origin: session.apiOrigin,
            getToken: async () => token,
            fetcher,
          }).listCompanies(),
        setErrorSink: () => () => {},
        network,
        clock,
      }),
  });
  onTestFinished(owners.resetFieldRuntimeOwner);
  const { runtime } = owners.fieldRuntimeOwner(true)!;
  const { account } = runtime;
  await runtime.initialize();
  await account.restore();
  await account.signin(contact.startsWith("+") ? "phone" : "email", contact, SAMPLE_PASSWORD);
  const [factor] = factors;
  if (factor && account.getSnapshot().kind === "ready") account.stepUp();
  if (factor) await account.verify(authenticatorCode(factor.secret, clock.now()));
  await account.access.select(companyId);
  const lease = await until(runtime.session, runtime.session.getSnapshot);
  return { asked, lease, runtime };
}

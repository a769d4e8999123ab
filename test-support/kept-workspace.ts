import { createFieldEvidence } from "../src/field/create-field-evidence";
import { createFieldRuntime } from "../src/field/runtime/field-runtime";
import { createRuntimeOwner } from "../src/field/runtime/runtime-owner";
import { FieldError } from "../src/field-protocol/field-error";
import { createCompanySessionBridge, createWorkspaceAvailability } from "../src/session/company-session";
import { SessionFailure } from "../src/session/session-records";
import { downloaded, openFieldPhone } from "./field-phone";
import { USER } from "./session";
import { createSignInWorld, membership } from "./sign-in";

export type KeptWorkspace = ReturnType<typeof createKeptWorkspace>;

/**
 * Field work of a driver whose sign-in the phone keeps behind its own lock, as in connected builds. Of the
 * company's server there is only the list of trips.
 */
export function createKeptWorkspace() {
  const world = createSignInWorld();
  const { phone, service } = world;
  const { store } = openFieldPhone();
  const refused = () => Promise.reject(new FieldError("forbidden"));
  service.memberships = [membership("driver")];
  service.onWay = () => {
    if (!workspace.hasSignal) throw new SessionFailure("unknown");
  };

  const workspace = {
    ...world,
    hasSignal: true,
    /** How often the driver's trips were asked for. */
    downloads: 0,

    /** A run of the app, on what the last one left. */
    startField() {
      const availability = createWorkspaceAvailability();
      const account = world.start();
      const owners = createRuntimeOwner({
        appEvents: phone.appEvents,
        isPreview: false,
        open: () =>
          createFieldRuntime({
            account,
            availability,
            session: createCompanySessionBridge(account, availability, phone.clock),
            store,
            evidence: createFieldEvidence(phone),
            service: {
              async download(companyId) {
                workspace.downloads += 1;
                if (!workspace.hasSignal) throw new FieldError("unavailable");
                return [{ ...downloaded(workspace.downloads, "trip-1"), companyId, userId: USER }];
              },
              inbox: async () => [],
              intake: refused,
              review: refused,
              openProof: refused,
              clearProofReads() {},
            },
            finance: { outcomes: refused, openProof: refused, clearProofReads() {} } as never,
            billing: { send: refused },
            billingReads: { context: refused, preview: refused, directory: refused },
            moneyReaders: {
              cost: { read: refused },
              money: { read: refused },
              context: { read: refused },
              financial: { read: refused },
              directory: refused,
              companyMoney: refused,
            },
            journals: store,
            dispatchService: {} as never,
            call: (_, work) => work(),
            send: refused,
            digest: phone.crypto.sha256,
            newFieldId: phone.crypto.randomUuid,
            clock: phone.clock,
            isConnected: true,
            initialize: store.initialize,
          }),
      });
      return owners.fieldRuntimeOwner(true)!;
    },
  };
  return workspace;
}

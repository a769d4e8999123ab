import { systemTimers, type TimerPorts } from "../../basics/expiry-timer";
import type { ErrorSink } from "../../error-reporting/error-reporter";
import type { Digest } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import { createHostedFieldClient, type HostedFieldOptions } from "../../field-protocol/hosted/hosted-client";
import type { FieldIntake } from "../../field-protocol/intake";
import type { Network } from "../../platform/ports";
import { createCompanySessionBridge } from "../../session/company-session";
import type { SessionController } from "../../session/session-controller";
import { sessionFromToken } from "../../session/session-token";
import { createWorkspaceAvailability } from "../../session/workspace-availability";
import type { FieldEvidence } from "../create-field-evidence";
import type { DeviceStore } from "../device-store-port";
import { requireFieldLease } from "../office/field-lease";
import { createFieldBillingReads, createFieldBillingService } from "../services/billing-service";
import { createFieldDispatchService, type DispatchLeasePort } from "../services/dispatch-service";
import { createFieldFinancialReaders, createFieldFinancialService } from "../services/financial-service";
import { createConnectedCalls, type ConnectedCallPorts } from "./connected-calls";
import { createFieldRuntime, type FieldRuntime } from "./field-runtime";
import { createReportSender } from "./report-sender";
import type { RuntimeFinance, RuntimeMoneyReaders } from "./runtime-money";

export interface ConnectedFieldWorkspaceOptions
  extends Omit<HostedFieldOptions, "lease">, Pick<ConnectedCallPorts, "companies"> {
  /** The app's own sign-in, which its other screens share. */
  account: SessionController;
  store: DeviceStore;
  digest: Digest;
  /** A new random UUID. */
  newId(): string;
  evidence: FieldEvidence;
  /** Sends uncaught errors from now on. Returns what ends that. */
  setErrorSink(sink: ErrorSink): () => void;
  network: Pick<Network, "onChange">;
  clock?: TimerPorts;
}

/** The operations that the hosted client must have for a service. Their answers are passed on unchecked. */
type OperationsOf<Service> = Record<keyof Omit<Service, "arm">, unknown>;

/**
 * Field work of a real company. Its server is hosted, and the phone keeps its users' work until the server has
 * it.
 */
export function createConnectedFieldWorkspace(options: ConnectedFieldWorkspaceOptions): FieldRuntime {
  const { store, digest, newId, evidence, clock = systemTimers } = options;
  const { now } = clock;
  const availability = createWorkspaceAvailability();

  const account: SessionController = {
    ...options.account,
    signin(...credentials) {
      // A report in hand belongs to its driver. If somebody else opens field work next, it is dropped.
      runtime.field.lock();
      return options.account.signin(...credentials);
    },
    async signout() {
      const userId = await userToSignOut();
      await options.account.signout(() => {
        lastUserId = null;
        // When the phone can't store the end of offline work, field work says so and stays locked. The
        // sign-in still ends.
        return runtime.field.signout(userId).catch(() => {});
      });
    },
  };
  const session = createCompanySessionBridge(account, availability, clock);

  /** Who last worked here. When a user signs out of a locked session, its lease has already ended. */
  let lastUserId: string | null = null;
  const stopWatching = session.subscribe(() => {
    const lease = session.getSnapshot();
    // The server may let the user in again. If not, it says so at the next question.
    if (lease && runtime.field.getSnapshot().keptOut) runtime.field.tell("");
    lastUserId = lease?.userId ?? lastUserId;
  });

  async function userToSignOut(): Promise<string | null> {
    const knownUserId = account.openedUserId() ?? lastUserId;
    if (knownUserId !== null) return knownUserId;
    try {
      return sessionFromToken(await account.getToken()).userId;
    } catch {
      return null;
    }
  }

  const hosted = createHostedFieldClient({ ...options, lease: session.getSnapshot });

  /**
   * The member whose answers the client remembers: also while the phone is locked, but not for another user or
   * after a loss of access.
   */
  let reader = "";
  function forgetForOthers() {
    const lease = session.getSnapshot();
    const next = lease ? [lease.companyId, lease.userId, lease.role, lease.aal].join() : reader;
    const hasLeft =
      account.getSnapshot().kind === "signed_out" || account.access.getSnapshot().kind === "no_access";
    if (hasLeft || next !== reader) hosted.forget();
    reader = next;
  }
  const stopForgetting = [session, account, account.access].map((source) =>
    source.subscribe(forgetForOthers),
  );
  const stopReporting = options.setErrorSink(async (report) => {
    if (session.getSnapshot()) await hosted.reportError(report);
  });
  const leases: DispatchLeasePort = {
    capture() {
      const lease = session.getSnapshot();
      ensure(lease, "forbidden");
      requireFieldLease(lease, now());
      return lease;
    },
    check: (lease) => ensure(session.getSnapshot() === lease, "forbidden"),
  };

  const runtime = createFieldRuntime({
    account,
    session,
    availability,
    store,
    evidence,
    // Answers are checked where they are used or stored.
    service: hosted.intake satisfies OperationsOf<FieldIntake> as FieldIntake,
    finance: createFieldFinancialService({
      store,
      session,
      server: hosted.financial,
    }) satisfies OperationsOf<RuntimeFinance> as RuntimeFinance,
    billing: createFieldBillingService({ store, server: hosted.billing }),
    billingReads: createFieldBillingReads({ store, session, server: hosted.billingReads }),
    moneyReaders: createFieldFinancialReaders({
      store,
      session,
      server: hosted.readers,
    }) satisfies OperationsOf<RuntimeMoneyReaders> as RuntimeMoneyReaders,
    journals: store,
    dispatchService: createFieldDispatchService({
      store: { dispatch: store.dispatch, financial: store },
      server: hosted.dispatch,
      lease: leases,
      now,
    }),
    call: createConnectedCalls({
      session,
      companies: options.companies,
      // If this fails, field work itself says so and stays locked.
      onCompanyGone({ userId }) {
        hosted.forget();
        return runtime.field.signout(userId).catch(() => {});
      },
      onRefused({ token }, hasEnded, why) {
        // The refused question is asked again under the renewed lease.
        if (hasEnded && account.distrust(token)) void session.refresh();
        else {
          account.lock();
          if (why !== undefined) runtime.field.tell(why);
        }
      },
    }),
    transport: createReportSender({ session, hosted, evidence }),
    digest,
    newFieldId: newId,
    clock,
    isConnected: true,
    onConnection: (listener) =>
      options.network.onChange((isOffline) => {
        if (!isOffline) listener();
      }),
    initialize: store.initialize,
  });

  return {
    ...runtime,
    dispose() {
      stopReporting();
      stopWatching();
      for (const stop of stopForgetting) stop();
      runtime.dispose();
    },
  };
}

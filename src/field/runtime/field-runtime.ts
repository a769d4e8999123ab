import { startInterval } from "../../basics/expiry-timer";
import type { Digest } from "../../field-protocol/checks";
import { GRANT_LIFETIME_MS } from "../../field-protocol/download";
import type { FieldInboxRow, FieldIntake } from "../../field-protocol/intake";
import type { FieldTransport } from "../../field-protocol/synchronizer";
import type { CompanyMoneyReply } from "../../field-server/money/company-money";
import type { SyntheticFault } from "../../field-server/ports";
import type { CompanySessionBridge, CompanySessionLease } from "../../session/company-session";
import type { SessionController } from "../../session/session-controller";
import type { WorkspaceAvailability } from "../../session/workspace-availability";
import type { FieldControllerPorts } from "../controller/controller-core";
import { createFieldController, type FieldController } from "../controller/field-controller";
import type { FieldEvidence } from "../create-field-evidence";
import { createFieldFinancialStatus, type FieldFinancialStatus } from "../financial-status";
import { createFieldDispatchController, type FieldDispatchController } from "../office/dispatch-controller";
import { createFieldReviewController, type FieldReviewController } from "../office/review-controller";
import type { OfficeDirectory, OfficeDispatchService } from "../services/dispatch-service";
import {
  createFieldSyncCoordinator,
  keepTrying,
  type FieldSyncCoordinator,
  type OnConnection,
} from "../sync-coordinator";
import { keepReading } from "../trip-reading";
import { openingProof, throughCalls } from "./field-calls";
import { createRuntimeMoney, type RuntimeMoney, type RuntimeMoneyParts } from "./runtime-money";

/** All that the screens of field work need, in one object for a whole run of the app. */
export interface FieldRuntime extends RuntimeMoney {
  account: SessionController;
  /** Who acts now, in which company. */
  session: CompanySessionBridge;
  availability: WorkspaceAvailability;
  /** The driver's work. */
  field: FieldController;
  /** The photos of this phone's reports. */
  evidence: FieldEvidence;
  /** How the office approves drivers' reports. */
  review: FieldReviewController;
  service: FieldIntake;
  /** What became of the money that the driver reported. */
  financialStatus: FieldFinancialStatus;
  /** Sends the driver's saved reports by itself. */
  sync: FieldSyncCoordinator;
  /** Tells of each connection that the phone gets: unanswered questions can then be asked again. */
  onConnection: OnConnection;
  /** How the office changes its setup list and its trips. */
  dispatch: FieldDispatchController;
  dispatchService: RuntimeDispatchService;
  newFieldId(): string;
  /** Prepares what the phone stores. Nothing else works before. */
  initialize(): Promise<void>;
  /** Only in preview builds: the next report or review that is posted meets this fault. */
  arm?(fault: SyntheticFault): void;
  /** Only in preview builds: what a sample company is called. */
  sampleName?(companyId: string): string | undefined;
  /** Hides everything, the sign-in included. */
  lock(): void;
  /** Hides field work. The office stays signed in for its other screens. */
  leaveField(): void;
  /** What the office's home screen reads. */
  today: {
    directory(): Promise<OfficeDirectory>;
    inbox(companyId: string, token: string): Promise<readonly FieldInboxRow[]>;
    /** Only `pending` while a money request of the reader's own is open, because it may change every balance. */
    money(): Promise<CompanyMoneyReply | { pending: true }>;
  };
  /**
   * Ends the driver's leave to work offline on this phone, and hides the sign-in. Rejects when the phone
   * could not store that.
   */
  signoutOffline(userId: string): Promise<void>;
  /** For good. */
  dispose(): void;
}

export interface RuntimeDispatchService extends OfficeDispatchService {
  /** Only in preview builds: the next change that is posted meets this fault. */
  arm?(fault: SyntheticFault): void;
}

/** What differs between a workspace on this device alone and one over the company's server. */
export interface FieldRuntimeParts
  extends
    Pick<
      FieldRuntime,
      | "account"
      | "session"
      | "availability"
      | "evidence"
      | "onConnection"
      | "initialize"
      | "arm"
      | "sampleName"
    >,
    Omit<RuntimeMoneyParts, "session"> {
  store: FieldControllerPorts["store"] & Parameters<typeof createFieldReviewController>[0];
  service: FieldIntake;
  dispatchService: RuntimeDispatchService;
  /** Sends a driver's reports. Each sending goes through `call`. */
  transport: FieldTransport;
  digest: Digest;
  isConnected: boolean;
}

export function createFieldRuntime(parts: FieldRuntimeParts): FieldRuntime {
  const {
    account,
    session,
    availability,
    store,
    service,
    call,
    clock,
    newFieldId,
    isConnected,
    onConnection,
  } = parts;
  const { now } = clock;

  const field = createFieldController(
    {
      store,
      digest: parts.digest,
      id: newFieldId,
      now,
      lease: session.getSnapshot,
      download: ({ companyId }, token) => call("result", () => service.download(companyId, token)),
      fates: ({ companyId, token }, tripIds) =>
        call("result", () => service.fates(companyId, token, tripIds)),
      verify: parts.evidence.verifyFieldEvidence,
      transport: {
        ...parts.transport,
        send: (wire, token, mode) => call(mode, () => parts.transport.send(wire, token, mode)),
      },
    },
    GRANT_LIFETIME_MS,
    isConnected,
  );
  const stopExpiring = startInterval(field.expire, 1000, clock);

  const inbox: FieldIntake["inbox"] = (...company) => call("result", () => service.inbox(...company));
  const review = createFieldReviewController(
    store,
    {
      inbox,
      review: (token, original, mode) => call(mode, () => service.review(token, original, mode)),
      seeTo: (...report) => call("result", () => service.seeTo(...report)),
    },
    session.getSnapshot,
    newFieldId,
    now,
  );
  const money = createRuntimeMoney(parts);
  const { finance } = money;
  const dispatchService = throughCalls(parts.dispatchService, call);
  const dispatch = createFieldDispatchController(dispatchService, session, newFieldId, now, isConnected);

  /** Clears what the office has read: it is never shown under another lease. */
  function clearOffice() {
    review.clear();
    dispatch.clear();
    service.clearProofReads();
    finance.clearProofReads();
  }

  const unsubscribes = [
    account.access.subscribe(() => {
      const access = account.access.getSnapshot();
      const { grant } = field.getSnapshot();
      // Each unlock of the phone leads through the choice of a company. So the report in hand isn't forgotten
      // here, and work that the phone's lock has opened meanwhile stays open.
      if (access.kind === "choose_company" && account.openedUserId() === null) field.lock();
      if (access.kind === "ready" && grant && grant.companyId !== access.company.companyId) field.lock(true);
    }),
    session.subscribe(clearOffice),
  ];
  const financialStatus = createFieldFinancialStatus(field, session, finance.outcomes, isConnected);
  const sync = createFieldSyncCoordinator(field, session, financialStatus.refresh, now);
  const stopTrying = keepTrying(field, clock, onConnection);
  const stopReading = keepReading(field, session, clock, onConnection);

  /** Tries again at once what has failed before. */
  function syncNow() {
    field.hurry();
    void field.read();
    return sync.syncNow();
  }

  function hide() {
    field.lock();
    clearOffice();
  }

  return {
    account,
    session,
    availability,
    field,
    evidence: parts.evidence,
    review,
    service: { ...service, openProof: openingProof(service, call) },
    ...money,
    financialStatus,
    sync: { ...sync, syncNow },
    onConnection,
    dispatch,
    dispatchService,
    newFieldId,
    initialize: parts.initialize,
    ...(parts.arm && { arm: parts.arm }),
    ...(parts.sampleName && { sampleName: parts.sampleName }),

    lock() {
      hide();
      account.lock();
    },
    leaveField() {
      const isOffice = isOfficeLease(session.getSnapshot());
      hide();
      if (!isOffice) account.lock();
    },
    today: {
      directory: dispatchService.directory,
      inbox,
      money: () => call("result", parts.moneyReaders.companyMoney),
    },
    async signoutOffline(userId) {
      await field.signout(userId);
      account.lock();
    },
    dispose() {
      stopTrying();
      stopReading();
      sync.dispose();
      financialStatus.dispose();
      stopExpiring();
      for (const unsubscribe of unsubscribes) unsubscribe();
      field.lock(true);
      clearOffice();
      account.lock();
      session.dispose();
    },
  };
}

function isOfficeLease(lease: CompanySessionLease | null): boolean {
  return lease?.role === "owner" || lease?.role === "office";
}

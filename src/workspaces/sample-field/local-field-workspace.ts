import { systemTimers, type TimerPorts } from "../../basics/expiry-timer";
import type { Digest } from "../../field-protocol/checks";
import { FieldError } from "../../field-protocol/field-error";
import { createFieldIntake } from "../../field-protocol/intake";
import type { ReadProof, VerifyEvidence } from "../../field-protocol/server-ports";
import { UnreadableEvidence } from "../../field-protocol/synchronizer";
import type { AuthorizeMember } from "../../field-server/ports";
import type { FieldEvidence } from "../../field/create-field-evidence";
import { createFieldRuntime, type FieldRuntime } from "../../field/runtime/field-runtime";
import { createPreviewDispatchService } from "../../field/services/preview-dispatch-service";
import {
  createPreviewBillingReads,
  createPreviewBillingService,
  createPreviewFinancialReaders,
  createPreviewFinancialService,
} from "../../field/services/preview-money-services";
import { createCompanySessionBridge } from "../../session/company-session";
import { createSessionController } from "../../session/session-controller";
import { SessionFailure } from "../../session/session-failure";
import type { SessionPort, SessionVault } from "../../session/session-records";
import { sessionFromToken } from "../../session/session-token";
import { createWorkspaceAvailability } from "../../session/workspace-availability";
import { workspaceCompanies } from "../sample-company/accounts";
import { createCompanyGuard } from "../sample-company/company-guard";
import { fieldAudience, initialFieldState } from "../sample-company/field-work";
import type { LocalCompanyAuthority } from "../sample-company/local-authority";
import { createLocalVault } from "../sample-company/local-vault";
import { createLocalCalls } from "./local-calls";
import type { FieldStorage } from "./store/create-field-storage";

export interface LocalFieldWorkspaceOptions {
  store: FieldStorage;
  /** Signs in the sample accounts, for `fieldAudience`. */
  authority: LocalCompanyAuthority;
  vault: SessionVault;
  digest: Digest;
  /** A new random UUID. */
  newId(): string;
  /** The photos on this phone. The server reads them here as well, since it runs on the same phone. */
  evidence: FieldEvidence;
  clock?: TimerPorts;
}

/** Field work of the sample companies: their whole server runs on this device, over the phone's own database. */
export function createLocalFieldWorkspace(options: LocalFieldWorkspaceOptions): FieldRuntime {
  const { store, authority, vault, digest, newId, evidence, clock = systemTimers } = options;
  const { now } = clock;
  const availability = createWorkspaceAvailability();

  function isReachable() {
    const { foreground, online } = availability.getSnapshot();
    return foreground && online;
  }
  /** Makes a call fail without signal, although the server runs on this phone. */
  const overNetwork =
    <Values extends unknown[], Answer>(ask: (...values: Values) => Promise<Answer>) =>
    async (...values: Values) => {
      if (!isReachable()) throw new SessionFailure("unknown");
      return ask(...values);
    };

  const { port } = authority;
  const auth: SessionPort = {
    async signin(credentials) {
      // "rejected" is certain: no server was asked, so nothing of this sign-in has to be settled.
      if (!isReachable()) throw new SessionFailure("rejected");
      // A report that is being entered belongs to its driver, and is dropped when somebody else opens field work.
      runtime.field.lock();
      return port.signin(credentials);
    },
    inspect: overNetwork(port.inspect),
    challenge: overNetwork(port.challenge),
    verify: overNetwork(port.verify),
    async logout(session) {
      // When the phone can't store the end of offline work, field work says so and stays locked. The
      // sign-in still ends: its record would wait for this answer in every later run of the app.
      await runtime.field.signout(session.userId).catch(() => {});
      clearProofReads();
      await port.logout(session);
    },
  };
  const account = createSessionController({
    audience: fieldAudience,
    vault: createLocalVault(vault),
    auth,
    access: (getToken) => ({
      listCompanies: overNetwork(async () => {
        const token = await getToken();
        if (!token) return [];
        const companies = authority.companies(token);
        if (companies.length === 0) await runtime.field.signout(sessionFromToken(token).userId);
        return companies;
      }),
    }),
    now: () => Math.floor(now() / 1000),
  });
  const session = createCompanySessionBridge(account, availability, clock);

  const authorize: AuthorizeMember = (token, companyId) => {
    try {
      if (isReachable()) return authority.authorize(token, companyId);
    } catch {
      // Every refusal of the authority is a "forbidden" here.
    }
    throw new FieldError("forbidden");
  };
  /**
   * Another phone would have sent the photos along with its report. If one can't be read here, only that report waits.
   */
  const verify: VerifyEvidence = async (author, reportId, photos) => {
    try {
      await evidence.verifyFieldEvidence(author, reportId, photos);
    } catch {
      throw new UnreadableEvidence();
    }
  };
  const readProof: ReadProof = (author, reportId, photo) =>
    evidence.fieldEvidence(author, reportId).verify(photo);
  const server = store.server(authorize, () => new Date(now()).toISOString());
  const intake = createFieldIntake(server, digest, verify, newId, readProof);
  const deps = {
    store,
    server,
    session,
    guard: createCompanyGuard(session, authority, now),
    digest,
    verify,
    readProof,
    driver: authority.driver,
    drivers: authority.drivers,
    authorize,
    now,
  };
  const moneyDeps = { ...deps, store: store.financial };
  const finance = createPreviewFinancialService(moneyDeps);

  /** The next user has to open the photos again: what another has seen doesn't count for them. */
  function clearProofReads() {
    intake.clearProofReads();
    finance.clearProofReads();
  }

  const { call, arm } = createLocalCalls({
    session,
    authority,
    async onRevoked({ userId }) {
      await runtime.field.signout(userId);
      account.lock();
      clearProofReads();
    },
  });

  const runtime = createFieldRuntime({
    account,
    session,
    availability,
    store,
    evidence,
    service: intake,
    finance,
    billing: createPreviewBillingService(moneyDeps),
    billingReads: createPreviewBillingReads(moneyDeps),
    moneyReaders: createPreviewFinancialReaders(moneyDeps),
    journals: store.financial,
    dispatchService: createPreviewDispatchService(deps),
    call,
    arm,
    transport: { send: (wire, token, mode) => intake.intake(wire.companyId, token, wire, mode) },
    digest,
    newFieldId: newId,
    clock,
    isConnected: false,
    onConnection: () => () => {},
    sampleName: (companyId) => workspaceCompanies.find(({ id }) => id === companyId)?.name,
    async initialize() {
      const companyIds = workspaceCompanies.map(({ id }) => id);
      await store.initialize(companyIds.map(initialFieldState));
      await store.financial.initialize(companyIds);
    },
  });
  return runtime;
}

/*
 * Wires one company office together from the ports it is given. The sign-in controller comes
 * first, the bridge makes a session of it, and the guard checks that session together with the
 * authority. The operations and the reader both work behind this one guard, and the reader gets
 * its books from the operations. The same clock goes to the sign-in, the bridge, the guard, the
 * operations and the read controllers, so all of them go by one time.
 */
import { systemTimers, type TimerPorts } from "../../basics/expiry-timer";
import type { Digest } from "../../field-protocol/checks";
import {
  createFinancialReadController,
  type FinancialReadController,
} from "../../requests/financial-read-controller";
import type { RetainedScope } from "../../requests/retained-journal";
import { createCompanySessionBridge, type CompanySessionBridge } from "../../session/company-session";
import { createSessionController, type SessionController } from "../../session/session-controller";
import type { SessionVault } from "../../session/session-records";
import {
  createWorkspaceAvailability,
  type WorkspaceAvailability,
} from "../../session/workspace-availability";
import type { EncryptedDatabase } from "../../storage/encrypted-database";
import { createLocalOperations, type LocalOperations } from "../local-operations/local-operations";
import { workspaceCompanies } from "../sample-company/accounts";
import { createCompanyGuard } from "../sample-company/company-guard";
import { companyFixtures } from "../sample-company/fixtures";
import { companyWorkspaceAudience, type LocalCompanyAuthority } from "../sample-company/local-authority";
import { createLocalVault } from "../sample-company/local-vault";
import { COMPANY_WORKSPACE_TABLES } from "./company-database";
import { createCompanyReader } from "./company-reader";

/** The office of a sample company: its sign-in, its money records, and what can be done with them. */
export interface CompanyWorkspaceRuntime extends LocalOperations {
  readonly account: SessionController;
  /** The screen tells here whether it is being looked at. */
  readonly availability: WorkspaceAvailability;
  readonly session: CompanySessionBridge;
  read(scope: RetainedScope): FinancialReadController;
  dispose(): void;
}

export interface CompanyWorkspacePorts {
  database: EncryptedDatabase;
  vault: SessionVault;
  /** Signs in the sample accounts, for `companyWorkspaceAudience`. */
  authority: LocalCompanyAuthority;
  digest: Digest;
  /** A new random UUID. */
  newRequestId(): string;
  clock?: TimerPorts;
}

/**
 * The ids are collected once, when the module loads. What a company consists of is looked up by
 * its id through `of`.
 */
const companies = { ids: workspaceCompanies.map(({ id }) => id), of: companyFixtures };

export function createCompanyWorkspace(ports: CompanyWorkspacePorts): CompanyWorkspaceRuntime {
  const { database, vault, authority, digest, newRequestId, clock = systemTimers } = ports;
  const availability = createWorkspaceAvailability();
  const account = createSessionController({
    audience: companyWorkspaceAudience,
    vault: createLocalVault(vault),
    auth: authority.port,
    access: (getToken) => ({
      async listCompanies() {
        const token = await getToken();
        // Without a token the authority is not asked, and the list is empty instead of an error.
        return token ? authority.companies(token) : [];
      },
    }),
    // The sign-in gets whole seconds, rounded down: a clock at 1,999 gives 1. The guard below gets
    // the same clock undivided, so the two must not be swapped.
    now: () => Math.floor(clock.now() / 1000),
  });
  const session = createCompanySessionBridge(account, availability, clock);
  // `now` is handed over without its clock, so a clock passed in the ports must not rely on `this`
  // in it.
  const guard = createCompanyGuard(session, authority, clock.now);
  // The books are taken out here so that spreading the operations into the runtime does not hand
  // them to the screens.
  const { books, ...operations } = createLocalOperations({
    database,
    tables: COMPANY_WORKSPACE_TABLES,
    companies,
    session,
    guard,
    rules: { requiresAllowedAction: true, offersSplitTrips: false },
    newRequestId,
    clock,
  });
  const reader = createCompanyReader({ books, guard, companies }, digest);

  return {
    ...operations,
    account,
    availability,
    session,
    read: (scope) => createFinancialReadController(scope, reader, session, clock),
    // Locks the account first, then ends the bridge that was built on it. The database stays open,
    // since it came in through the ports and other runtimes may share it.
    dispose() {
      account.lock();
      session.dispose();
    },
  };
}

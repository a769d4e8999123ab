/*
 * Binds the shared retained controller to two kinds of request, each with its own codec and its
 * own session check. The caller supplies the scope, store, sender, session and, if it likes, the
 * clock, and these are passed on unchanged. The check for operations is defined here, and adds a
 * rule on which role may send which command.
 */
import { requireFinancial } from "../money-book/financial-error";
import { isMemberLease, requireFinancialSession } from "../money-book/financial-session";
import type { FinancialReceipt, FinancialRequest } from "../money-book/messages/financial-request";
import {
  maySendOperation,
  type OperationCommand,
  type OperationReceipt,
  type OperationRequest,
} from "../money-book/messages/operation-request";
import type { CompanySessionLease } from "../session/company-session";
import { financialCodec } from "./financial-journal";
import { operationCodec } from "./operation-journal";
import { createRetainedController, type RetainedController } from "./retained-controller";
import type { RetainedJournalStore, RetainedScope, RetainedSender } from "./retained-journal";

export type FinancialController = RetainedController<FinancialRequest, FinancialReceipt>;
export type OperationController = RetainedController<OperationRequest, OperationReceipt>;

/** For requests about customers' money, which workspaces and screens call "billing". */
export function createFinancialController(
  scope: RetainedScope,
  store: RetainedJournalStore<FinancialReceipt>,
  sender: RetainedSender,
  session: () => CompanySessionLease | null,
  now?: () => number,
): FinancialController {
  return createRetainedController(
    financialCodec,
    requireFinancialSession,
    scope,
    store,
    sender,
    session,
    now,
  );
}

/** For requests about trips' costs and drivers' money, which workspaces and screens call "finance". */
export function createOperationController(
  scope: RetainedScope,
  store: RetainedJournalStore<OperationReceipt>,
  sender: RetainedSender,
  session: () => CompanySessionLease | null,
  now?: () => number,
): OperationController {
  return createRetainedController(
    operationCodec,
    requireOperationSession,
    scope,
    store,
    sender,
    session,
    now,
  );
}

/** Drivers send what they report, and nothing else; the office sends the rest. */
function requireOperationSession(
  lease: CompanySessionLease,
  scope: RetainedScope,
  now: number,
  command?: Pick<OperationCommand, "kind">,
): void {
  const { role, online, aal } = lease;
  // Being a member of the scope is not enough: the lease must also be online and at level "aal2",
  // whether or not a command is given.
  requireFinancial(isMemberLease(lease, scope, now) && online && aal === "aal2", "forbidden");
  // Without a command the role is not judged, so a member can pass whose role may not send a given
  // kind.
  if (!command) return;
  // For the kind "submit" both conditions count, so the role "office" is refused whatever
  // `maySendOperation` answers. For other kinds the second condition holds, and `maySendOperation`
  // decides alone.
  requireFinancial(
    maySendOperation(role, command.kind) && (command.kind !== "submit" || role === "driver"),
    "forbidden",
  );
}

import type { TimerPorts } from "../../basics/expiry-timer";
import type { BillingIntent } from "../../field-protocol/billing-context";
import type { BillingPatch } from "../../field-protocol/billing-draft";
import { reasonOf } from "../../field-protocol/field-error";
import { PILOT_FIELD_LIMITS } from "../../field-protocol/limits";
import type { CompanyMoneyReply, MoneyDirectory } from "../../field-server/money/company-money";
import type { FieldFinancialService } from "../../field-server/money/financial-service";
import type { SyntheticFault } from "../../field-server/ports";
import { FinancialError } from "../../money-book/financial-error";
import type { FinancialReceipt } from "../../money-book/messages/financial-request";
import type { OperationReceipt } from "../../money-book/messages/operation-request";
import type { ActionIntent } from "../../money-book/messages/source-actions";
import {
  createFinancialReadController,
  type FinancialReadController,
  type FinancialReader,
} from "../../requests/financial-read-controller";
import type { FindOpenWork } from "../../requests/open-work";
import {
  createFinancialRecoveryView,
  createOperationRecoveryView,
  type RetainedRecoveryView,
} from "../../requests/recovery-view";
import type { RetainedScope, RetainedSender } from "../../requests/retained-journal";
import type { SessionSource } from "../../requests/session-boundary";
import type { ActionPatch } from "../../requests/source-actions/action-draft";
import { createSourceAction, type SourceActionWorkflow } from "../../requests/source-actions/source-action";
import { createSourceNavigation, type SourceNavigation } from "../../requests/source-navigation";
import type { SourceReaders } from "../../requests/source-reads";
import type { DeviceStore } from "../device-store-port";
import { createFieldBillingAction, type FieldBillingAction } from "../office/billing-action";
import type { OfficeBillingReads } from "../services/billing-service";
import { openingProof, throughCalls, type FieldCall } from "./field-calls";

/**
 * How the office works with the company's money. Controllers for a member are made anew with every call, and
 * the caller has to dispose them.
 */
export interface RuntimeMoney {
  /** What the office decides on the money that drivers report. */
  finance: RuntimeFinance;
  /** Sends requests about customers' money. */
  billing: RuntimeBilling;
  /** The customers, drivers and trips that the office can bill, and the request that must be settled first. */
  billingDirectory: OfficeBillingReads["directory"];
  /** Refused while a money request of the reader's own is open. */
  billingContext: OfficeBillingReads["context"];
  /** The form begins with the `known` entries. */
  billingAction(scope: RetainedScope, intent: BillingIntent, known?: BillingPatch): FieldBillingAction;
  billingRecovery(scope: RetainedScope): RetainedRecoveryView<FinancialReceipt>;
  /** An action on a record of the money of trips and drivers. */
  financialAction(scope: RetainedScope, intent: ActionIntent, known?: ActionPatch): SourceActionWorkflow;
  financialRead(scope: RetainedScope): FinancialReadController;
  financialNavigation(scope: RetainedScope): SourceNavigation;
  /** The people whose money the office can open. */
  financialDirectory(): Promise<MoneyDirectory>;
  financialRecovery(scope: RetainedScope): RetainedRecoveryView<OperationReceipt>;
}

export interface RuntimeFinance
  extends
    Pick<FieldFinancialService, "clearProofReads" | "openProof" | "outcomes" | "decisions">,
    RetainedSender {
  /**
   * Takes a report into the company's book, unless it is there already, and returns the decision that it waits
   * for.
   */
  prepare(sourceId: string): Promise<ActionIntent>;
  /** Finds the member's open request, of whatever kind, that must be settled before another one. */
  openWork: FindOpenWork;
  /** Only in preview builds: the next decision that is posted meets this fault. */
  arm?(fault: SyntheticFault): void;
}

export interface RuntimeBilling extends RetainedSender {
  /** Only in preview builds: the next request that is posted meets this fault. */
  arm?(fault: SyntheticFault): void;
}

/** What is read of the company's money. */
export interface RuntimeMoneyReaders extends SourceReaders {
  financial: FinancialReader;
  directory(): Promise<MoneyDirectory>;
  companyMoney(): Promise<CompanyMoneyReply | { pending: true }>;
}

export interface RuntimeMoneyParts {
  finance: RuntimeFinance;
  billing: RuntimeBilling;
  billingReads: OfficeBillingReads;
  moneyReaders: RuntimeMoneyReaders;
  /** The phone's store, which keeps each member's money requests. */
  journals: Pick<DeviceStore, "journal" | "billingJournal">;
  session: SessionSource;
  call: FieldCall;
  newFieldId(): string;
  clock: TimerPorts;
}

export function createRuntimeMoney(parts: RuntimeMoneyParts): RuntimeMoney {
  const { moneyReaders, journals, session, call, newFieldId: newRequestId, clock } = parts;
  const finance = {
    ...throughCalls(parts.finance, call),
    openProof: openingProof(parts.finance, call),
  };
  const billing = throughCalls(parts.billing, call);
  const billingReads = throughCalls(parts.billingReads, call);
  const readers = {
    cost: throughCalls(moneyReaders.cost, call),
    money: throughCalls(moneyReaders.money, call),
    context: throughCalls(outdatedWhereForbidden(moneyReaders.context), call),
  };
  const history = throughCalls(moneyReaders.financial, call);
  const sourcePorts = (scope: RetainedScope) => ({
    readers,
    journal: journals.journal(scope),
    sender: finance,
    session,
    clock,
  });

  return {
    finance,
    billing,
    billingDirectory: billingReads.directory,
    billingContext: billingReads.context,
    billingAction(scope, intent, known) {
      const journal = journals.billingJournal(scope);
      const { openWork } = finance;
      const ports = { reads: billingReads, journal, sender: billing, session, newRequestId, openWork, clock };
      return createFieldBillingAction(scope, intent, ports, known);
    },
    billingRecovery: (scope) =>
      createFinancialRecoveryView(scope, journals.billingJournal(scope), billing, session, clock),
    financialAction(scope, intent, known) {
      // The largest server offers so many trips, and that of a preview build fewer.
      const mostTrips = PILOT_FIELD_LIMITS.trips;
      const ports = { ...sourcePorts(scope), newRequestId, openWork: finance.openWork, mostTrips };
      return createSourceAction(scope, intent, ports, known);
    },
    financialRead: (scope) => createFinancialReadController(scope, history, session, clock),
    financialNavigation: (scope) => createSourceNavigation(scope, sourcePorts(scope)),
    financialDirectory: () => call("result", moneyReaders.directory),
    financialRecovery: (scope) =>
      createOperationRecoveryView(scope, journals.journal(scope), finance, session, clock),
  };
}

/**
 * The server also says "forbidden" when a colleague has just taken the same action. That must not lock the
 * user's sign-in, so it becomes a "conflict" here. Users who have really lost access are told so when the
 * record itself is read again.
 */
function outdatedWhereForbidden(context: SourceReaders["context"]): SourceReaders["context"] {
  return {
    read: (...request) =>
      context.read(...request).catch((failure: unknown) => {
        throw reasonOf(failure) === "forbidden" ? new FinancialError("conflict") : failure;
      }),
  };
}

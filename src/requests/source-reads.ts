import type { TimerPorts } from "../basics/expiry-timer";
import type { ActionContextRequest } from "../money-book/messages/action-context";
import {
  parseCostSourceDetail,
  type CostSourceDetail,
  type CostSourceRequest,
  type CostSourceView,
} from "../money-book/messages/cost-source";
import {
  parseMoneySourceDetail,
  type MoneySourceDetail,
  type MoneySourceRequest,
} from "../money-book/messages/money-source";
import type { OperationReceipt } from "../money-book/messages/operation-request";
import {
  sourceRequest,
  type ActionIntent,
  type SourceDetail,
  type SourceSelection,
} from "../money-book/messages/source-actions";
import type { CompanyRole } from "../money-book/model/snapshots";
import type { RetainedJournalStore, RetainedSender } from "./retained-journal";
import type { SessionBoundary, SessionSource, WorkLease } from "./session-boundary";

/** Asks the server one question. The caller checks the answer; refusals are `FinancialError`. */
export interface Reader<Request> {
  read(request: Request, userId: string, role: CompanyRole, token: string): Promise<unknown>;
}

/** The questions by which the office reads the records that it acts on. */
export interface SourceReaders {
  cost: Reader<CostSourceRequest>;
  money: Reader<MoneySourceRequest>;
  /** What the form of an action needs beside its record. */
  context: Reader<ActionContextRequest>;
}

/** What work on records needs: the company's readers, and the member's own requests. */
export interface SourcePorts {
  readers: SourceReaders;
  journal: RetainedJournalStore<OperationReceipt>;
  sender: RetainedSender;
  session: SessionSource;
  clock?: TimerPorts;
}

/** A kept request isn't settled yet. Until it is, nothing may be done with what is read. */
export class PendingOperation extends Error {}

export type SourceReads = ReturnType<typeof createSourceReads>;

/** The readings that all work on records shares. An answer counts only under the lease that asked for it. */
export function createSourceReads(
  companyId: string,
  { readers, journal }: Pick<SourcePorts, "readers" | "journal">,
  boundary: SessionBoundary,
) {
  /** Asks under this lease. Fails if the lease ends before the answer comes. */
  async function ask<Request>(reader: Reader<Request>, request: Request, lease: WorkLease) {
    const { userId, role, token } = boundary.current(lease).session;
    const reply = await reader.read(request, userId, role, token);
    boundary.current(lease);
    return { reply, userId, role };
  }

  async function cost(request: CostSourceRequest, lease: WorkLease): Promise<CostSourceDetail> {
    const { reply, userId, role } = await ask(readers.cost, request, lease);
    return parseCostSourceDetail(reply, request, userId, role);
  }

  async function money(request: MoneySourceRequest, lease: WorkLease): Promise<MoneySourceDetail> {
    const { reply, userId, role } = await ask(readers.money, request, lease);
    return parseMoneySourceDetail(reply, request, userId, role);
  }

  return {
    /** The record that the work is about. */
    async source(selection: SourceSelection, lease: WorkLease): Promise<SourceDetail> {
      const request = sourceRequest(companyId, selection);
      return isCostRequest(request) ? cost(request, lease) : money(request, lease);
    },

    cost: (view: CostSourceView, sourceId: string, lease: WorkLease) =>
      cost({ protocol: 1, companyId, view, sourceId }, lease),

    /** What the form of the action needs; not checked yet. */
    async context(intent: ActionIntent, lease: WorkLease): Promise<unknown> {
      const request: ActionContextRequest = { protocol: 1, companyId, ...intent };
      return (await ask(readers.context, request, lease)).reply;
    },

    /** The revision of the member's journal. While it stays the same, no request of theirs has changed anything. */
    async journalRevision(lease: WorkLease): Promise<number> {
      boundary.current(lease);
      const stored = await journal.read();
      boundary.current(lease);
      if (stored?.pending) throw new PendingOperation();
      return stored?.revision ?? 0;
    },
  };
}

function isCostRequest(request: CostSourceRequest | MoneySourceRequest): request is CostSourceRequest {
  return request.view === "expense" || request.view === "trip";
}

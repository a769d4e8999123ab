import type { CompanyMoneyReply } from "../../field-server/money/company-money";
import { parseOperationRequest } from "../../money-book/messages/operation-request";
import { parseActionIntent, type ActionIntent } from "../../money-book/messages/source-actions";
import type { RetainedSender } from "../../requests/retained-journal";
import { openWorkIn } from "../journals/work-admission";
import { createAdmittedSender, keptWork, openMoneyWork, type MoneyPorts } from "./money-work";

interface FinancialServer extends RetainedSender {
  prepare(sourceId: string, admit: boolean): Promise<unknown>;
}

/** The company's money service, for a member who has one request under way at a time. */
export function createFieldFinancialService<Server extends FinancialServer>(ports: MoneyPorts<Server>) {
  const { server } = ports;
  return {
    ...server,
    ...createAdmittedSender(ports, "operation", parseOperationRequest),
    /** The request of the member's own that must be settled before another one, of whatever kind. */
    openWork: async () => openWorkIn(await keptWork(ports)),
    /**
     * While another request is kept, no new report enters the book. One that is there already can still be
     * opened.
     */
    async prepare(sourceId: string): Promise<ActionIntent> {
      const mayAdmit = openMoneyWork(await keptWork(ports)) === null;
      return parseActionIntent(await server.prepare(sourceId, mayAdmit));
    },
  };
}

/** Reads the company's money. Tells only `pending` while a request of the reader's own may still change it. */
export function createFieldFinancialReaders<Server extends { companyMoney(): Promise<unknown> }>(
  ports: MoneyPorts<Server>,
) {
  const { server } = ports;
  return {
    ...server,
    async companyMoney(): Promise<CompanyMoneyReply | { pending: true }> {
      const reply = await server.companyMoney();
      return openMoneyWork(await keptWork(ports)) ? { pending: true } : (reply as CompanyMoneyReply);
    },
  };
}

import type { BillingContext, BillingIntent } from "../../field-protocol/billing-context";
import type { BillingDirectory, BillingPreview } from "../../field-protocol/billing-reads";
import { parseFinancialRequest, type FinancialRequest } from "../../money-book/messages/financial-request";
import type { RetainedSender } from "../../requests/retained-journal";
import { createAdmittedSender, keptWork, openMoneyWork, type MoneyPorts } from "./money-work";

/** A money request is kept and not settled: until it is, no billing action can be prepared. */
export class PendingFieldFinancialRequest extends Error {
  constructor(readonly protocol: "operation" | "billing") {
    super("Recover the retained original before starting another financial action.");
  }
}

interface BillingReadsServer {
  context(intent: BillingIntent): Promise<unknown>;
  preview(request: FinancialRequest): Promise<unknown>;
  directory(): Promise<unknown>;
}

export interface OfficeBillingReads {
  context(intent: BillingIntent): Promise<BillingContext>;
  preview(request: FinancialRequest): Promise<BillingPreview>;
  directory(): Promise<BillingDirectory & { pending: "operation" | "billing" | null }>;
}

/** The company's billing service, for a member who has one request under way at a time. */
export function createFieldBillingService<Server extends RetainedSender>(
  ports: Omit<MoneyPorts<Server>, "session">,
) {
  return { ...ports.server, ...createAdmittedSender(ports, "billing", parseFinancialRequest) };
}

/** The readings that a billing action is prepared with. They fail while the member has a request open. */
export function createFieldBillingReads(ports: MoneyPorts<BillingReadsServer>): OfficeBillingReads {
  const { server } = ports;
  const openWork = async () => openMoneyWork(await keptWork(ports));

  async function requireNoOpenWork() {
    const protocol = await openWork();
    if (protocol) throw new PendingFieldFinancialRequest(protocol);
  }

  return {
    async context(intent) {
      await requireNoOpenWork();
      return (await server.context(intent)) as BillingContext;
    },
    async preview(request) {
      await requireNoOpenWork();
      return (await server.preview(request)) as BillingPreview;
    },
    async directory() {
      const directory = (await server.directory()) as BillingDirectory;
      return { ...directory, pending: await openWork() };
    },
  };
}

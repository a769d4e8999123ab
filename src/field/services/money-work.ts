import { json } from "../../field-protocol/checks";
import { requireFinancial } from "../../money-book/financial-error";
import type { MoneyRequest } from "../../money-book/messages/money-request";
import type { RetainedSender } from "../../requests/retained-journal";
import type { CompanySessionBridge } from "../../session/company-session";
import type { DeviceStore } from "../device-store-port";
import type { FieldPendingWork } from "../journals/work-admission";
import { requireAdmittedOrCommitted } from "./admission";

/** What the money services on the phone need. */
export interface MoneyPorts<Server> {
  store: Pick<DeviceStore, "pending" | "admit">;
  session: Pick<CompanySessionBridge, "getSnapshot">;
  /** The company's service of the same kind, on this phone or hosted. */
  server: Server;
}

/** The requests that the signed-in member has kept and not settled. */
export async function keptWork({
  store,
  session,
}: Pick<MoneyPorts<unknown>, "store" | "session">): Promise<FieldPendingWork> {
  const lease = session.getSnapshot();
  requireFinancial(lease, "forbidden");
  return store.pending(lease);
}

/** The money request that must be settled before anything new is done with the company's money. */
export function openMoneyWork({ operation, billing }: FieldPendingWork): "operation" | "billing" | null {
  if (operation !== null) return "operation";
  return billing === null ? null : "billing";
}

/** Posts a request only while the member has no other one open. Results can always be asked for. */
export function createAdmittedSender(
  { store, server }: Pick<MoneyPorts<RetainedSender>, "store" | "server">,
  protocol: "operation" | "billing",
  parse: (value: unknown) => MoneyRequest<unknown>,
): RetainedSender {
  return {
    async send(bytes, userId, token, mode) {
      if (mode === "post") {
        const request = parse(JSON.parse(bytes));
        const { companyId } = request;
        await requireAdmittedOrCommitted(
          () => store.admit({ companyId, userId }, { protocol, bytes: json(request) }),
          () => server.send(bytes, userId, token, "result"),
        );
      }
      return server.send(bytes, userId, token, mode);
    },
  };
}

import { authorizeOperation } from "../../money-book/admission";
import { requireFinancial } from "../../money-book/financial-error";
import {
  parseOperationReceipt,
  parseOperationRequest,
  type OperationCommand,
  type OperationKind,
  type OperationReceipt,
} from "../../money-book/messages/operation-request";
import type { MoneyProtocol } from "./money-sender";

/** Nobody can send these commands: the server makes them itself, of the reports that drivers send. */
const DRIVERS_OWN: readonly OperationKind[] = ["submit", "submit-collection"];

/** What the office may send about trips' costs and drivers' money, and what it gets back. */
export const officeOperations: Pick<
  MoneyProtocol<OperationCommand, OperationReceipt>,
  "request" | "authorize" | "receipt"
> = {
  request(value) {
    const request = parseOperationRequest(value);
    requireFinancial(!DRIVERS_OWN.includes(request.command.kind), "forbidden");
    return request;
  },
  authorize: authorizeOperation,
  receipt: (posted, _revision, request) => parseOperationReceipt(posted, request, posted.userId),
};

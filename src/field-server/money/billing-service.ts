/*
 * Builds the service that posts the office's money commands, by handing a money sender the steps
 * peculiar to them. A request is parsed and authorized, then turned into an event against one
 * snapshot of the company, and the posted result is parsed again as the receipt. Making the event
 * has a fixed order: the revision is compared first, and the sources and the book are read after
 * that.
 */
import { authorizeFinancial, financialEvent } from "../../money-book/admission";
import { requireFinancial } from "../../money-book/financial-error";
import {
  parseFinancialReceipt,
  parseFinancialRequest,
  type FinancialCommand,
  type FinancialReceipt,
} from "../../money-book/messages/financial-request";
import type { FieldServiceDeps } from "../ports";
import { createSyntheticFaults } from "../synthetic-faults";
import { fieldBillingSources, type BillingSourceDeps } from "./billing-sources";
import { eventBook, eventTime } from "./event-book";
import { createMoneySender, type MoneySender } from "./money-sender";

export type BillingServiceDeps = BillingSourceDeps & Pick<FieldServiceDeps, "store" | "session" | "now">;

/** Takes what the office charges, receives and settles into the company's book. */
export type FieldBillingService = MoneySender<FinancialReceipt>;

export function createFieldBillingService(deps: BillingServiceDeps): FieldBillingService {
  return createMoneySender<FinancialCommand, FinancialReceipt>(deps, {
    request: parseFinancialRequest,
    authorize: authorizeFinancial,
    async event(snapshot, lease, command, relyOn) {
      const { money } = snapshot;
      // The office decided by the revision that it had read. When the book has changed since, it has to read again.
      requireFinancial(command.expectedRevision === money.revision, "conflict");
      // `relyOn` is given the whole lookup object, so it has the `check` as well; the event needs
      // just the `sources` part of it.
      const { sources } = relyOn(fieldBillingSources(snapshot, lease, deps));
      const book = await eventBook(money, command);
      return financialEvent(sources, book, lease, command, await eventTime(money, deps.now()));
    },
    // `revision` comes after the spread, so it wins over a member of that name in `posted`.
    receipt: (posted, revision, request) =>
      parseFinancialReceipt({ ...posted, revision }, request, posted.userId),
    faults: createSyntheticFaults({
      "before-post": "Synthetic interruption before field billing commit",
      "lost-reply": "Synthetic reply loss after field billing commit",
    }),
  });
}

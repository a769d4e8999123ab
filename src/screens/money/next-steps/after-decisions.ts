import type { CostSourceExpense } from "../../../money-book/messages/cost-source";
import type { SourceAction } from "../../../money-book/messages/source-actions";
import type { AllocateFuel, CommandTypes, PaymentClaim } from "../../../money-book/model/commands";
import {
  formatPesos,
  parsePesos,
  plainPesos,
  subtractCentavos,
  sumCentavos,
  type Centavos,
} from "../../../money-book/money";
import { sourceOf } from "../../../requests/source-actions/action-form";
import type { SavedAction } from "../../../requests/source-actions/source-action";
import { costCategoryLabels } from "../../../ui/kit/money-words";
import { tripNo } from "../../../ui/kit/trip-words";
import { applyReceipt, CHARGE_FIRST, chargeTrip, isUncharged, type NextStep, type StepOf } from "./next-step";

type WorkOf<Action extends SourceAction> = SavedAction & { command: CommandTypes[Action] };

/** What the money of trips and drivers needs after each decision or record of the office. */
export const AFTER_DECISIONS: { readonly [Action in SourceAction]: StepOf<WorkOf<Action>> } = {
  review: {
    saved({ command, bundle }) {
      const { description, amountCentavos } = sourceOf(bundle, "expense").expense;
      return { name: `${description} · ${command.decision}`, amount: amountCentavos };
    },
    next({ command, bundle }) {
      const { expense } = sourceOf(bundle, "expense");
      return command.decision === "approved" ? AFTER_APPROVAL[expense.paymentClaim](expense) : {};
    },
  },
  "review-collection": {
    saved({ command, bundle }) {
      const { customer, amountCentavos } = sourceOf(bundle, "collection").source;
      return { name: `${customer.label} · ${command.decision}`, amount: amountCentavos };
    },
    async next({ command, bundle }, readTrips) {
      if (command.decision === "rejected") return {};
      const { customer, tripId } = sourceOf(bundle, "collection").source;
      const trip = (await readTrips()).find(({ id }) => id === tripId);
      if (trip && isUncharged(trip)) return { words: CHARGE_FIRST, way: chargeTrip(tripId) };
      return { way: applyReceipt(customer.id, { receiptId: command.requestId }) };
    },
  },
  "record-driver-cash": {
    saved: ({ command, bundle, preview }) => ({
      name: sourceOf(bundle, "cash", "driver-cash").driver.label,
      amount: parsePesos(command.amountPesos),
      balances: preview,
    }),
  },
  "record-reimbursement": {
    saved({ command, bundle, preview }) {
      const { source, driver } = sourceOf(bundle, "reimbursement");
      const total = parsePesos(command.totalReimbursedPesos);
      const amount = subtractCentavos(total, source.reimbursedCentavos);
      return { name: `${driver.label} · ${source.description}`, amount, balances: preview };
    },
  },
  "allocate-fuel": {
    saved: ({ command, bundle }) => ({
      name: sourceOf(bundle, "expense").expense.description,
      amount: splitBy(command),
    }),
    next({ command, bundle }) {
      const { id, fuel } = sourceOf(bundle, "expense").expense;
      const rest = subtractCentavos(fuel?.remainingCentavos ?? 0, splitBy(command));
      if (rest === 0) return {};
      const intent = { view: "expense", sourceId: id, action: "allocate-fuel" } as const;
      return {
        words: `${formatPesos(rest)} of it counts for no trip yet.`,
        way: { label: "Split the rest", to: { kind: "decision", intent } },
      };
    },
  },
  "reverse-fuel": {
    saved: ({ bundle, preview }) => ({
      name: sourceOf(bundle, "expense").expense.description,
      balances: preview,
    }),
  },
  "set-coverage": {
    saved: ({ command: { tripId, category } }) => ({
      name: `Trip ${tripNo(tripId)} · ${costCategoryLabels[category]}`,
    }),
  },
};

/** What an approved expense needs, by whose money paid for it. */
const AFTER_APPROVAL: Readonly<Record<PaymentClaim, (expense: CostSourceExpense) => NextStep>> = {
  company_funds: () => ({}),
  personal_funds: ({ id, amountCentavos }) => ({
    words: "The Driver paid this, and gets it back.",
    way: {
      label: "Record reimbursement",
      to: {
        kind: "decision",
        intent: { view: "reimbursement", sourceId: id, action: "record-reimbursement" },
        known: { total: plainPesos(amountCentavos) },
      },
    },
  }),
  unpaid: () => ({}),
};

const splitBy = ({ lines }: AllocateFuel): Centavos =>
  sumCentavos(lines.map(({ amountPesos }) => parsePesos(amountPesos)));

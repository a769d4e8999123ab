import { together } from "../../../basics/together";
import { cashDelta } from "../../../money-book/folds/cash-movements";
import type { CostSourceExpense } from "../../../money-book/messages/cost-source";
import type { CollectionSource } from "../../../money-book/messages/money-source";
import type { SourceAction } from "../../../money-book/messages/source-actions";
import { NOTHING_UNCOUNTED } from "../../../money-book/messages/unrecorded-money";
import type { AllocateFuel, CommandTypes, PaymentClaim } from "../../../money-book/model/commands";
import {
  formatPesos,
  parsePesos,
  plainPesos,
  subtractCentavos,
  sumCentavos,
  sumSignedCentavos,
  type Centavos,
} from "../../../money-book/money";
import { LONGEST_REFERENCE } from "../../../money-book/receipts/references";
import { sourceOf } from "../../../requests/source-actions/action-form";
import type { SavedAction } from "../../../requests/source-actions/source-action";
import { costCategoryLabels } from "../../../ui/kit/money-words";
import { tripNo } from "../../../ui/kit/trip-words";
import {
  applyReceipt,
  cashOf,
  CHARGE_FIRST,
  chargeTrip,
  isUncharged,
  recordAsPaid,
  recordReimbursement,
  WAITS_FOR_CHARGE,
  type NextStep,
  type StepOf,
  type Way,
} from "./next-step";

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
    async next({ command, bundle }, readTrips, readBalances) {
      if (command.decision === "rejected") return {};
      const { driver, source } = sourceOf(bundle, "collection");
      const { customer, tripId } = source;
      const [balances, trips] = await together([readBalances(), readTrips()]);
      const drivers = balances.filter((row) => row.kind === "driver");
      const customers = balances.filter((row) => row.kind === "customer");
      const held = drivers.find(({ id }) => id === driver.id)?.cash ?? 0;
      const owed = customers.find(({ id }) => id === customer.id)?.outstanding ?? 0;
      // They may have brought it before, and that was recorded then.
      const isHeld = source.method === "cash" && held >= source.amountCentavos;
      const besides = isHeld && { besides: recordHandover(driver.id, source) };
      const trip = trips.find(({ id }) => id === tripId);
      if (trip && isUncharged(trip)) return { words: CHARGE_FIRST, way: chargeTrip(tripId), ...besides };
      // The delivery of the trip may still wait for its review.
      if (owed <= 0) return { words: WAITS_FOR_CHARGE, ...besides };
      return { way: applyReceipt(customer.id, { receiptId: command.requestId }), ...besides };
    },
  },
  "record-driver-cash": {
    saved({ command, bundle, preview: [before, after, ...differences] }) {
      // The preview had the balance before and after the record. Now that it is saved, they are shown as "old → new".
      const value = before?.value === after?.value ? before!.value : `${before!.value} → ${after!.value}`;
      return {
        name: sourceOf(bundle, "cash", "driver-cash").driver.label,
        amount: parsePesos(command.amountPesos),
        balances: [{ label: "Cash held", value }, ...differences],
      };
    },
    next({ command: { driverId, action, amountPesos, expenseId }, bundle }) {
      const { source } = sourceOf(bundle, "cash", "driver-cash");
      const { uncounted = NOTHING_UNCOUNTED, cashExpenses } = bundle.context;
      const moved = cashDelta(action, parsePesos(amountPesos));
      const held = sumSignedCentavos(source.currentBalanceCentavos, moved);
      const missing = 0 - held - uncounted.reportedCollected;
      if (missing > 0) {
        return {
          words: "More was paid than given. Was an advance not recorded?",
          way: {
            label: "Record cash advance",
            to: cashOf(driverId, { action: "advance", amount: plainPesos(missing) }),
          },
        };
      }
      if (held < 0) return { words: "What the Driver collected is still to be approved." };
      const expense = cashExpenses.find(({ id }) => id !== expenseId);
      if (!expense) return {};
      const { description, amountCentavos } = expense;
      return {
        words: `${description} · ${formatPesos(amountCentavos)} still counts as cash held.`,
        way: recordAsPaid(driverId, expense),
      };
    },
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
  company_funds: (expense) => ({
    words: "It still counts as cash held.",
    way: recordAsPaid(expense.authorId, expense),
  }),
  personal_funds: (expense) => ({
    words: "The Driver paid this, and gets it back.",
    way: recordReimbursement(expense),
  }),
  unpaid: () => ({}),
};

/** What a driver collected counts as cash they hold, until somebody records that they brought it. */
const recordHandover = (
  driverId: string,
  { amountCentavos, reference }: Pick<CollectionSource, "amountCentavos" | "reference">,
): Way => ({
  label: "Driver handed over the cash",
  to: cashOf(driverId, {
    action: "handover",
    amount: plainPesos(amountCentavos),
    // The collection has its reference already, and no two records may share one.
    reference: `Handover ${reference}`.slice(0, LONGEST_REFERENCE),
  }),
});

const splitBy = ({ lines }: AllocateFuel): Centavos =>
  sumCentavos(lines.map(({ amountPesos }) => parsePesos(amountPesos)));

import { together } from "../../../basics/together";
import type { CostSourceExpense } from "../../../money-book/messages/cost-source";
import type { CollectionSource } from "../../../money-book/messages/money-source";
import type { SourceAction } from "../../../money-book/messages/source-actions";
import type { UnrecordedMoney } from "../../../money-book/messages/unrecorded-money";
import type { AllocateFuel, CommandTypes, PaymentClaim } from "../../../money-book/model/commands";
import {
  formatPesos,
  parsePesos,
  plainPesos,
  subtractCentavos,
  sumCentavos,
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
  type ReadBalances,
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
    next({ command, bundle }, _readTrips, readBalances) {
      if (command.decision === "rejected") return { words: TELL_WHY };
      const { expense } = sourceOf(bundle, "expense");
      return AFTER_APPROVAL[expense.paymentClaim](expense, readBalances);
    },
  },
  "review-collection": {
    saved({ command, bundle }) {
      const { customer, amountCentavos } = sourceOf(bundle, "collection").source;
      return { name: `${customer.label} · ${command.decision}`, amount: amountCentavos };
    },
    async next({ command, bundle }, readTrips, readBalances) {
      if (command.decision === "rejected") return { words: TELL_WHY };
      const { driver, source } = sourceOf(bundle, "collection");
      const { customer, tripId } = source;
      const [balances, trips] = await together([readBalances(), readTrips()]);
      const drivers = balances.rows.filter((row) => row.kind === "driver");
      const customers = balances.rows.filter((row) => row.kind === "customer");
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
    async next({ command: { driverId, action, amountPesos } }, _readTrips, readBalances) {
      // Read anew: if the answer to this save was lost, a colleague may have recorded the advance meanwhile.
      const { rows, unrecorded } = await readBalances();
      const held = rows.filter((row) => row.kind === "driver").find(({ id }) => id === driverId)?.cash ?? 0;
      const left = unrecorded.find((each) => each.driverId === driverId);
      const missing = 0 - held - (left?.collected ?? 0);
      // If more than this handover is missing, they bring back change of an advance that was forgotten.
      if (missing > 0 && action === "handover" && missing <= parsePesos(amountPesos)) {
        return { words: "They brought more than is recorded. Is a collection not reported yet?" };
      }
      if (missing > 0) {
        return {
          words: `${formatPesos(missing)} more was paid than given. Was an advance not recorded?`,
          // Without an amount: more may have been given than was spent.
          way: { label: "Record cash advance", to: cashOf(driverId, { action: "advance" }) },
        };
      }
      if (held < 0) return { words: "What the Driver collected isn't approved yet." };
      return stillHeld(left);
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

const TELL_WHY = "Tell the Driver why: their phone doesn't show the note.";

type AfterApproval = (expense: CostSourceExpense, readBalances: ReadBalances) => NextStep | Promise<NextStep>;

/** What an approved expense needs, by whose money paid for it. */
const AFTER_APPROVAL: Readonly<Record<PaymentClaim, AfterApproval>> = {
  company_funds: async ({ authorId }, readBalances) =>
    stillHeld((await readBalances()).unrecorded.find(({ driverId }) => driverId === authorId)),
  personal_funds: (expense) => ({
    words: "The Driver paid this, and gets it back.",
    way: recordReimbursement(expense),
  }),
  unpaid: () => ({}),
};

/**
 * Leads to the first expense that still counts as cash held. That is none from before the driver's opening balance,
 * which leaves out what was spent by then.
 */
function stillHeld(left: UnrecordedMoney | undefined): NextStep {
  if (!left?.toRecord) return {};
  const { description, amountCentavos } = left.toRecord;
  return {
    words: `${description} · ${formatPesos(amountCentavos)} still counts as cash held.`,
    way: recordAsPaid(left.driverId, left.toRecord),
  };
}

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

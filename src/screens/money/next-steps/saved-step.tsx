import { createContext, use } from "react";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import type { SavedBilling } from "../../../field/office/billing-action";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { formatPesos } from "../../../money-book/money";
import type { SavedAction } from "../../../requests/source-actions/source-action";
import { Card } from "../../../ui/frames/card";
import { useMovedButtons } from "../../../ui/frames/held-presses";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Words } from "../../../ui/frames/words";
import { MoneyFigure } from "../../../ui/kit/money-figure";
import { AmountLine } from "../../../ui/kit/money/amount-line";
import { tripNo } from "../../../ui/kit/trip-words";
import { useLeaseRead, type LeaseSource } from "../../../ui/use-lease-read";
import { AFTER_BILLING } from "./after-billing";
import { AFTER_DECISIONS } from "./after-decisions";
import {
  chargeTrip,
  type MoneyPlace,
  type NextStep,
  type SavedMoney,
  type StepOf,
  type Way,
} from "./next-step";

/** A report of goods that were delivered, which the office has just approved. */
export interface ApprovedDelivery {
  readonly command: { readonly kind: "approve-delivery"; readonly requestId: string };
  readonly row: FieldInboxRow;
}

/** An action that was saved, with the records that it was made of. */
export type SavedWork = SavedBilling | SavedAction | ApprovedDelivery;

/** Every kind of action that changes money, or that lets a trip be charged. */
const STEPS = {
  ...AFTER_BILLING,
  ...AFTER_DECISIONS,
  "approve-delivery": {
    saved: ({ row: { download } }) => ({
      name: `Trip ${tripNo(download.tripId)} · ${download.customerName}`,
    }),
    next: ({ row: { download } }) => ({ way: chargeTrip(download.tripId) }),
  } satisfies StepOf<ApprovedDelivery>,
};

/** Opens the next form after a save, within the office's workspace. Other screens have no such ways. */
export interface MoneyWays {
  runtime: LeaseSource & Pick<FieldRuntime, "billingDirectory" | "today">;
  /** `after` names the action that was saved: the form is a new one after each. */
  open(place: MoneyPlace, after: string): void;
  /** Opens the drivers' reports. */
  review(): void;
}

export const MoneyWaysContext = createContext<MoneyWays | null>(null);

export interface SavedStepOf {
  saved: SavedMoney;
  /** Undefined while it is being read. */
  next: NextStep | undefined;
  /** Whether nothing follows: then the way back is the next step. */
  isLast: boolean;
  go(way: Way): void;
}

/** What was saved, and what comes next. Hand in the same object at every render. */
export function useSavedStep(work: SavedWork | null): SavedStepOf | null {
  const ways = use(MoneyWaysContext);
  const answer = useLeaseRead(
    ways?.runtime,
    async () => {
      const next = await (work && stepOf(work).next?.(work, readTrips, readBalances));
      return { kind: "known" as const, next: next ?? NOTHING };
    },
    work,
  );
  async function readTrips() {
    return (await ways!.runtime.billingDirectory()).trips;
  }
  async function readBalances() {
    const money = await ways!.runtime.today.money();
    if (money.pending) return { rows: [], unrecorded: [] };
    return { rows: money.followUp.rows, unrecorded: money.unrecorded ?? [] };
  }
  if (!work) return null;
  const isRead = answer?.kind !== "loading";
  const next = answer?.kind === "known" ? answer.next : isRead ? NOTHING : undefined;
  return {
    saved: stepOf(work).saved(work),
    next,
    isLast: next !== undefined && !next.way,
    go: ({ to }) => ways?.open(to, work.command.requestId),
  };
}

const NOTHING: NextStep = {};

const stepOf = ({ command }: SavedWork) => STEPS[command.kind as keyof typeof STEPS] as StepOf<SavedWork>;

export interface SavedStepProps {
  step: SavedStepOf;
  /** Whether the way on is the main button of the screen, as it is by default. */
  isFirst?: boolean;
  disabled?: boolean;
}

/** Says what was saved, and leads on. */
export function SavedStep({ step, isFirst = true, disabled = false }: SavedStepProps) {
  const { saved, next, go } = step;
  useMovedButtons(next);
  const { name, amount, balances = [] } = saved;
  return (
    <Card title={name}>
      {amount !== undefined && <MoneyFigure size={28}>{formatPesos(amount)}</MoneyFigure>}
      {balances.map(({ label, value }) => (
        <AmountLine key={label} label={`${label}: `}>
          {value}
        </AmountLine>
      ))}
      {next?.words ? <Words>{next.words}</Words> : null}
      {next?.way && (
        <ReceiptAction primary={isFirst} opens disabled={disabled} onPress={() => go(next.way!)}>
          {next.way.label}
        </ReceiptAction>
      )}
      {next?.besides && (
        <ReceiptAction opens disabled={disabled} onPress={() => go(next.besides!)}>
          {next.besides.label}
        </ReceiptAction>
      )}
    </Card>
  );
}

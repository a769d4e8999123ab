import { ActivityIndicator } from "react-native-paper";
import type { BillingContext, BillingIntent } from "../../../field-protocol/billing-context";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { PendingFieldFinancialRequest } from "../../../field/services/billing-service";
import { formatPesos } from "../../../money-book/money";
import type {
  CustomerSettlement,
  SettledCharge,
  SettledFund,
} from "../../../money-book/views/customer-settlement";
import type { CompanySessionLease } from "../../../session/company-session";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { AlertText } from "../../../ui/frames/alert-text";
import { Card } from "../../../ui/frames/card";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { LocalNotice } from "../../../ui/frames/local-notice";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Words } from "../../../ui/frames/words";
import { openFirst } from "../../../ui/kit/choices/in-order";
import type { KnownRecords } from "../../../ui/kit/known-records";
import { MoneyFigure } from "../../../ui/kit/money-figure";
import { AmountLine } from "../../../ui/kit/money/amount-line";
import { tripNo } from "../../../ui/kit/trip-words";
import { useLeaseRead } from "../../../ui/use-lease-read";
import { ReportedPayments, useReportedPayments } from "../entered-twice/reported-payments";
import { billedRecords } from "./billed-records";
import type { PendingProtocol } from "./billing-home";
import { useDeliveredTrips } from "./delivered-trips";
import { hasNoRecords } from "./opening-first";

export interface BillingCustomerProps {
  runtime: FieldRuntime;
  lease: CompanySessionLease;
  /** The id of an active customer. */
  id: string;
  action(intent: BillingIntent): void;
  /** Opens the customer's statement. Their name and their records are undefined until the account was read. */
  statement(name: string | undefined, known: KnownRecords | undefined): void;
  recover(protocol: PendingProtocol): void;
  back(): void;
}

type AccountRead =
  | { kind: "ready"; context: BillingContext }
  /** A request of the member's own is open: it may change every amount here. */
  | { kind: "pending"; protocol: PendingProtocol };

/** What one customer owes and has paid, and all that can be done about it. */
export function BillingCustomer(props: BillingCustomerProps) {
  const { runtime, lease, id, action, statement, recover, back } = props;
  const answer = useLeaseRead<AccountRead>(runtime, async () => {
    try {
      const context = await runtime.billingContext({ kind: "allocate-receipt", sourceId: id });
      return { kind: "ready", context };
    } catch (failure) {
      if (!(failure instanceof PendingFieldFinancialRequest)) throw failure;
      return { kind: "pending", protocol: failure.protocol };
    }
  });
  const context = answer?.kind === "ready" ? answer.context : undefined;
  const isRefused = answer?.kind === "pending" || answer?.kind === "error";
  const isOwner = lease.role === "owner";
  const { outstanding = 0, unapplied = 0 } = context?.settlement ?? {};
  const reported = useReportedPayments(runtime, id);
  const charged = context?.settlement?.charges.filter(({ opening }) => !opening) ?? [];
  const trips = useDeliveredTrips(
    runtime,
    charged.map(({ tripId }) => tripId),
  );
  function nextStep() {
    if (isOwner && context && hasNoRecords(context)) return "opening";
    // A payment that a driver reported is reviewed first: entered here as well, it would be in the book twice.
    if (reported.length > 0) return "review";
    return outstanding > 0 && unapplied > 0 ? "apply" : "receive";
  }
  const next = nextStep();
  return (
    <DetailScreen
      title={context?.customer?.label ?? "Customer account"}
      subtitle="Original receipts, receivables and credits"
      rows={
        context?.settlement
          ? recordsOf(context.settlement, context.references, trips, isOwner ? action : undefined)
          : []
      }
    >
      <LocalNotice title={fieldCopy(!isSessionPreview).billingCustomerTitle}>
        Only verified records belong here. A receipt, application, write-off and refund are different events;
        none transfers money from this app.
      </LocalNotice>
      <ReceiptAction quiet onPress={back}>
        Back to customer billing
      </ReceiptAction>
      <ReceiptAction
        opens
        onPress={() => statement(context?.customer?.label, context && billedRecords(context, trips))}
      >
        Customer statement and history
      </ReceiptAction>
      <AlertText>
        {isRefused
          ? "Current account actions are unavailable. Recover retained work or reopen current records."
          : ""}
      </AlertText>
      {answer?.kind === "pending" && (
        <ReceiptAction primary onPress={() => recover(answer.protocol)}>
          Recover pending original
        </ReceiptAction>
      )}
      {answer?.kind === "loading" && (
        <ActivityIndicator accessibilityLabel="Reading current customer account" />
      )}
      {context?.settlement && (
        <>
          <ReportedPayments amounts={reported} isNext={next === "review"} />
          <Balance settlement={context.settlement} />
          {openFirst(isOwner ? ACTIONS : OFFICE_ACTIONS, ({ step }) => step === next).map(
            ({ step, label, intent }) => (
              <ReceiptAction
                key={step}
                primary={step === next}
                opens
                onPress={() => action({ ...intent, sourceId: id })}
              >
                {label}
              </ReceiptAction>
            ),
          )}
        </>
      )}
    </DetailScreen>
  );
}

/** What can be done about the whole account. The next step stands first, where it is in sight. */
const OFFICE_ACTIONS = [
  { step: "receive", label: "Record verified office receipt", intent: { kind: "record-customer-receipt" } },
  { step: "apply", label: "Apply existing receipt", intent: { kind: "allocate-receipt" } },
] as const;
const ACTIONS = [
  ...OFFICE_ACTIONS,
  {
    step: "opening",
    label: "Review original opening balances",
    intent: { kind: "record-opening", target: "customer" },
  },
] as const;

function Balance({ settlement }: { settlement: CustomerSettlement }) {
  const { outstanding, cashAvailable, creditAvailable } = settlement;
  return (
    <Card>
      <Words>{"Outstanding: "}</Words>
      <MoneyFigure size={28}>{formatPesos(outstanding)}</MoneyFigure>
      <AmountLine label="Cash-origin funds available: ">{formatPesos(cashAvailable)}</AmountLine>
      <AmountLine label="Noncash credit available: ">{formatPesos(creditAvailable)}</AmountLine>
    </Card>
  );
}

/**
 * The records of the account, which gathers them for years, each with what an owner can do about it. Money that is
 * not applied yet and charges that are still due come first.
 */
function recordsOf(
  { receipts, charges, writeOffs }: CustomerSettlement,
  references: BillingContext["references"],
  trips: KnownRecords,
  act: ((intent: BillingIntent) => void) | undefined,
) {
  const cards = [
    ...receipts.map((receipt) => ({
      isOpen: receipt.unapplied > 0,
      card: (
        <ReceiptCard
          key={receipt.id}
          receipt={receipt}
          reference={references[receipt.id] ?? receipt.id}
          act={act}
        />
      ),
    })),
    ...charges.map((charge) => ({
      isOpen: charge.due > 0 || isFree(charge),
      card: <ChargeCard key={charge.id} charge={charge} what={trips.get(charge.tripId)?.of} act={act} />,
    })),
  ];
  return [
    ...openFirst(cards, ({ isOpen }) => isOpen).map(({ card }) => card),
    ...(act ? writeOffs : [])
      .filter(({ activeCentavos }) => activeCentavos > 0)
      .map(({ id, reference, activeCentavos }) => (
        <ReceiptAction key={id} opens onPress={() => act?.({ kind: "reverse-writeoff", sourceId: id })}>
          {`Reverse write-off · ${reference} · ${formatPesos(activeCentavos)}`}
        </ReceiptAction>
      )),
  ];
}

interface RecordCardProps {
  /** Opens an action on this record; undefined for office staff, who can only read it. */
  act: ((intent: BillingIntent) => void) | undefined;
}

function ReceiptCard({
  receipt,
  reference,
  act,
}: RecordCardProps & { receipt: SettledFund; reference: string }) {
  const { id, method, opening, unapplied } = receipt;
  const isCredit = method === "noncash";
  const kind = isCredit ? "Noncash credit" : opening ? "Historical cash deposit" : "Verified receipt";
  return (
    <Card title={reference}>
      <AmountLine label={`${kind} · Available `}>{formatPesos(unapplied)}</AmountLine>
      {act && !isCredit && (
        <ReceiptAction opens onPress={() => act({ kind: "record-refund", sourceId: id })}>
          {`Record refund · ${reference}`}
        </ReceiptAction>
      )}
    </Card>
  );
}

/** A trip is charged nothing while a payment is taken back that was applied to it. Nobody must take it for paid. */
const isFree = ({ opening, total }: SettledCharge) => !opening && total === 0;

interface ChargeCardProps extends RecordCardProps {
  charge: SettledCharge;
  /** The day, place and load that the customer pays for. */
  what: string | undefined;
}

function ChargeCard({ charge, what, act }: ChargeCardProps) {
  const { id, opening, tripId, due } = charge;
  const name = opening ? "Opening balance" : `Trip ${tripNo(tripId)}`;
  return (
    <Card title={`${name} · ${isFree(charge) ? "Charged" : "Due"} ${formatPesos(due)}`}>
      {what !== undefined && <Words>{what}</Words>}
      {act && isFree(charge) && (
        <ReceiptAction opens onPress={() => act({ kind: "correct-charges", sourceId: id })}>
          {`Correct charges · ${name}`}
        </ReceiptAction>
      )}
      {act && (
        <ReceiptAction opens onPress={() => act({ kind: "record-writeoff", sourceId: id })}>
          {`Review write-off · ${name}`}
        </ReceiptAction>
      )}
    </Card>
  );
}

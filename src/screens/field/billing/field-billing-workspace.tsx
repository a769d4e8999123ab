/*
 * Shows the list of customers, one customer's account, or an action, recovery or statement opened
 * over either, but only to an online session that isn't a driver's. Two states decide what is
 * drawn: `opened` is looked at first and `customerId` after it, so closing the upper one uncovers
 * the account or list beneath. The screens below get callbacks to change these states, each
 * wrapped by `whileCurrent` for the present lease.
 */
import { useState } from "react";
import type { BillingIntent } from "../../../field-protocol/billing-context";
import type { BillingPatch } from "../../../field-protocol/billing-draft";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { CompanySessionLease } from "../../../session/company-session";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Words } from "../../../ui/frames/words";
import { useHomeBack } from "../../../ui/home-back";
import { shortIds } from "../../../ui/kit/trip-words";
import { useCurrentStep } from "../../../ui/use-current-step";
import { useSnapshot } from "../../../ui/use-snapshot";
import type { BillingPlace } from "../../money/next-steps/next-step";
import { BillingRecoveryEntry } from "../open-requests/billing-recovery";
import { FieldRecoveryEntry } from "../open-requests/field-recovery-entry";
import { BillingActionScreen } from "./billing-action-screen";
import { BillingCustomer } from "./billing-customer";
import { BillingHome, type PendingProtocol } from "./billing-home";
import { BillingStatement, type StatementSelection } from "./billing-statement";

export interface FieldBillingWorkspaceProps {
  runtime: FieldRuntime;
  /** Where an action that was just saved leads. */
  start?: BillingPlace | undefined;
  onBack(): void;
}

/** Where the office bills its customers. Every lease starts it anew. */
export function FieldBillingWorkspace({ runtime, start, onBack }: FieldBillingWorkspaceProps) {
  // No lease, a lease that is offline and a driver's lease all end at the locked screen, from
  // which `onBack` still leads out.
  const lease = useSnapshot(runtime.session);
  if (lease?.online && lease.role !== "driver") {
    // The key drops the open customer and form with their lease, so nothing from one session shows
    // in the next.
    return <ScopedBilling key={lease.leaseId} {...{ runtime, lease, start }} back={onBack} />;
  }
  return (
    <DetailScreen title="Customer billing locked">
      <Words>Current Office or Owner access and connection are required.</Words>
      <ReceiptAction onPress={onBack}>Back to Money</ReceiptAction>
    </DetailScreen>
  );
}

/** What is open over the customer's account, or over the list of all customers. */
type Opened =
  | { kind: "action"; intent: BillingIntent; known?: BillingPatch | undefined }
  | { kind: "recovery"; protocol: PendingProtocol }
  | { kind: "statement"; selection: StatementSelection };

interface ScopedBillingProps extends Pick<FieldBillingWorkspaceProps, "runtime" | "start"> {
  lease: CompanySessionLease;
  back(): void;
}

function ScopedBilling({ runtime, lease, start, back }: ScopedBillingProps) {
  // `start` only sets the first state: a later change to it has no effect until a new lease mounts
  // this again.
  const [customerId, setCustomerId] = useState(start?.customerId ?? null);
  // With both a customer and an intent, the form opens over the account, and closing it shows that
  // account. Without an intent, the account itself is shown.
  const [opened, setOpened] = useState<Opened | null>(
    start?.intent ? { kind: "action", intent: start.intent, known: start.known } : null,
  );
  const whileCurrent = useCurrentStep({ session: runtime.session, lease });

  const close = whileCurrent(() => setOpened(null));
  const leaveCustomer = whileCurrent(() => setCustomerId(null));
  const act = whileCurrent((intent: BillingIntent) => setOpened({ kind: "action", intent }));
  const recover = whileCurrent((protocol: PendingProtocol) => setOpened({ kind: "recovery", protocol }));
  const state = whileCurrent((selection: StatementSelection) => setOpened({ kind: "statement", selection }));
  // Takes back the upper layer first, then the customer. At the list it answers null, which leaves
  // the step to others.
  useHomeBack(1, () => {
    if (opened) return close;
    return customerId === null ? null : leaveCustomer;
  });

  const shared = { runtime, lease, action: act, recover };
  if (opened?.kind === "recovery") {
    return opened.protocol === "operation" ? (
      <FieldRecoveryEntry runtime={runtime} onBack={close} />
    ) : (
      <BillingRecoveryEntry runtime={runtime} onBack={close} />
    );
  }
  // The key gives each kind and source a form of its own: entries for `record-charges:FIELD-003`
  // can't carry over to `record-charges:FIELD-002`.
  if (opened?.kind === "action") {
    const { kind, sourceId } = opened.intent;
    return (
      <BillingActionScreen
        key={`${kind}:${sourceId}`}
        runtime={runtime}
        scope={lease}
        intent={opened.intent}
        known={opened.known}
        onBack={close}
        operationRecovery={() => recover("operation")}
      />
    );
  }
  if (opened?.kind === "statement") {
    return <BillingStatement runtime={runtime} scope={lease} selection={opened.selection} back={close} />;
  }
  if (customerId !== null) {
    return (
      <BillingCustomer
        {...shared}
        key={customerId}
        id={customerId}
        statement={(subject, known) => state({ view: "customer", subjectId: customerId, subject, known })}
        back={leaveCustomer}
      />
    );
  }
  // A statement opened from here leaves `customerId` null, so closing it returns to the list and
  // not to an account.
  return (
    <BillingHome
      {...shared}
      customer={whileCurrent(setCustomerId)}
      customerHistory={({ id, label }, known) =>
        state({ view: "customer", subjectId: id, subject: label, known })
      }
      trip={({ id, label }) => state({ view: "trip", subjectId: id, subject: shortIds(label) })}
      back={whileCurrent(back)}
    />
  );
}

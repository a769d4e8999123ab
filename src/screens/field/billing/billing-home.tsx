import { useState } from "react";
import { View } from "react-native";
import { ActivityIndicator } from "react-native-paper";
import type { BillingIntent } from "../../../field-protocol/billing-context";
import type { BillingDirectory } from "../../../field-protocol/billing-reads";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { isOfMoney } from "../../../requests/open-work";
import type { CompanySessionLease } from "../../../session/company-session";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { AlertText } from "../../../ui/frames/alert-text";
import { Card } from "../../../ui/frames/card";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { LocalNotice } from "../../../ui/frames/local-notice";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { pageStyles } from "../../../ui/frames/scrolling-page";
import { Note, Words } from "../../../ui/frames/words";
import { byName } from "../../../ui/kit/choices/in-order";
import type { KnownRecords } from "../../../ui/kit/known-records";
import { shortIds, tripNo } from "../../../ui/kit/trip-words";
import { useLeaseRead } from "../../../ui/use-lease-read";
import { isUncharged } from "../../money/next-steps/next-step";
import { OtherWork } from "../open-requests/other-work";
import { chargedTrips } from "./billed-records";
import { useDeliveredTrips } from "./delivered-trips";

/** The journal that holds a request whose outcome is open. */
export type PendingProtocol = "operation" | "billing";

export interface BillingHomeProps {
  runtime: FieldRuntime;
  lease: CompanySessionLease;
  customer(id: string): void;
  customerHistory(customer: BillingDirectory["customers"][number], known: KnownRecords): void;
  action(intent: BillingIntent): void;
  /** Shows what a trip brought in, and what it cost. */
  trip(trip: BillingDirectory["trips"][number]): void;
  recover(protocol: PendingProtocol): void;
  back(): void;
}

/** Whom and what the company can bill. */
export function BillingHome(props: BillingHomeProps) {
  const { runtime, lease, customer, customerHistory, action, recover, back } = props;
  const [reads, setReads] = useState(0);
  const answer = useLeaseRead(
    runtime,
    async () => {
      const directory = await runtime.billingDirectory();
      return { kind: "ready" as const, directory, work: await runtime.finance.openWork() };
    },
    reads,
  );
  const { directory, work = null } = answer?.kind === "ready" ? answer : NOTHING;
  const isOwner = lease.role === "owner";
  const { arm } = runtime.billing;
  const next = work ? undefined : directory?.trips.find(isUncharged);

  const customers = byName(directory?.customers ?? []);
  const trips = directory?.trips ?? [];
  const delivered = useDeliveredTrips(
    runtime,
    trips.filter(isUncharged).map(({ id }) => id),
  );
  const cardOf = (trip: TripCardProps["trip"]) => (
    <TripCard
      key={trip.id}
      trip={trip}
      what={delivered.get(trip.id)?.of}
      isNext={trip === next}
      isOwner={isOwner}
      action={action}
      open={props.trip}
    />
  );
  // The next step stands first: there may be many customers. The list of billed trips grows for years, so everything
  // that can still be done stands above it.
  const rows = [
    ...(next ? [cardOf(next)] : []),
    ...customers.filter(isActive).map(({ id, label }) => (
      <ReceiptAction key={id} opens sharedWords="Customer account · " onPress={() => customer(id)}>
        {`Customer account · ${label}`}
      </ReceiptAction>
    )),
    ...trips.filter((trip) => isUncharged(trip) && trip !== next).map(cardOf),
    ...(isOwner ? byName(directory?.drivers ?? []) : []).map(({ id, label }) => (
      <ReceiptAction
        key={id}
        opens
        sharedWords="Opening custody · "
        onPress={() => action({ kind: "record-opening", target: "driver", sourceId: id })}
      >
        {`Opening custody · ${label}`}
      </ReceiptAction>
    )),
    ...customers
      .filter((each) => !isActive(each))
      .map((archived) => (
        <Card key={archived.id}>
          <Words>
            Archived customer · History remains available. Reactivate in company setup before new work.
          </Words>
          <ReceiptAction
            opens
            sharedWords="Customer history · "
            onPress={() => customerHistory(archived, chargedTrips(trips, delivered))}
          >
            {`Customer history · ${archived.label}`}
          </ReceiptAction>
        </Card>
      )),
    ...trips.filter((trip) => !isUncharged(trip)).map(cardOf),
  ];
  const below = (
    <View key="below" style={pageStyles.column}>
      <ReceiptAction quiet primary={answer?.kind === "error"} onPress={() => setReads(reads + 1)}>
        Refresh billing records
      </ReceiptAction>
      <ReceiptAction quiet onPress={() => recover("billing")}>
        Recover original billing request
      </ReceiptAction>
      <ReceiptAction quiet onPress={() => recover("operation")}>
        Recover original expense or cash request
      </ReceiptAction>
      {arm && (
        <>
          <ReceiptAction quiet onPress={() => arm("before-post")}>
            Interrupt next billing save before posting
          </ReceiptAction>
          <ReceiptAction quiet onPress={() => arm("lost-reply")}>
            Simulate missing billing reply
          </ReceiptAction>
          <ReceiptAction quiet onPress={() => arm(null)}>
            Use normal billing response
          </ReceiptAction>
        </>
      )}
    </View>
  );
  const pending = directory?.pending;
  return (
    <DetailScreen title="Customer billing" subtitle="Charges, payments and balances" rows={[...rows, below]}>
      <LocalNotice title={fieldCopy(!isSessionPreview).billingHomeTitle}>
        Price delivered trips, record customer payments, and apply cash a Driver already collected instead of
        entering it twice.
      </LocalNotice>
      <ReceiptAction quiet onPress={back}>
        Back to Money
      </ReceiptAction>
      <AlertText>
        {answer?.kind === "error"
          ? "Current billing records could not be read. Reopen the account or refresh."
          : ""}
      </AlertText>
      {answer?.kind === "loading" && (
        <ActivityIndicator accessibilityLabel="Reading current customer billing" />
      )}
      {work && !isOfMoney(work) && <OtherWork work={work} />}
      {pending && (
        <>
          <AlertText>An original financial request needs recovery before new financial work.</AlertText>
          <ReceiptAction primary onPress={() => recover(pending)}>
            Recover pending original
          </ReceiptAction>
        </>
      )}
    </DetailScreen>
  );
}

const NOTHING: { directory?: BillingDirectory & { pending: null }; work?: null } = {};

interface TripCardProps {
  trip: BillingDirectory["trips"][number];
  /** The day, place and load that the customer got. */
  what: string | undefined;
  /** This is the next trip to charge. */
  isNext: boolean;
  isOwner: boolean;
  action(intent: BillingIntent): void;
  open(trip: BillingDirectory["trips"][number]): void;
}

const isActive = ({ active }: BillingDirectory["customers"][number]) => active;

function TripCard({ trip, what, isNext, isOwner, action, open }: TripCardProps) {
  const { id, label, chargeId, billable } = trip;
  const number = tripNo(id);
  return (
    <Card title={shortIds(label)}>
      {what !== undefined && <Words>{what}</Words>}
      <Words>
        {chargeId === null ? "Delivered · Not charged yet." : "Charged. Use a correction to change it."}
      </Words>
      {!billable && <Note>Archived customer · Recorded margin and history remain available.</Note>}
      {isUncharged(trip) && (
        <ReceiptAction
          primary={isNext}
          opens
          onPress={() => action({ kind: "record-charges", sourceId: id })}
        >
          {`Record charges · Trip ${number}`}
        </ReceiptAction>
      )}
      {billable && chargeId !== null && isOwner && (
        <ReceiptAction opens onPress={() => action({ kind: "correct-charges", sourceId: chargeId })}>
          {`Correct charges · Trip ${number}`}
        </ReceiptAction>
      )}
      <ReceiptAction opens onPress={() => open(trip)}>{`Margin · Trip ${number}`}</ReceiptAction>
    </Card>
  );
}

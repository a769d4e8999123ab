import type { DispatchPreview } from "../../../field-protocol/dispatch/dispatch-messages";
import type { SetupRecord } from "../../../field-protocol/dispatch/setup-records";
import type { DriverFacts } from "../../../money-book/model/snapshots";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { Card } from "../../../ui/frames/card";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Line, Words } from "../../../ui/frames/words";
import { useHomeBack } from "../../../ui/home-back";
import { tripNo } from "../../../ui/kit/trip-words";
import { useRoles } from "../../../ui/theme/scheme";
import { useManilaToday } from "../../../ui/use-manila-today";
import { Fact } from "./fact";
import { TripSummary } from "./trip-summary";

export interface DispatchReviewProps {
  preview: DispatchPreview;
  records: readonly SetupRecord[];
  drivers: readonly DriverFacts[];
  /** The driver who has the trip until now, if they may be on the road with it. */
  driving: string;
  busy: boolean;
  onConfirm(): void;
  onBack(): void;
}

/** What a change would save, before it is sent. */
export function DispatchReview(props: DispatchReviewProps) {
  const { preview, records, drivers, driving, busy, onConfirm, onBack } = props;
  const { request, record, trip, child, schedule, alike = [], alikeTruck, openMoney = false } = preview;
  const { wait } = useRoles();
  const today = useManilaToday();
  const setsDay = request.command.kind === "create-trip" || request.command.kind === "schedule-trip";
  const isPast = setsDay && (schedule?.workDate ?? today) < today;
  useHomeBack(2, () => onBack, { keepsEntries: true });
  return (
    <>
      <Heading>Review setup or dispatch save</Heading>
      <Words>{`Action: ${request.command.kind}`}</Words>
      {record && <SetupSummary record={record} records={records} />}
      {trip && <TripSummary trip={trip} drivers={drivers} schedule={schedule} />}
      {child && (
        <>
          <Heading>Linked remainder to create</Heading>
          <TripSummary trip={child} drivers={drivers} />
        </>
      )}
      {record && alike.length > 0 && (
        <Line strong color={wait}>
          {`There is another ${record.kind} with this name.`}
        </Line>
      )}
      {trip && alike.length > 0 && (
        // No warning: several trucks with the same load are ordinary.
        <Line strong>{`Also planned for this site and day: ${lastOf(alike, alikeTruck)}.`}</Line>
      )}
      {isPast && (
        <Line strong color={wait}>
          This work date is past.
        </Line>
      )}
      {driving !== "" && (
        <Line
          strong
          color={wait}
        >{`${driving} has this trip now. Call them: they may be on their way.`}</Line>
      )}
      {openMoney && (
        <Line strong color={wait}>
          The Driver’s money for this trip isn’t settled. Approve and record it first: later nobody can.
        </Line>
      )}
      <Line strong>{fieldCopy(!isSessionPreview).dispatchConfirm}</Line>
      <ReceiptAction primary disabled={busy} onPress={onConfirm}>
        Confirm setup or dispatch save
      </ReceiptAction>
      <ReceiptAction quiet disabled={busy} onPress={onBack}>
        Back to unsaved form
      </ReceiptAction>
    </>
  );
}

/** Names the last of the trips alike: it is the likeliest to be the same order. */
function lastOf(tripIds: readonly string[], truck: string | undefined): string {
  const others = tripIds.length - 1;
  const last = `trip ${tripNo(tripIds.at(-1)!)}${truck ? ` with ${truck}` : ""}`;
  return others > 0 ? `${last} and ${others} more` : last;
}

function SetupSummary({ record, records }: Pick<DispatchReviewProps, "records"> & { record: SetupRecord }) {
  const { label, kind, status, parentId, ownership, unit } = record;
  const customer = records.find(({ id }) => id === parentId);
  return (
    <Card>
      <Fact label="Name" value={label} />
      <Fact label="Type" value={kind} />
      <Fact label="Status" value={status} />
      {customer && <Fact label="Customer" value={customer.label} />}
      {ownership !== null && <Fact label="Ownership" value={ownership} />}
      {unit !== null && <Fact label="Unit" value={unit} />}
    </Card>
  );
}

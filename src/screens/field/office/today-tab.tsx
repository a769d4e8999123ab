import { use } from "react";
import { StyleSheet, Text, View } from "react-native";
import { counted } from "../../../basics/texts";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { formatPesos } from "../../../money-book/money";
import { isOfMoney, type OpenWork } from "../../../requests/open-work";
import { unplannedRest } from "../../../trips/other-quantity";
import { Card } from "../../../ui/frames/card";
import { LiveText } from "../../../ui/frames/live-text";
import { officeStyles } from "../../../ui/frames/office-styles";
import { Words } from "../../../ui/frames/words";
import { manilaDay } from "../../../ui/kit/manila-time";
import { MoneyFigure } from "../../../ui/kit/money-figure";
import { SectionLabel } from "../../../ui/kit/section-label";
import { TaskRow, type TaskRowProps } from "../../../ui/kit/task-row";
import { Ticket, TicketRow } from "../../../ui/kit/ticket";
import { tripNo } from "../../../ui/kit/trip-words";
import { useScheme } from "../../../ui/theme/scheme";
import { brand, space, type } from "../../../ui/theme/tokens";
import { useSnapshot } from "../../../ui/use-snapshot";
import { MoneyWaysContext, type MoneyWays } from "../../money/next-steps/saved-step";
import {
  countReports,
  isUnreviewedDelivery,
  useFieldToday,
  type CompanyToday,
  type TodayTrip,
} from "../dispatch/company-today";
import { changedReports, isUndecided, type MoneyDecisions } from "../drivers-reports/review-rows";
import { moneyPosition, useFieldMoney, type FieldMoneyState } from "../money/company-money";
import { unrecordedTasks } from "../money/unrecorded-tasks";
import { useOpenWork } from "../open-requests/other-work";
import type { StepPlace } from "./first-steps";
import { OwnerGuide } from "./owner-guide";

export interface TodayTabProps {
  runtime: FieldRuntime;
  rows: readonly FieldInboxRow[];
  decisions: MoneyDecisions;
  /** An approval of the owner's own is not confirmed. */
  hasOriginal: boolean;
  /** The last reading of the reports failed: there may be more of them. */
  isUnread: boolean;
  busy: boolean;
  /** The ways to where things are dealt with. A task whose screen is missing is only named. */
  open: { review(): void; changedReports(): void } & Readonly<
    Record<"trips" | "money" | "recovery" | "billing" | StepPlace, (() => void) | undefined>
  > & { oneTrip: ((id: string) => void) | undefined };
}

/** The owner's first page: what needs them now, and the way there. */
export function TodayTab(props: TodayTabProps) {
  const { runtime, rows, decisions, hasOriginal, busy, open } = props;
  const today = useFieldToday(runtime);
  const money = useFieldMoney(runtime);
  const work = useOpenWork(runtime);
  const ways = use(MoneyWaysContext);
  const inPart = today?.kind === "ready" ? today.inPart : [];
  const tasks = tasksOf({ ...props, inPart, money, work, ways });
  const isReading = busy || !decisions.isCurrent || money?.kind === "loading";
  // The first reading of all reports takes a while over a mobile line: what is shown is not all there is.
  const isFirstReading = (busy && rows.length === 0) || (!decisions.statusById && !decisions.hasFailed);
  const lease = useSnapshot(runtime.session);
  const isUrgent = hasOriginal || money?.kind === "pending" || (today?.kind === "ready" && today.retained);
  return (
    <>
      {lease && (
        <OwnerGuide
          runtime={runtime}
          userId={lease.userId}
          companyId={lease.companyId}
          today={today}
          urgent={isUrgent}
          busy={busy}
          go={open}
        />
      )}
      <MoneyNow money={money} />
      <SectionLabel>Needs you</SectionLabel>
      {tasks.map((task) => (
        <TaskRow key={task.title} {...task} disabled={busy} />
      ))}
      {(tasks.length === 0 || isFirstReading) && (
        <Card>
          <Words>{isReading ? "Checking what needs you…" : "Nothing needs you right now."}</Words>
        </Card>
      )}
      {today?.kind === "ready" && <TripsToday today={today} disabled={busy} onPress={open.trips} />}
    </>
  );
}

type Task = Pick<TaskRowProps, "tone" | "title" | "detail" | "onPress">;

interface TasksProps extends TodayTabProps, Pick<CompanyToday, "inPart"> {
  money: FieldMoneyState | undefined;
  work: OpenWork | null;
  ways: MoneyWays | null;
}

/** What waits for the owner, the most urgent first. */
function tasksOf({
  rows,
  decisions,
  hasOriginal,
  isUnread,
  inPart,
  money,
  work,
  ways,
  open,
}: TasksProps): readonly Task[] {
  const { review: deliveries } = countReports(rows);
  const lacksPhotos = rows.some((row) => isUnreviewedDelivery(row) && row.claim.evidence.length === 0);
  const changed = changedReports(rows, decisions).length;
  const undecided = decisions.statusById ? rows.filter((row) => isUndecided(row, decisions)).length : 0;
  const unbilled = money?.kind === "ready" ? money.unpriced.total : 0;
  const tasks: readonly (Task & { isDue: boolean })[] = [
    {
      isDue: hasOriginal,
      tone: "due",
      title: "A delivery review save is not confirmed",
      detail: "Check it before reviewing anything else",
      onPress: open.review,
    },
    {
      isDue: money?.kind === "pending" || isOfMoney(work),
      tone: "due",
      title: "A money save is not confirmed",
      detail: "Balances stay hidden until you check it",
      onPress: open.recovery,
    },
    {
      isDue: work === "dispatch",
      tone: "due",
      title: "A trip or setup save is not confirmed",
      detail: "Check it before planning trips or recording money",
      onPress: open.trips,
    },
    {
      isDue: isUnread || decisions.hasFailed,
      tone: "due",
      title: "Driver reports could not be checked",
      detail: "Open them to try again",
      onPress: open.review,
    },
    {
      isDue: deliveries > 0,
      tone: "wait",
      title: `${counted(deliveries, "delivery", "deliveries")} to review`,
      detail: `${lacksPhotos ? "Waiting" : "Photos in, waiting"} for approval`,
      onPress: open.review,
    },
    {
      isDue: undecided > 0,
      tone: "wait",
      title: `${counted(undecided, "expense or collection", "expenses and collections")} to decide`,
      detail: "Driver reports with money attached",
      onPress: open.money && open.review,
    },
    ...(money?.kind === "ready" ? unrecordedTasks(money, ways) : []).map((task) => ({
      isDue: true,
      ...task,
    })),
    {
      isDue: changed > 0,
      tone: "info",
      title: `${counted(changed, "report")} from an earlier assignment`,
      detail: "Can't be approved: see what to do instead",
      onPress: open.changedReports,
    },
    {
      isDue: inPart.length > 0,
      tone: "wait",
      title: `${counted(inPart.length, "part delivery", "part deliveries")}: plan the rest`,
      detail: inPart.slice(0, 2).map(restLine).join(", "),
      onPress: inPart.length === 1 && open.oneTrip ? () => open.oneTrip!(inPart[0]!.id) : open.trips,
    },
    {
      isDue: unbilled > 0,
      tone: "info",
      title: `${counted(unbilled, "delivered trip")} not billed`,
      detail: "Add charges in customer billing",
      onPress: open.money,
    },
  ];
  return tasks.filter(({ isDue }) => isDue);
}

const restLine = (trip: TodayTrip) => `${unplannedRest(trip)} · ${trip.customer.label}`;

interface TripsTodayProps {
  today: CompanyToday;
  disabled: boolean;
  onPress: (() => void) | undefined;
}

function TripsToday({ today: { counts, due }, disabled, onPress }: TripsTodayProps) {
  const { today, overdue, upcoming } = counts;
  const stranded = due.filter(({ lacksDriver }) => lacksDriver).length;
  const others = [
    stranded > 0 && `${stranded} without a Driver`,
    overdue > 0 && `${overdue} overdue`,
    upcoming > 0 && `${upcoming} coming up`,
  ];
  return (
    <TaskRow
      tone={stranded > 0 ? "due" : "info"}
      title={`${counted(today, "trip")} today`}
      detail={others.filter(Boolean).join(" · ") || "Nothing overdue"}
      action="View"
      onPress={onPress}
      disabled={disabled}
    />
  );
}

const UNREADABLE = "Balances could not be read. Nothing old or partial is shown.";
const WITHOUT_MONEY: Partial<Record<FieldMoneyState["kind"], string>> = {
  loading: "Reading balances…",
  offline: "Offline. Balances show again when the connection returns.",
  pending: "Hidden until the unconfirmed money save is checked.",
};

/** What customers owe the company, and how much of its cash drivers hold. */
function MoneyNow({ money }: { money: FieldMoneyState | undefined }) {
  useScheme();
  if (money?.kind !== "ready") {
    return (
      <Card title="Money position">
        <LiveText style={officeStyles.body}>{WITHOUT_MONEY[money?.kind ?? "loading"] ?? UNREADABLE}</LiveText>
      </Card>
    );
  }
  const { owed, customers, unapplied, cash, unbilled } = moneyPosition(money);
  const [free, ...others] = money.chargedNothing;
  return (
    <Ticket label="Money position" right={manilaDay(money.readAt)}>
      <View style={styles.owed}>
        <MoneyFigure size={30} color={brand.paperInk}>
          {formatPesos(owed)}
        </MoneyFigure>
        <Text style={[type.small, { color: brand.paperMute }]}>
          {`Owed by customers · ${counted(customers, "customer")}`}
        </Text>
      </View>
      {unapplied !== 0 && <TicketRow figure label="Paid, not yet applied" value={formatPesos(unapplied)} />}
      <TicketRow
        figure
        label="Cash with drivers"
        value={formatPesos(cash)}
        tone={cash < 0 ? "due" : undefined}
      />
      {/* To take a payment back, its charge is set to nothing first. An owner who stops there is reminded here. */}
      {free !== undefined && (
        <TicketRow
          figure
          label="Delivered, charged ₱0.00"
          value={others.length > 0 ? counted(others.length + 1, "trip") : `Trip ${tripNo(free)}`}
        />
      )}
      <TicketRow figure last label="Delivered, not billed" value={counted(unbilled, "trip")} />
    </Ticket>
  );
}

const styles = StyleSheet.create({ owed: { paddingVertical: space.sm } });

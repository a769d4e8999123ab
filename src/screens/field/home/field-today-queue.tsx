import { useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { isOpenTrip } from "../../../trips/rules";
import { AlertText } from "../../../ui/frames/alert-text";
import { Card } from "../../../ui/frames/card";
import { officeColors } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Note, Words } from "../../../ui/frames/words";
import { openFirst } from "../../../ui/kit/choices/in-order";
import { officeGroupLabel } from "../../../ui/kit/work-dates";
import { useScheme } from "../../../ui/theme/scheme";
import { radius, space, type } from "../../../ui/theme/tokens";
import { fieldRuntimeOwner } from "../../../workspaces/app-field-runtime";
import { workspaceCompanies } from "../../../workspaces/sample-company/accounts";
import {
  useFieldTodayWithReports,
  type CompanyToday,
  type FieldTodayState,
  type ReportCounts,
  type TodayTrip,
} from "../dispatch/company-today";
import { dispatchLabel, FieldWorkButton, openFieldWork } from "../dispatch/field-work-button";

const TITLE = "Company work today";

/** How many trips of a group are shown. The others are in dispatch. */
const MOST_TRIPS = 5;

const WITHOUT_WORK: Readonly<Record<Exclude<NonNullable<FieldTodayState>["kind"], "ready">, string>> = {
  driver: "Driver work and downloads are in Field work.",
  offline: "Offline simulation. Company work is not shown until the sample connection is restored.",
  loading: "Reading current company work…",
  error: "Company work could not be read. Open field work to check its current state.",
  signin: "Sign in as Office or Owner in field work to see this company's queue.",
};

/** What the company has to do today, on the home screen of preview builds. */
export function FieldTodayQueue() {
  const [runtime] = useState(() => fieldRuntimeOwner()?.runtime);
  return runtime ? <TodayQueue runtime={runtime} /> : null;
}

export function TodayQueue({ runtime }: { runtime: FieldRuntime }) {
  const today = useFieldTodayWithReports(runtime);
  if (!today) return null;
  if (today.kind === "ready") return <WorkToday {...today} />;
  return (
    <Card title={TITLE} text={WITHOUT_WORK[today.kind]}>
      {today.kind !== "loading" && <FieldWorkButton>{dispatchLabel(today)}</FieldWorkButton>}
    </Card>
  );
}

function WorkToday(work: CompanyToday & ReportCounts) {
  useScheme();
  const { company, today, counts, due, inPart, retained, review, changed } = work;
  const name = workspaceCompanies.find(({ id }) => id === company)?.name ?? "";
  const isToday = ({ workDate }: TodayTrip) => workDate === today;
  return (
    <>
      <Heading>{TITLE}</Heading>
      <Note>{`${name} · Manila ${today}`}</Note>
      <View style={styles.counts}>
        {(["overdue", "today", "upcoming", "unscheduled"] as const).map((group) => (
          <Text
            key={group}
            style={[
              styles.count,
              {
                color: officeColors.ink,
                borderColor: officeColors.line,
                backgroundColor:
                  group === "overdue" && counts.overdue > 0 ? officeColors.amberSoft : officeColors.surface,
              },
            ]}
          >
            {`${officeGroupLabel[group]} · ${counts[group]}`}
          </Text>
        ))}
      </View>
      {retained && (
        <Card>
          <AlertText style={type.body}>
            Your retained original save blocks new work. Recover it in field work before starting another
            action.
          </AlertText>
          <ReceiptAction onPress={openFieldWork}>Recover retained original</ReceiptAction>
        </Card>
      )}
      {review > 0 && <Words>{`Deliveries awaiting Office review · ${review}`}</Words>}
      {inPart.length > 0 && <Words>{`Part deliveries with a rest to plan · ${inPart.length}`}</Words>}
      {changed > 0 && <Words>{`Reports from an earlier assignment · ${changed}`}</Words>}
      <DueTrips group="overdue" trips={due.filter((trip) => !isToday(trip))} />
      <DueTrips group="today" trips={openFirst(due.filter(isToday), isOpenTrip)} />
      {due.length === 0 && <Words>No overdue or today's trips.</Words>}
      <FieldWorkButton>{dispatchLabel(work)}</FieldWorkButton>
    </>
  );
}

function DueTrips({ group, trips }: { group: "overdue" | "today"; trips: readonly TodayTrip[] }) {
  const label = officeGroupLabel[group];
  const others = trips.length - MOST_TRIPS;
  return (
    <>
      {trips.slice(0, MOST_TRIPS).map(({ id, customer, site, workDate, state, truck, driver }) => (
        <Card
          key={id}
          title={`${customer.label} · ${site.label}`}
          text={[label, group === "overdue" && workDate, state, truck.label, driver]
            .filter(Boolean)
            .join(" · ")}
        />
      ))}
      {others > 0 && (
        <Words>{`${others} more ${label.toLowerCase()} · open dispatch for the full queue`}</Words>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  counts: { flexDirection: "row", flexWrap: "wrap", gap: space.sm },
  count: {
    ...type.small,
    overflow: "hidden",
    borderWidth: 1,
    borderRadius: radius.ticket,
    paddingVertical: space.xs,
    paddingHorizontal: space.md,
  },
});

import {
  type ComponentType,
  type ReactElement,
  type ReactNode,
  useDeferredValue,
  useMemo,
  useState,
} from "react";
import { StyleSheet, View } from "react-native";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { unplannedRest } from "../../../trips/other-quantity";
import { quantityLabel } from "../../../trips/quantity-label";
import { Card } from "../../../ui/frames/card";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { pageStyles } from "../../../ui/frames/scrolling-page";
import { TextField } from "../../../ui/frames/text-field";
import { Heading, Line, Note, Words } from "../../../ui/frames/words";
import { FilterChips, type FilterOption } from "../../../ui/kit/choices/filter-chips";
import { Stamp } from "../../../ui/kit/stamp";
import { stateOnScreen, tripNo, tripState, tripWord } from "../../../ui/kit/trip-words";
import { officeGroupLabel, WORK_GROUPS } from "../../../ui/kit/work-dates";
import { useRoles } from "../../../ui/theme/scheme";
import { fieldRuntimeOwner } from "../../../workspaces/app-field-runtime";
import { workspaceCompanies } from "../../../workspaces/sample-company/accounts";
import { type FieldTodayState, type TodayTrip, useFieldToday } from "./company-today";
import { type CompanyTripFilter, companyTrips, EVERY_TRIP, TRIP_STATES } from "./company-trips";
import { dispatchLabel, FieldWorkButton } from "./field-work-button";

export interface FieldCompanyTripsProps {
  /**
   * The runtime of the office's workspace. The home screen of preview builds gives none: then the app's own is used.
   */
  runtime?: FieldRuntime;
  onPlan?(): void;
  /** The page around them: the list grows for years, so that only the rows near the screen are drawn. */
  Frame?: ComponentType<{ children: ReactNode; rows?: readonly ReactElement[] }>;
}

/** All trips of the company, and how far each has come. */
export function FieldCompanyTrips({ runtime, onPlan, Frame = InPlace }: FieldCompanyTripsProps) {
  const [ownRuntime] = useState(() => (runtime ? undefined : fieldRuntimeOwner()?.runtime));
  const today = useFieldToday(runtime ?? ownRuntime);
  const [filter, setFilter] = useState(EVERY_TRIP);
  const { cards, states, groups, total } = useFoundTrips(today, filter);
  if (!today) return null;

  const toFieldWork = !runtime && <FieldWorkButton>{dispatchLabel(today)}</FieldWorkButton>;
  if (today.kind !== "ready") {
    return (
      <Frame rows={[]}>
        <Card title="Company trips" text={WITHOUT_TRIPS[today.kind]}>
          {today.kind !== "loading" && toFieldWork}
        </Card>
      </Frame>
    );
  }
  if (today.trips.length === 0 && onPlan) {
    return (
      <Frame rows={[]}>
        <Card title="No trips yet" text="Trips appear here once they are planned in Dispatch.">
          <ReceiptAction primary onPress={onPlan}>
            Plan a trip
          </ReceiptAction>
        </Card>
      </Frame>
    );
  }

  const company = workspaceCompanies.find(({ id }) => id === today.company)?.name;
  return (
    <Frame rows={cards}>
      {!runtime && <Heading>Company trips</Heading>}
      <Note>{[company, `Manila ${today.today}`].filter(Boolean).join(" · ")}</Note>
      {toFieldWork}
      <TextField
        label="Search company trips"
        value={filter.query}
        onChangeText={(query) => setFilter({ ...filter, query })}
      />
      <FilterChips
        options={[
          chip("all", "All trips", total),
          ...TRIP_STATES.filter((state) => states[state] > 0 || state === filter.state).map((state) =>
            chip(state, tripWord(state), states[state]),
          ),
        ]}
        value={filter.state}
        onChange={(state) => setFilter({ ...filter, state })}
      />
      <FilterChips
        options={[
          chip("all", "All dates", total),
          ...WORK_GROUPS.filter((group) => groups[group] > 0 || group === filter.group).map((group) =>
            chip(group, officeGroupLabel[group], groups[group]),
          ),
        ]}
        value={filter.group}
        onChange={(group) => setFilter({ ...filter, group })}
      />
      <Heading>{`Company trips · ${cards.length}`}</Heading>
      {cards.length === 0 && (
        <Card title="No matching company trips">
          <ReceiptAction quiet onPress={() => setFilter(EVERY_TRIP)}>
            Clear company filters
          </ReceiptAction>
        </Card>
      )}
    </Frame>
  );
}

/** The trips that the filter finds. A typed letter is shown first, and the cards are drawn after it. */
function useFoundTrips(today: FieldTodayState, { query, state, group }: CompanyTripFilter) {
  const typed = useDeferredValue(query);
  return useMemo(() => {
    const [trips, day] = today?.kind === "ready" ? [today.trips, today.today] : [[], ""];
    const { rows, ...counts } = companyTrips(trips, { query: typed, state, group }, day);
    return { ...counts, cards: rows.map((trip) => <TripCard key={trip.id} trip={trip} />) };
  }, [today, typed, state, group]);
}

const WITHOUT_TRIPS: Readonly<Record<Exclude<NonNullable<FieldTodayState>["kind"], "ready">, string>> = {
  driver: "Driver work and downloads are in Field work.",
  offline: "Offline simulation. Company trips are not shown until the sample connection is restored.",
  loading: "Reading current company trips…",
  error: "Company trips could not be read. Open field work to check their current state.",
  signin: "Sign in as Office or Owner in field work to see this company's trips.",
};

const chip = <Value extends string>(value: Value, label: string, count: number): FilterOption<Value> => ({
  value,
  label: `${label}  ${count}`,
  accessibilityLabel: `Company ${label} ${count}`,
});

function TripCard({ trip }: { trip: TodayTrip }) {
  const { due } = useRoles();
  const { id, customer, site, truck, driver, lacksDriver, lines, workDate, parentId, remainderId } = trip;
  const state = stateOnScreen(trip);
  const rest = unplannedRest(trip);
  const plan = `${tripWord(state)} · ${truck.label} · ${driver}`;
  return (
    <Card>
      <View style={officeStyles.between}>
        <Line strong style={styles.place}>{`${customer.label} · ${site.label}`}</Line>
        <Stamp tone={tripState[state]?.tone ?? "info"}>{tripWord(state)}</Stamp>
      </View>
      {lacksDriver ? (
        <Line strong color={due}>
          {plan}
        </Line>
      ) : (
        <Words>{plan}</Words>
      )}
      <Words>
        {lines.map(({ label, quantity, unit }) => `${quantityLabel(quantity)} ${unit} ${label}`).join(" + ")}
      </Words>
      <Words>{`Work date: ${workDate ?? "Unscheduled"}`}</Words>
      <Words selectable>{`Trip ${tripNo(id)}`}</Words>
      {parentId !== null && <Words>{`Rest of trip ${tripNo(parentId)}`}</Words>}
      {rest !== "" && <Line strong color={due}>{`Rest not planned: ${rest}`}</Line>}
      {remainderId !== null && <Words>{`Rest carried to trip ${tripNo(remainderId)}`}</Words>}
    </Card>
  );
}

/** Shows all rows at once, on a page that has other things, too, and scrolls by itself. */
const InPlace = ({ children, rows }: { children: ReactNode; rows?: readonly ReactElement[] }) => (
  <View style={pageStyles.column}>
    {children}
    {rows}
  </View>
);

// Large letters leave too little room beside the stamp, which then goes below.
const styles = StyleSheet.create({ place: { flexGrow: 1, flexShrink: 1, flexBasis: "50%" } });

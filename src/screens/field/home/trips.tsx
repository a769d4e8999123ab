import { useState } from "react";
import { Card } from "../../../ui/frames/card";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Words } from "../../../ui/frames/words";
import { FilterChips } from "../../../ui/kit/choices/filter-chips";
import { SearchField } from "../../../ui/kit/search-field";
import type { LabTrips } from "../../../workspaces/lab/lab-trips";
import {
  filterTrips,
  statusLabels,
  type OverviewTrip,
  type TripStatus,
} from "../../company/trip-lab/trip-overview";
import { FieldCompanyTrips } from "../dispatch/field-company-trips";
import { isLoaded, useOverview } from "./lab-overview";
import { NewLabTrip } from "./new-lab-trip";
import { OfficeShell } from "./office-shell";
import { OverviewState } from "./overview-state";
import { TripCard } from "./trip-card";

type Filter = TripStatus | "all";

const FILTERS: readonly Filter[] = [
  "all",
  "assigned",
  "draft",
  "local",
  "reported",
  "confirmed",
  "cancelled",
  "failed",
];

export interface TripsProps {
  /** The status to begin with, as the route gives it. */
  filter?: unknown;
  openTrips?: () => LabTrips;
}

/** The Trips tab: the company's trips, and below them those that people practise with. */
export function Trips({ filter: firstFilter, openTrips }: TripsProps) {
  const overview = useOverview(openTrips);
  const [search, setSearch] = useState("");
  const [filter, setFilter] = useState(() => FILTERS.find((each) => each === firstFilter) ?? "all");

  function clear() {
    setSearch("");
    setFilter("all");
  }

  return (
    <OfficeShell active="Trips">
      <FieldCompanyTrips />
      {overview.preview && <NewLabTrip overview={overview} />}
      <SearchField
        label="Search customer, site or trip"
        accessibilityLabel="Search trips"
        clearLabel="Clear search"
        value={search}
        onChangeText={setSearch}
      />
      <OverviewState state={overview} />
      {isLoaded(overview) && (
        <FoundTrips
          rows={overview.rows}
          search={search}
          filter={filter}
          onFilter={setFilter}
          onClear={clear}
        />
      )}
    </OfficeShell>
  );
}

interface FoundTripsProps {
  rows: readonly OverviewTrip[];
  search: string;
  filter: Filter;
  onFilter(filter: Filter): void;
  onClear(): void;
}

function FoundTrips({ rows, search, filter, onFilter, onClear }: FoundTripsProps) {
  const shown = filterTrips(rows, search, filter);
  const chips = FILTERS.flatMap((value) => {
    const count = filterTrips(rows, "", value).length;
    if (value !== "all" && value !== filter && count === 0) return [];
    const label = value === "all" ? "All" : statusLabels[value];
    return [{ value, label: `${label}  ${count}`, accessibilityLabel: `${label} ${count}` }];
  });
  return (
    <>
      <FilterChips options={chips} value={filter} onChange={onFilter} />
      <Heading>{`Local trips · ${shown.length}`}</Heading>
      <Words>Local samples · Nothing uploaded</Words>
      {shown.map((trip) => (
        <TripCard key={`${trip.source}/${trip.id}`} trip={trip} />
      ))}
      {shown.length === 0 && (
        <Card title="No matching trips" text="Try another customer, site or status.">
          <ReceiptAction quiet onPress={onClear}>
            Clear filters
          </ReceiptAction>
        </Card>
      )}
    </>
  );
}

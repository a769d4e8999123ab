/*
 * Splits the sample assignments by whether a stored report carries their id, and lets the driver
 * search them, open their trip or start a report. In a preview session the reports come from
 * `useReports`; an error, or storage that isn't ready yet, ends the path there, so the list mounts
 * only once the reports are known. The list holds just the search text and the chosen filter as
 * state and derives counts, rows and the next card on each render. A change of `reports` therefore
 * moves an assignment between the filters by itself.
 */
import { useRouter } from "expo-router";
import { useState } from "react";
import { isFound } from "../../../basics/texts";
import { isSessionPreview } from "../../../session/settings";
import { AlertText } from "../../../ui/frames/alert-text";
import { Card } from "../../../ui/frames/card";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { LiveText } from "../../../ui/frames/live-text";
import { LocalNotice } from "../../../ui/frames/local-notice";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Words } from "../../../ui/frames/words";
import { FilterChips } from "../../../ui/kit/choices/filter-chips";
import { optionsOf } from "../../../ui/kit/choices/options";
import { SearchField } from "../../../ui/kit/search-field";
import { useReports } from "../../../ui/lab-reports";
import { assignments, type SampleAssignment } from "../../../workspaces/lab/assignments";
import { DeliveryCard } from "./delivery-card";

/** The sample driver's deliveries: those to report, and those whose report lies on this phone. */
export function Deliveries({ isPreview = isSessionPreview }: { isPreview?: boolean }) {
  const router = useRouter();
  return (
    <DetailScreen title="Your deliveries" subtitle="Your assigned loads, ready to report">
      {isPreview ? (
        <SampleDeliveries />
      ) : (
        <Words>Local sample deliveries are unavailable in a connected build.</Words>
      )}
      <ReceiptAction quiet onPress={() => router.push("/more")}>
        More tools
      </ReceiptAction>
    </DetailScreen>
  );
}

/**
 * The error is tested before `ready`, so a failure shows as such and not as a wait without end.
 * Search and filter live further down, in `DeliveryList`, and start afresh whenever one of the two
 * early returns has unmounted it.
 */
function SampleDeliveries() {
  const { reports, ready, error } = useReports();
  if (error !== "") return <AlertText>{error}</AlertText>;
  if (!ready) return <LiveText>Opening encrypted storage…</LiveText>;
  // Matched by `trip_id`, not by the report's own id; two reports of one trip would still count as
  // one delivery.
  return <DeliveryList savedIds={new Set(reports.map((report) => report.trip_id))} />;
}

type Filter = "pending" | "saved" | "all";

const FILTERS = optionsOf<Filter>({ pending: "To report", saved: "Saved locally", all: "All" });

/**
 * Title and text for an empty list. The `Record` type demands a text for each filter, so a filter
 * added to `Filter` won't compile until it has one here.
 */
const NONE: Readonly<Record<Filter | "search", readonly [title: string, text: string]>> = {
  search: ["No matching deliveries", "Try a customer, site, truck, material or trip reference."],
  pending: [
    "No deliveries left to report",
    "Your reports are saved locally. They still need upload and office review.",
  ],
  saved: ["No saved delivery reports yet", "Choose another filter to see your sample assignments."],
  all: ["No deliveries available", "Choose another filter to see your sample assignments."],
};

function DeliveryList({ savedIds }: { savedIds: ReadonlySet<string> }) {
  const router = useRouter();
  const [search, setSearch] = useState("");
  const [filter, setFilter] = useState<Filter>("pending");
  // Pending and saved never overlap and together make up all: with three assignments and one
  // reported, the chips say 2, 1 and 3. A report whose trip is no sample assignment counts
  // nowhere.
  const of: Record<Filter, readonly SampleAssignment[]> = {
    pending: assignments.filter(({ id }) => !savedIds.has(id)),
    saved: assignments.filter(({ id }) => savedIds.has(id)),
    all: assignments,
  };
  // The search narrows the chosen filter only. The chip counts are taken from `of` and so ignore
  // it.
  const shown = of[filter].filter((assignment) => isFound(textOf(assignment), search));
  // Undefined when no shown delivery is left to report, as under the saved filter; then no card is
  // marked as next.
  const next = shown.find(({ id }) => !savedIds.has(id));
  // Blanks alone don't count as a search here, so the text of the filter is shown for them.
  const [noneTitle, noneText] = NONE[search.trim() === "" ? filter : "search"];
  return (
    <>
      <LocalNotice title={`${of.pending.length} to report · ${of.saved.length} saved locally`}>
        Sample assignments only. Reports stay on this phone; upload and office review are unavailable in this
        lab.
      </LocalNotice>
      <ReceiptAction opens onPress={() => router.push("/reports")}>
        View saved reports
      </ReceiptAction>
      <SearchField label="Search deliveries" value={search} onChangeText={setSearch} />
      <FilterChips
        options={FILTERS.map(({ value, label }) => ({
          value,
          label: `${label}  ${of[value].length}`,
          accessibilityLabel: `${label} ${of[value].length}`,
        }))}
        value={filter}
        onChange={(chosen) => setFilter(chosen)}
      />
      <LiveText>{`${shown.length} of ${assignments.length} deliveries shown`}</LiveText>
      {(search !== "" || filter !== "pending") && (
        <ReceiptAction
          quiet
          onPress={() => {
            // Both go back together, as either one alone could still hide deliveries.
            setSearch("");
            setFilter("pending");
          }}
        >
          Reset view
        </ReceiptAction>
      )}
      {shown.map((assignment) => (
        <DeliveryCard
          key={assignment.id}
          trip={assignment}
          saved={savedIds.has(assignment.id)}
          isNext={assignment === next}
          openTrip={(id) => router.push({ pathname: "/trip-detail", params: { id, source: "field" } })}
          reportDelivery={(tripId) => router.push({ pathname: "/report", params: { tripId } })}
        />
      ))}
      {shown.length === 0 && (
        <Card title={noneTitle}>
          <Words>{noneText}</Words>
        </Card>
      )}
    </>
  );
}

/** What a delivery is searched by. */
const textOf = ({ id, customer, site, truck, material }: SampleAssignment) =>
  [id, customer, site, truck, material].join(" ");

/*
 * Finds one trip in the lab's overview by the id and source from the route, and shows its plan
 * with the step that comes next. The source picks that step: a field trip leads to reporting the
 * delivery, and any other to choosing a driver and to dispatch. A message about the overview
 * stands above the plan, and a trip that can't be found gets a sentence of its own once loading is
 * over.
 */
import { useRouter } from "expo-router";
import { Card } from "../../../ui/frames/card";
import { DetailItem } from "../../../ui/frames/detail-item";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { LocalNotice } from "../../../ui/frames/local-notice";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Words } from "../../../ui/frames/words";
import type { LabTrips } from "../../../workspaces/lab/lab-trips";
import type { OverviewTrip } from "../../company/trip-lab/trip-overview";
import { TripStatusBadge } from "../../company/trip-lab/trip-status-badge";
import { isLoaded, useOverview } from "./lab-overview";
import { OverviewState } from "./overview-state";

export interface TripDetailProps {
  /** The trip's id and source, as the route gives them. */
  id?: unknown;
  /**
   * Left unknown because a route parameter can be missing or a list. It is only compared, never
   * converted, so such a value simply matches no trip.
   */
  source?: unknown;
  /**
   * Passed on to the overview as it is, so a caller can supply the lab to read from.
   */
  openTrips?: () => LabTrips;
}

/** One of the lab's trips, and what comes next for it. */
export function TripDetail({ id, source, openTrips }: TripDetailProps) {
  const overview = useOverview(openTrips);
  // Tells a trip that is missing from one that hasn't been read yet. Without it, the sentence
  // about a missing trip would show during loading.
  const loaded = isLoaded(overview);
  // Both parts must match, since an id alone doesn't say which source it belongs to.
  const trip = loaded ? overview.rows.find((row) => row.id === id && row.source === source) : undefined;
  return (
    <DetailScreen title={trip?.customer ?? "Trip details"} subtitle="Delivery plan and next action">
      <OverviewState state={overview} />
      {trip && <TripPlan trip={trip} isWaiting={overview.retainedRequest} />}
      {loaded && !trip && <Words>This trip is not in the local sample list.</Words>}
    </DetailScreen>
  );
}

interface TripPlanProps {
  trip: OverviewTrip;
  /** Another save has to be settled first. */
  isWaiting: boolean;
}

/**
 * Only the dispatch step is told about a waiting save, so a field trip can still be reported while
 * one is unsettled. For a field trip the driver's value is labelled as the assignment type.
 */
function TripPlan({ trip, isWaiting }: TripPlanProps) {
  const { id, source, site, quantity, truck, driver, status } = trip;
  return (
    <>
      <TripStatusBadge status={status} />
      <Card title="Delivery plan">
        <DetailItem icon="map-marker-outline" label="Delivery site" value={site} />
        <DetailItem icon="cube-outline" label="Planned materials & quantity" value={quantity} />
        <DetailItem icon="truck-outline" label="Truck" value={truck} />
        <DetailItem
          icon="account-outline"
          label={source === "field" ? "Assignment type" : "Driver"}
          value={driver}
        />
      </Card>
      {source === "field" ? <ReportStep trip={trip} /> : <DispatchStep trip={trip} isWaiting={isWaiting} />}
      <Card title="Trip reference">
        <Words selectable>{id}</Words>
      </Card>
      <Words>Local sample · Nothing sent to the office</Words>
    </>
  );
}

/**
 * For field trips alone. It needs no more than the id, which goes to the report screen as tripId,
 * and the status, which says whether a report exists already.
 */
function ReportStep({ trip: { id, status } }: { trip: OverviewTrip }) {
  const router = useRouter();
  // A saved report replaces the button for reporting with the way to the saved reports, so this
  // screen doesn't offer a second report for the same trip.
  if (status === "local") {
    return (
      <>
        <LocalNotice title="Report saved locally">
          This report is saved on this phone only. Office review and confirmation have not happened.
        </LocalNotice>
        <ReceiptAction primary onPress={() => router.push("/reports")}>
          View saved reports
        </ReceiptAction>
      </>
    );
  }
  // Reached with any other status, not just "assigned".
  return (
    <>
      <LocalNotice title="Ready to report">
        Record the actual quantity, receiver and a sample photo. Saving works without internet; upload is
        unavailable in this lab.
      </LocalNotice>
      <ReceiptAction primary onPress={() => router.push({ pathname: "/report", params: { tripId: id } })}>
        Report delivery
      </ReceiptAction>
    </>
  );
}

/**
 * The driver can be chosen only while the trip is a draft or assigned; with another status the
 * button is absent. A waiting save merely disables it, and leaves the way to dispatch and recovery
 * open.
 */
function DispatchStep({ trip: { id, status }, isWaiting }: TripPlanProps) {
  const router = useRouter();
  return (
    <>
      {(status === "draft" || status === "assigned") && (
        <ReceiptAction
          primary
          disabled={isWaiting}
          onPress={() => router.push({ pathname: "/trip-editor", params: { tripId: id } })}
        >
          Choose driver
        </ReceiptAction>
      )}
      <Words>Use the sample controls to review this trip’s current revision before changing it.</Words>
      <ReceiptAction
        opens
        accessibilityLabel="Open dispatch & recovery"
        onPress={() => router.push("/trip-dispatch")}
      >
        Dispatch & recovery
      </ReceiptAction>
    </>
  );
}

/*
 * Shows the office the claims of all drivers, with filters by trip and by status, and lets it open
 * one for review. The filters are state of this component: records are narrowed by trip first,
 * then by status, and the result is reversed for display. The chip counts come from the same two
 * steps, so they agree with the list. While a claim is under review the filters and the review
 * buttons are locked, and that claim's card is left out. Which claim is under review is held by
 * the caller, which learns of a choice through review.
 */
import { useState } from "react";
import { Text, View } from "react-native";
import { Icon } from "react-native-paper";
import { counted } from "../../basics/texts";
import { byCodeUnits } from "../../money-book/canonical-json";
import type { ExpenseRecord } from "../../money-book/model/records";
import { Card } from "../../ui/frames/card";
import { useNewStep } from "../../ui/frames/held-presses";
import { LiveText } from "../../ui/frames/live-text";
import { officeStyles } from "../../ui/frames/office-styles";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Heading, Words } from "../../ui/frames/words";
import type { ChoiceRequest } from "../../ui/kit/choices/expense-choices";
import { FilterChips } from "../../ui/kit/choices/filter-chips";
import { optionsOf } from "../../ui/kit/choices/options";
import { SelectionField } from "../../ui/kit/choices/selection-field";
import { useRoles, useScheme } from "../../ui/theme/scheme";
import { ExpenseSummary } from "./expense-summary";

/**
 * "all" exists only for the filter; no record carries it as a status.
 */
type StatusFilter = ExpenseRecord["status"] | "all";

/**
 * The Record type makes the compiler ask for a label here as soon as a record can have a further
 * status.
 */
const STATUS: Readonly<Record<StatusFilter, string>> = {
  pending: "Pending",
  approved: "Approved",
  rejected: "Rejected",
  all: "All",
};
const STATUSES = optionsOf(STATUS);
const ALL_TRIPS = "All trips";

/**
 * The claim under review has to be the very object that is in records. Cards are compared by
 * identity, so an equal copy would leave its card in the queue.
 */
export interface ExpenseQueueProps {
  /** In the order of the book. */
  records: readonly ExpenseRecord[];
  /** The claim that is under review. Its card is left out of the queue. */
  underReview: ExpenseRecord | undefined;
  disabled: boolean;
  /**
   * Opens a list of choices for the trip filter; the pick comes back through the request's own
   * choose callback.
   */
  choose(request: ChoiceRequest): void;
  review(expenseId: string): void;
}

/** The claims of all drivers, as the office goes through them. */
export function ExpenseQueue({ records, underReview, disabled, choose, review }: ExpenseQueueProps) {
  const { muted } = useRoles();
  const [status, setStatus] = useState<StatusFilter>("pending");
  const [tripId, setTrip] = useState("");
  // One claim is reviewed at a time. This locks the filters, the reset and the review button of
  // every other card until that review is closed.
  const isClosed = disabled || underReview !== undefined;
  useNewStep(underReview?.id);
  // An empty trip id means no trip filter. In that case this is the records prop itself, not a
  // copy.
  const ofTrip = tripId === "" ? records : records.filter((record) => record.tripId === tripId);
  // Takes the status as an argument, so that it serves both the list and the count on each chip.
  const ofStatus = (wanted: StatusFilter) =>
    wanted === "all" ? ofTrip : ofTrip.filter((record) => record.status === wanted);
  // Copied because reverse works in place, and with "all" and no trip chosen the array would be
  // the caller's own records. Records a, b, c are shown as c, b, a. The claim under review is
  // still in here and is counted as shown; it is skipped only when the cards are drawn.
  const shown = [...ofStatus(status)];
  shown.reverse();
  // Only this claim's button is drawn as primary, so that one next step stands out. It is
  // undefined when the list holds no pending claim.
  const firstPending = shown.find((record) => record.status === "pending");

  function chooseTrip() {
    // Taken from all records, not from the filtered ones, so the office can go from one trip
    // straight to another. The Set lists a trip with several claims once, and a trip without
    // claims isn't offered.
    const trips = [...new Set(records.map((record) => record.tripId))];
    trips.sort(byCodeUnits);
    const options = trips.map((id) => ({ value: id, label: id }));
    // The empty value matches the initial state of the trip filter, so choosing "All trips" undoes
    // it.
    choose({
      title: "Filter expense queue by trip",
      options: [{ value: "", label: ALL_TRIPS }, ...options],
      choose: setTrip,
    });
  }
  // Goes back to the pending claims of all trips, the state the queue starts in, and not to "all".
  function reset() {
    setTrip("");
    setStatus("pending");
  }
  return (
    <>
      <ClaimCount count={records.length} />
      <Card>
        <View style={officeStyles.row}>
          <Icon source="clipboard-text-outline" size={24} color={muted} />
          <Heading>Office expense queue</Heading>
        </View>
        <Words>
          Filters use the original claim trip. Pending claims first. Open the claim and its supporting photos
          before making a decision.
        </Words>
        <SelectionField
          label="Filter trip"
          icon="truck-outline"
          value={tripId || ALL_TRIPS}
          placeholder={ALL_TRIPS}
          disabled={isClosed}
          onPress={chooseTrip}
        />
        <FilterChips
          options={STATUSES.map(({ value, label }) => {
            // Counts within the chosen trip. If its one claim is rejected, the chips read Pending
            // 0, Approved 0, Rejected 1 and All 1, whatever other trips hold.
            const { length } = ofStatus(value);
            return {
              value,
              label: `${label} · ${length}`,
              accessibilityLabel: `Queue ${label}: ${length}`,
            };
          })}
          value={status}
          disabled={isClosed}
          onChange={(next) => setStatus(next)}
        />
        <LiveText>
          {`${shown.length} of ${records.length} claims shown · ${STATUS[status]} · ${tripId || ALL_TRIPS}`}
        </LiveText>
        {(tripId !== "" || status !== "pending") && (
          <ReceiptAction quiet disabled={isClosed} onPress={reset}>
            Reset review filters
          </ReceiptAction>
        )}
        {underReview && (
          <Words>Close the current review to change filters. Your review note stays with this claim.</Words>
        )}
      </Card>
      {shown.length === 0 && <EmptyQueue hasClaims={records.length > 0} isPending={status === "pending"} />}
      {shown.map(
        (record) =>
          record !== underReview && (
            <Card key={record.id}>
              <ExpenseSummary record={record} />
              {record.status === "pending" && (
                <ReceiptAction
                  primary={record === firstPending}
                  opens
                  accessibilityLabel={`Review expense ${record.id}`}
                  disabled={isClosed}
                  onPress={() => review(record.id)}
                >
                  Review expense
                </ReceiptAction>
              )}
            </Card>
          ),
      )}
    </>
  );
}

/** The heading of a list of claims, with their number. */
export function ClaimCount({ count }: { count: number }) {
  useScheme();
  return (
    <Text role="heading" aria-level={2} style={officeStyles.section}>
      {counted(count, "local expense claim")}
    </Text>
  );
}

/**
 * Tells a book without claims from filters that match none, so that an empty view isn't taken for
 * a trip without costs.
 */
function EmptyQueue({ hasClaims, isPending }: { hasClaims: boolean; isPending: boolean }) {
  if (!hasClaims) {
    return (
      <Card title="No local claims yet" text="Saved sample expenses will appear here for office review." />
    );
  }
  return (
    <Card
      title={isPending ? "No pending claims in this view" : "No claims match these filters"}
      text="Change the trip or status to see other saved claims. A filtered empty view does not mean the trip has no costs."
    />
  );
}

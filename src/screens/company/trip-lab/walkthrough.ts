/*
 * Holds the sample trip, the people who act on it and the steps that move it along. The screen's
 * reducer calls walk, which picks the rule for the step, runs it as the office, the owner or the
 * driver, and returns a new walkthrough. A step that the rules refuse throws, and walk turns that
 * into a message while the trip stays as it was. Nothing here is stored, so a restart simply
 * builds the sample again.
 */
import type { ActorFacts } from "../../../money-book/model/snapshots";
import {
  approveMissingProof,
  assign,
  cancel,
  confirm,
  createRemainder,
  draft,
  reportDelivery,
  type DriverInput,
  type ReportInput,
} from "../../../trips/rules";
import type { Trip } from "../../../trips/trip";

const companyId = "sample-company";
/**
 * Shared by all the sample people, so that they belong to the same company as the trip's records.
 */
const present = { companyId, active: true, aal: "aal2" } as const;

/**
 * The driver who reports and the one the trip is assigned to share a userId. With two different
 * ones, the report would come from somebody who doesn't have the trip.
 */
export const office: ActorFacts = { ...present, userId: "sample-office", role: "office" };
export const owner: ActorFacts = { ...present, userId: "sample-owner", role: "owner" };
export const driver: ActorFacts = { ...present, userId: "sample-driver", role: "driver" };
/** The same driver, as a trip is given to them. */
export const assignedDriver: DriverInput = { ...present, userId: driver.userId, role: "driver" };

/**
 * The site's customerId is the id of the customer record above it, so keep the two alike. The
 * quantity is text, as if typed in a form.
 */
export function sampleTrip(): Trip {
  const record = (id: string, label: string) => ({ id, companyId, active: true, label });
  return draft(office, {
    id: "DEMO-001",
    customer: record("customer", "Sample Hardware"),
    site: { ...record("site", "Sample construction site"), customerId: "customer" },
    truck: record("truck", "Sample Truck 01"),
    lines: [{ id: "sand-line", material: { ...record("sand", "Washed sand"), unit: "m3" }, quantity: "6" }],
  });
}

/** What the driver enters, as it was typed. */
export interface DeliveryEntries {
  readonly quantity: string;
  readonly receiver: string;
  readonly hasPhoto: boolean;
  readonly hasFailed: boolean;
  /** What happened, when the delivery failed. */
  readonly reason: string;
}

/**
 * Hands the entries on as they were typed. Checking them is left to reportDelivery, which refuses
 * a quantity like "4,5" with a message for the screen.
 */
export function sampleReport(trip: Trip, entries: DeliveryEntries): ReportInput {
  const { quantity, receiver, hasPhoto, hasFailed, reason } = entries;
  // The report and its photo carry the same id, which ties the photo to this report as tripId ties
  // it to the trip. It can be fixed because a walkthrough has one report at most.
  const id = "sample-source-001";
  const photo = {
    id: "sample-photo-001",
    companyId: trip.companyId,
    tripId: trip.id,
    reportId: id,
    verified: true,
  };
  // The typed quantity is a single one, so it goes to the trip's first line.
  return {
    id,
    outcome: hasFailed ? "failed" : "delivered",
    receiver,
    reason,
    actual: trip.lines.slice(0, 1).map((line) => ({ lineId: line.id, quantity })),
    photos: hasPhoto ? [photo] : [],
  };
}

export interface Walkthrough {
  readonly trip: Trip;
  /** The trip that what was not delivered has been split into. */
  readonly child: Trip | null;
  /** Why the last step was refused; empty when it wasn't. */
  readonly message: string;
}

export const startWalkthrough = (): Walkthrough => ({ trip: sampleTrip(), child: null, message: "" });

/**
 * The kinds come from the keys of STEPS, so a step added there can be sent without a change here.
 * A report stands apart because it carries entries.
 */
export type WalkthroughStep =
  | { readonly kind: keyof typeof STEPS | "restart" }
  | { readonly kind: "report"; readonly entries: DeliveryEntries };

/** Takes a step in the name of the person who may take it, under the rules of real trips. */
export function walk(before: Walkthrough, step: WalkthroughStep): Walkthrough {
  // Drops the remainder trip and the message along with the old trip.
  if (step.kind === "restart") return startWalkthrough();
  const { trip } = before;
  try {
    const after = step.kind === "report" ? reported(trip, step.entries) : STEPS[step.kind](trip);
    // What the step returned goes over what was there. A split brings a new trip and a child; the
    // other steps bring a trip alone and leave the child as it is.
    return { ...before, ...after, message: "" };
  } catch (failure) {
    const unknown = step.kind === "split" ? "Unable to create remainder." : "Unable to update this sample.";
    // Keeps trip and child, so a refused step can be tried again after a correction. The general
    // wording is for thrown values that are no Error and so bring no message.
    return { ...before, message: failure instanceof Error ? failure.message : unknown };
  }
}

const reported = (trip: Trip, entries: DeliveryEntries) => ({
  trip: reportDelivery(trip, driver, trip.version, sampleReport(trip, entries)),
});

/**
 * Each entry returns the parts of the walkthrough that it changes. The rules get the version of
 * the very trip they are given. That this stands below walk does no harm, since walk first reads
 * it when a step is taken.
 */
const STEPS = {
  assign: (trip: Trip) => ({ trip: assign(trip, office, trip.version, assignedDriver) }),
  confirm: (trip: Trip) => ({ trip: confirm(trip, office, trip.version) }),
  approve(trip: Trip) {
    const reason = "Sample owner reviewed missing proof";
    return { trip: approveMissingProof(trip, owner, trip.version, trip.report?.id ?? "", reason) };
  },
  // The parent comes back changed as well and has to replace the trip: its remainderId is what
  // takes the split button away.
  split(trip: Trip) {
    const { parent, child } = createRemainder(trip, office, trip.version, "DEMO-002");
    return { trip: parent, child };
  },
  cancel: (trip: Trip) => ({ trip: cancel(trip, office, trip.version, "Sample customer cancellation") }),
};

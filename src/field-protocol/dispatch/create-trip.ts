/*
 * Drafts a trip from setup records that the office picked. `check` vets the form of ids,
 * references and lines without looking at the plan. `apply` then finds the record behind each
 * reference, hands `draft` what the trip needs of it, and adds the trip to the plan, with a first
 * schedule entry if a day was given.
 */
import { id, isQuantityText } from "../../trips/checks";
import { draft, MOST_LINES } from "../../trips/rules";
import type { LinkedRecord } from "../../trips/trip";
import { exact } from "../checks";
import { ensure } from "../field-error";
import { newDispatchId, version } from "./checks";
import type { DispatchRule } from "./command-rule";
import type { CreateTrip, RecordReference } from "./commands";
import { requireRoomFor, withNewTrip, type DispatchPlan } from "./plan";
import type { SetupKind, SetupRecord } from "./setup-records";
import { workDate } from "./work-dates";

const MEMBERS = ["tripId", "customer", "site", "truck", "lines"] as const;

export const createTrip: DispatchRule<CreateTrip> = {
  members: { 1: MEMBERS, 2: [...MEMBERS, "workDate"] },
  // A protocol 1 command has no `workDate`; the default makes that the same as null, a trip
  // without a day.
  check({ tripId, customer, site, truck, lines, workDate: day = null }) {
    newDispatchId(tripId);
    if (day !== null) workDate(day);
    for (const record of [customer, site, truck]) requireReference(record);
    ensure(Array.isArray(lines) && lines.length >= 1 && lines.length <= MOST_LINES);
    const seen = new Set<string>();
    for (const line of lines as unknown[]) {
      exact(line, "id material quantity");
      newDispatchId(line.id);
      // A delivery states its quantities by line id, so two lines of a trip can't share one.
      ensure(!seen.has(line.id));
      seen.add(line.id);
      requireReference(line.material);
      ensure(isQuantityText(line.quantity));
    }
  },
  outcome: ({ tripId }) => ({ recordId: tripId, version: 1, childId: null }),
  apply(plan, { tripId, workDate: day = null, ...wanted }, { actor, mostTrips }) {
    requireRoomFor(plan, tripId, mostTrips);
    const customer = referred(plan, "customer", wanted.customer);
    const site = referred(plan, "site", wanted.site);
    const truck = referred(plan, "truck", wanted.truck);
    // The site brings along the customer from its own record, not the one that the command names.
    const trip = draft(actor, {
      id: tripId,
      customer: linked(customer),
      site: { ...linked(site), customerId: site.parentId! },
      truck: linked(truck),
      lines: wanted.lines.map((line) => {
        const material = referred(plan, "material", line.material);
        return { ...line, material: { ...linked(material), unit: material.unit! } };
      }),
    });
    // Without a day, `schedules` is left out, so the plan's list stays untouched.
    return {
      ...withNewTrip(plan, trip),
      ...(day !== null && { schedules: [...plan.schedules, { tripId, workDate: day, version: 1 }] }),
    };
  },
};

function requireReference(value: unknown): void {
  exact(value, "id version");
  id(value.id);
  version(value.version);
}

/** Finds a setup record, which must still be as the office saw it: it may have been renamed or archived since. */
function referred({ records }: DispatchPlan, kind: SetupKind, seen: RecordReference): SetupRecord {
  const record = records.find(({ id: recordId }) => recordId === seen.id);
  // A reference carries no kind, so that is checked as well: a customer's id given for the truck
  // is found, yet refused.
  ensure(
    record &&
      !record.legacy &&
      record.kind === kind &&
      record.status === "active" &&
      record.version === seen.version,
    "conflict",
  );
  return record;
}

/**
 * `active` can be true outright, because the records come from `referred`, which refuses any that
 * aren't active.
 */
function linked({ id: recordId, companyId, label }: SetupRecord): LinkedRecord {
  return { id: recordId, companyId, active: true, label };
}

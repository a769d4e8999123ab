/*
 * Lets owners and office members list, create, assign and cancel a company's trips. The three
 * writes share one path: the body becomes a command, the command is checked against stored
 * receipts, and only a new one reaches the trip rules. The changed trip and its receipt are then
 * stored together, and the result route reads those receipts back.
 */
import { randomUUID } from "node:crypto";
import { requireTeam } from "../src/app-api/team-error";
import type { CatalogueKind } from "../src/catalogue/catalogue-records";
import type { ActorFacts } from "../src/money-book/model/snapshots";
import { tripList, type TripListRecord } from "../src/trips/list";
import { assign, cancel, draft } from "../src/trips/rules";
import type { Trip } from "../src/trips/trip";
import {
  tripCommand,
  tripReceipt,
  tripReceiptCommand,
  type TripCommand,
  type TripDefinition,
  type TripRequest,
} from "../src/trips/wire";
import type { Company } from "./companies";
import { companyOf, type ApiContext, type CompanyApi } from "./company-access";
import { bodyOf, pageOf, parametersOf } from "./requests";

/** What the office plans. Each write is applied once, and its outcome can be asked for ever after. */
export function addTripRoutes(api: CompanyApi): void {
  const { routes } = api;
  // Drivers are refused here, for reading as well as for writing.
  const plannedBy = (context: ApiContext) => companyOf(context, api, ["owner", "office"]);

  async function write(context: ApiContext, action: TripRequest["action"]) {
    const { company, actor } = plannedBy(context);
    // The body is the last thing awaited. From here to the stored receipt nothing else can run in
    // between, so two copies of a request can't both find that there is no receipt.
    const command = tripCommand(company.id, action, await bodyOf(context));
    // This must come before changedTrip. A repeated create would otherwise make a second trip, and
    // a repeated assignment would be judged against a version that may have moved on.
    const earlier = storedOutcome(company, command);
    if (earlier) return context.json(earlier.result);
    const trip = changedTrip(company, command, actor);
    // The trip replaces the stored one only after changedTrip has returned; if a rule refuses,
    // neither trip nor receipt is written.
    company.trips.set(trip.id, trip);
    const { company: companyId, request: requestId, operation, expected_body: input } = command.receipt;
    const result = { tripId: trip.id, version: trip.version, state: command.expected.state };
    const { userId } = actor;
    // The input is stored with the result, so that a later command with the same request ID can be
    // compared with what was first asked.
    company.tripReceipts.set(requestId, { userId, companyId, requestId, operation, input, result });
    return context.json(result);
  }

  routes.get("/companies/:company/trips", (context) => {
    const { company } = plannedBy(context);
    const trips = Array.from(company.trips.values(), (trip) => listed(trip, company));
    return context.json(pageOf(trips, tripList(company.id, parametersOf(context))));
  });
  routes.post("/companies/:company/trips", (context) => write(context, "create"));
  routes.post("/companies/:company/trips/assign", (context) => write(context, "assign"));
  routes.post("/companies/:company/trips/cancel", (context) => write(context, "cancel"));
  routes.post("/companies/:company/trips/result", async (context) => {
    const { company } = plannedBy(context);
    // Null tells the caller that no write with this request ID has been applied. A failed write
    // leaves no receipt, so it gives null too.
    return context.json(
      storedOutcome(company, tripReceiptCommand(company.id, await bodyOf(context))) ?? null,
    );
  });
}

/**
 * Gives undefined for a request ID not seen before, and the receipt for a true repeat.
 */
function storedOutcome({ tripReceipts }: Company, command: TripCommand) {
  const stored = tripReceipts.get(command.receipt.request);
  if (!stored) return undefined;
  // A receipt that doesn't fit the command makes tripReceipt throw. The request ID was then used
  // for something else, which is reported as a conflict.
  try {
    return tripReceipt(stored, command);
  } catch {
    return requireTeam(false, "conflict");
  }
}

/**
 * The arguments themselves show the action: a definition means create, a reason means cancel, and
 * what remains is an assignment.
 */
function changedTrip(company: Company, { args }: TripCommand, actor: ActorFacts): Trip {
  if ("definition" in args) return newTrip(company, args.definition, actor);
  const trip = company.trips.get(args.trip);
  // A trip that doesn't exist has no version, so it fails in the same way as an outdated one.
  requireTeam(trip?.version === args.expected_version, "conflict");
  if ("reason" in args) return cancel(trip, actor, args.expected_version, args.reason);
  const { driver: userId } = args;
  // A null driver takes the trip away from whoever had it, so there is no member to look up.
  if (userId === null) return assign(trip, actor, args.expected_version, null);
  // Someone who isn't a member is passed on as inactive with an empty role, and `assign` judges
  // those facts.
  const member = company.members.get(userId);
  return assign(trip, actor, args.expected_version, {
    userId,
    companyId: company.id,
    active: member?.status === "active",
    role: member?.role ?? "",
  });
}

function newTrip({ id: companyId, catalogue }: Company, definition: TripDefinition, actor: ActorFacts): Trip {
  // Fetches a catalogue record of the wanted kind. An unknown ID gives no kind at all and fails
  // the same check as, say, a truck's ID given for a site. Whether the record is active is passed
  // on, not decided here.
  function linked(id: string, kind: CatalogueKind) {
    const record = catalogue.get(id);
    requireTeam(record?.kind === kind);
    return { ...record, companyId, active: record.status === "active" };
  }
  // Fetched first because the draft needs the site's parent record as its `customerId`, next to
  // the customer that was chosen separately.
  const site = linked(definition.siteId, "site");
  return draft(actor, {
    id: randomUUID(),
    customer: linked(definition.customerId, "customer"),
    site: { ...site, customerId: site.parentId! },
    truck: linked(definition.truckId, "truck"),
    lines: definition.lines.map(({ id, materialId, quantity }) => {
      const material = linked(materialId, "material");
      return { id, material: { ...material, unit: material.unit! }, quantity };
    }),
  });
}

/**
 * Turns a stored trip into a list row. Labels come from the trip itself, while the truck's
 * ownership is read from the catalogue at the time of listing. Each line's `quantity` goes out as
 * `quantityMilli`, with its value unchanged.
 */
function listed(trip: Trip, { catalogue }: Company): TripListRecord {
  const { id, companyId, version, customer, site, truck, driverId, cancellationReason, lines } = trip;
  return {
    id,
    companyId,
    version,
    state: trip.state as TripListRecord["state"],
    customer: { id: customer.id, label: customer.label },
    site: { id: site.id, label: site.label },
    truck: { id: truck.id, label: truck.label, ownership: catalogue.get(truck.id)!.ownership! },
    driverId,
    cancellationReason,
    lines: lines.map(({ quantity: quantityMilli, ...line }) => ({ ...line, quantityMilli })),
  };
}

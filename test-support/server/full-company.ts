/*
 * Builds a company's records close to the pilot limits by doing its work in fast motion. First the
 * trips are planned and downloaded, and the reports go through a field server in memory, where
 * deliveries are also reviewed. Then the money is posted to a book in memory: openings, admitted
 * reports with their reviews, charges with receipts, and cash. The two stages have separate
 * clocks, both counted in seconds from `FIRST`. Names, dates and ids are computed from running
 * numbers, so the same members give the same ids again. The result has the form that
 * `storeCompany` writes.
 */
import { createHash } from "node:crypto";
import { manilaDate } from "../../src/basics/dates";
import { admissionEvent, type AdmissionLink } from "../../src/field-protocol/admission";
import type { FieldClaim } from "../../src/field-protocol/claim";
import type { SetupRecord } from "../../src/field-protocol/dispatch/setup-records";
import { PILOT_FIELD_LIMITS as limits } from "../../src/field-protocol/limits";
import { confirmedDelivery } from "../../src/field-server/money/confirmed-delivery";
import { MemoryBookState } from "../../src/money-book/book/memory-book";
import { stepBook } from "../../src/money-book/book/money-step";
import type { MoneyCommand } from "../../src/money-book/model/commands";
import type { MoneyEvent } from "../../src/money-book/model/events";
import type { CustomerFacts, DriverFacts } from "../../src/money-book/model/snapshots";
import { record } from "../records/dispatch";
import {
  collectionClaim,
  createMemoryFieldServer,
  deliveryClaim,
  digest,
  expenseClaim,
  fieldState,
  memoryIntake,
  reviewOf,
  sealed,
} from "../records/field";
import * as money from "../records/money";
import { draftInput, linked, assignedTrip, material } from "../records/trips";
import type { CompanyRecords } from "./booked-company";

export interface FullCompanyMembers {
  companyId: string;
  ownerId: string;
  driverIds: readonly string[];
  /** In milliseconds: the last moment of its work. */
  endsAt: number;
}

/** How many reports are still to be decided, deliveries to be charged, and receipts and reports still to fit in. */
export const STILL_OPEN = 5;
const DAYS = 90;
/**
 * The zero of the clocks below: their seconds are handed to `money.at`.
 */
const FIRST = Date.parse(money.at(0));

/** Ids as apps make them: those that are alike would be much shorter once compressed. */
export function idOf(name: string): string {
  // The same name gives the same id, so code that needs an id again can compute it from the name.
  // Digits 12 and 16 of the hash give way to a fixed 4 and 8, the version and variant marks of a
  // UUID. Names must differ between kinds of things, hence the words "trip", "photo" and so on in
  // them.
  const hex = createHash("sha256").update(name).digest("hex");
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(13, 16)}-8${hex.slice(17, 20)}-${hex.slice(20, 32)}`;
}

/**
 * The two parts of a label run at different speeds, so the 4 * 4 pairs are all different: customer
 * 6 has first word 2 (6 % 4) and second word 1 (6 >> 2). A longer list would run past the second
 * words.
 */
export const CUSTOMERS = Array.from({ length: 16 }, (_, n) => ({
  id: idOf(`customer ${n}`),
  siteId: idOf(`site ${n}`),
  label: `${["Santos", "Reyes", "Cruz", "Bautista"][n % 4]} ${["Builders", "Concrete", "Homes", "Trading"][n >> 2]}`,
}));
export const TRUCKS = Array.from({ length: 10 }, (_, n) => idOf(`truck ${n}`));
export const MATERIALS = Array.from({ length: 8 }, (_, n) => idOf(`material ${n}`));

/** Two of three trips are for the first customer, so that this customer reaches the limits for one customer, too. */
const customerOf = (n: number) => CUSTOMERS[n % 3 ? 0 : (n / 3) % CUSTOMERS.length]!;

/**
 * A company at the end of its pilot: the server holds as many trips, reports, drivers and setup records as it
 * takes, less one trip and a few reports, and three months of their money.
 */
export async function fullCompany(members: FullCompanyMembers): Promise<CompanyRecords> {
  const { companyId, ownerId, driverIds, endsAt } = members;
  // The sample records carry the tests' company id at any depth, so it is exchanged in their JSON.
  // The quotes in the pattern make it match whole values only, not an id that merely contains it.
  // What JSON cannot hold, such as undefined members, is lost.
  const inCompany = <Value>(value: Value): Value =>
    JSON.parse(JSON.stringify(value).replaceAll(`"${money.COMPANY}"`, `"${companyId}"`)) as Value;
  const owner = money.actor("owner", { userId: ownerId, companyId });
  const records = inCompany(setupRecords());

  const trips = Array.from({ length: limits.trips - 1 }, (_, n) => {
    // Trips 1 and 2 go to customer 0, trip 3 to customer 1, trip 6 to customer 2, and trip 48 to
    // customer 0 again (48 / 3 = 16, and 16 % 16 = 0).
    const { id: customerId, siteId, label } = customerOf(n);
    const input = draftInput({
      id: idOf(`trip ${n}`),
      customer: linked(customerId, { label }),
      site: { ...linked(siteId, { label: `Site of ${label}` }), customerId },
      truck: linked(TRUCKS[n % TRUCKS.length]!, { label: `Truck ${n % TRUCKS.length}` }),
      lines: [0, 1].map((line) => {
        // Neighbouring places, so the two lines of a trip have different materials: trip 7 has
        // materials 7 and 0. Quantities run from 5 to 11.
        const place = (n + line) % MATERIALS.length;
        const what = { ...material(MATERIALS[place]!, "m3"), label: `Material ${place}` };
        return { id: idOf(`line ${n} ${line}`), material: what, quantity: `${5 + (n % 7)}` };
      }),
    });
    return { ...inCompany(assignedTrip(input)), driverId: driverIds[n % driverIds.length]! };
  });
  const drivers = driverIds.map((userId) => ({ ...money.driver, userId, companyId }));
  // Turns a share of the period into seconds after `FIRST`: 1 is `endsAt`, and 0 is 90 days before
  // it. With an end 100 days after `FIRST`, share 0 gives 864,000 (day 10) and share 1 gives
  // 8,640,000.
  const secondOf = (share: number) => Math.floor((endsAt - FIRST) / 1000 - (1 - share) * DAYS * 86_400);
  const schedules = trips.map(({ id: tripId }, n) => {
    return { tripId, version: 1, workDate: manilaDate(money.at(secondOf(n / trips.length))) };
  });
  const planned = { ...fieldState(trips), companyId, schedules };
  const server = createMemoryFieldServer(planned, [owner, ...drivers]);
  const intake = memoryIntake(server, { limits });

  // The server's clock is set before the downloads, so that they stand at the start of the period
  // and before each report.
  server.seconds = secondOf(0);
  for (const { userId } of drivers) await intake.download(companyId, userId);
  // Every report below needs its trip's download, so the drivers together must have downloaded all
  // trips.
  const downloads = new Map(server.state.downloads.map((download) => [download.tripId, download]));

  const reports = limits.claims - STILL_OPEN;
  const decided: { claim: FieldClaim; trip: number }[] = [];
  for (let n = 0; n < reports; n += 1) {
    server.seconds = secondOf(n / reports);
    const place = n % trips.length;
    const { id: tripId, driverId } = trips[place]!;
    const download = downloads.get(tripId)!;
    // Open are the last five reports and the last five deliveries. With 100 trips and 400 reports
    // these would be reports 395 to 399 and 95 to 99.
    const isOpen = n >= reports - STILL_OPEN || (n < trips.length && n >= trips.length - STILL_OPEN);
    // The first round gives each trip its delivery. After it, every number that 3 divides is a
    // collection and the others are expenses, for the same trips in turn.
    const make = n < trips.length ? deliveryClaim : n % 3 ? expenseClaim : collectionClaim;
    const made = make(download, n + 1);
    const claim = {
      ...made,
      sourceId: idOf(`report ${n}`),
      requestId: idOf(`report request ${n}`),
      capturedAt: money.at(server.seconds),
      evidence: isOpen ? [] : made.evidence.map((photo) => ({ ...photo, id: idOf(`photo ${n}`) })),
      payload: {
        ...made.payload,
        ...("incurredDate" in made.payload && { incurredDate: manilaDate(money.at(server.seconds)) }),
        ...("receivedDate" in made.payload && { receivedDate: manilaDate(money.at(server.seconds)) }),
      },
    } as FieldClaim;
    await intake.intake(companyId, driverId, sealed(claim), "post");
    // An open report is received but goes no further: it is neither reviewed nor put on the list
    // for the book.
    if (isOpen) continue;
    // Expenses and collections wait for the second stage, since their review is a posting in the
    // book. A delivery is reviewed here on the field server, and its photo is loaded first because
    // the review names it as viewed.
    if (claim.kind !== "delivery") decided.push({ claim, trip: place });
    else {
      const photoId = claim.evidence[0]!.id;
      const proof = await intake.openProof(companyId, ownerId, claim.sourceId, photoId);
      await proof.loaded();
      const review = { companyId, requestId: idOf(`review ${n}`), claimId: claim.sourceId };
      await intake.review(ownerId, reviewOf({ ...review, viewedPhotoIds: [photoId] }), "post");
    }
  }

  // Taken only now, so that it has all reports and the trips that the reviews confirmed.
  const { state } = server;
  const book = MemoryBookState.empty(companyId);
  const links: AdmissionLink[] = [];
  let posted = 0;
  let second = secondOf(0);
  const time = () => money.at(second);
  // Posts a command as the owner and returns its request id, by which later commands name the
  // charge or receipt. `facts` are the snapshots that this kind of event needs beside the command.
  function post(command: MoneyCommand, facts: Partial<MoneyEvent> = {}): string {
    const at = time();
    const today = manilaDate(at);
    const ofThisEvent = {
      requestId: idOf(`event ${posted}`),
      expectedRevision: book.head().revision,
      reference: `No ${posted}`,
      occurredDate: today,
      receivedDate: today,
      paidDate: today,
    };
    // Only members that the command already has are replaced. A receipt with a `receivedDate` gets
    // today's date there, but a command without one does not gain it.
    const known = Object.entries(ofThisEvent).filter(([name]) => Object.hasOwn(command, name));
    const own = { ...command, ...Object.fromEntries(known) };
    commit({ actor: owner, command: own, at, ...facts });
    return own.requestId;
  }
  // Each event goes through here, admitted reports included. So `posted` gives no request id
  // twice, and events are at least ten seconds apart.
  function commit(event: MoneyEvent) {
    book.commit(stepBook(book, event, limits.book)!);
    posted += 1;
    second += 10;
  }
  const customers = CUSTOMERS.map(({ id, label }): CustomerFacts => ({ id, companyId, label, active: true }));
  const cashDrivers = driverIds.map((id, n): DriverFacts => ({
    id,
    companyId,
    label: driverName(n),
    role: "driver",
    active: true,
  }));
  // The opening balances are dated one day before the first work, and are posted before anything
  // else about these customers and drivers.
  const cutoverDate = manilaDate(money.at(secondOf(0) - 86_400));

  for (const receiptCustomer of customers) {
    const { id: customerId } = receiptCustomer;
    post(money.customerOpening({ customerId, cutoverDate }), { receiptCustomer });
  }
  for (const cashDriver of cashDrivers) {
    post(money.driverOpening({ driverId: cashDriver.id, cutoverDate }), { cashDriver });
  }
  for (const { claim, trip } of decided) {
    const row = state.claims.find((other) => other.claim.sourceId === claim.sourceId)!;
    // The book's clock never goes back. A report captured at second 1000 is admitted at 1060 at
    // the earliest; if the book is already at 1200, it stays there.
    second = Math.max(second, (Date.parse(claim.capturedAt) - FIRST) / 1000 + 60);
    const download = downloads.get(trips[trip]!.id)!;
    const { event, link } = admissionEvent(
      { companyId, revision: book.head().revision },
      state,
      { row, download },
      owner,
      time(),
    );
    commit(event);
    links.push(link);
    const { collectionTrip, receiptCustomer, cashDriver } = event;
    if (claim.kind === "expense") {
      const viewedAttachmentIds = claim.evidence.map(({ id }) => id);
      // The review gets the same facts as the admission just before it, so the two events agree
      // about trip, customer and driver.
      post(money.reviewExpense({ expenseId: link.bookId, viewedAttachmentIds }), { trip: event.trip! });
    } else {
      post(money.reviewCollection({ collectionId: link.bookId }), {
        collectionTrip: collectionTrip!,
        receiptCustomer: receiptCustomer!,
        cashDriver: cashDriver!,
      });
    }
  }
  // The last five confirmed trips stay uncharged: of 94, the first 89 are billed.
  const billed = state.trips.filter(({ state: stage }) => stage === "confirmed").slice(0, -STILL_OPEN);
  for (const [n, { id: tripId, version, lines }] of billed.entries()) {
    // The charge rests on the delivery as it was confirmed, not on the trip as planned. Its
    // customer is also the one who pays below.
    const { source: chargeTrip } = await confirmedDelivery(state, tripId, digest);
    const rates = lines.map((line) => ({ sourceLineId: line.id, ratePesos: "850" }));
    const charge = money.recordCharges({ tripId, expectedTripVersion: version, rates });
    const chargeId = post(charge, { chargeTrip });
    const receiptCustomer = customers.find(({ id }) => id === chargeTrip.customer.id)!;
    const { id: customerId } = receiptCustomer;
    const receiptId = post(money.recordReceipt({ customerId }), { receiptCustomer });
    const pays = money.allocateReceipt({ customerId, receiptId, chargeId });
    // Each billed trip has a charge and a receipt. For odd numbers the receipt is allocated to the
    // charge; for even ones the charge gets a write-off and the receipt stays unallocated.
    if (n % 2) post(pays, { receiptCustomer, chargeTrip });
    else post(money.recordWriteOff({ customerId, chargeId }), { receiptCustomer, chargeTrip });
  }
  const [receiptCustomer] = customers as [CustomerFacts];
  // Starts at `billed.length` because each billed trip has already brought one receipt. With 89 of
  // them and a limit of 500, 406 more follow, up to 495, all for the first customer.
  for (let n = billed.length; n < limits.book.receipts - STILL_OPEN; n += 1)
    post(money.recordReceipt({ customerId: receiptCustomer.id }), { receiptCustomer });
  // Four rounds over the drivers. Handover and advance alternate by number, so with three drivers
  // the first one has events 0, 3, 6 and 9: handover, advance, handover, advance.
  for (let n = 0; n < 4 * cashDrivers.length; n += 1) {
    const cashDriver = cashDrivers[n % cashDrivers.length]!;
    const action = n % 2 ? "advance" : "handover";
    post(money.recordDriverCash({ driverId: cashDriver.id, action }), { cashDriver });
  }
  return { records, state, book: book.book(), links };
}

/**
 * The word lists have 5 and 3 entries, so pairs repeat after 15 drivers; the number at the end
 * keeps the names apart.
 */
export const driverName = (n: number) =>
  `${["Ramon", "Jose", "Andres", "Carlo", "Mario"][n % 5]} ${["Cruz", "Reyes", "Garcia"][n % 3]} ${n}`;

/**
 * Uses the same lists and label patterns as the trips above, so that a trip's truck, site and
 * material are found here under the same id and label. The records still have the tests' company
 * id, which the caller exchanges.
 */
function setupRecords(): SetupRecord[] {
  return [
    ...CUSTOMERS.flatMap(({ id, siteId, label }) => [
      record(id, { label }),
      record(siteId, { kind: "site", label: `Site of ${label}`, parentId: id }),
    ]),
    ...TRUCKS.map((id, n) => record(id, { kind: "truck", label: `Truck ${n}`, ownership: "owned" })),
    ...MATERIALS.map((id, n) => record(id, { kind: "material", label: `Material ${n}`, unit: "m3" })),
  ];
}

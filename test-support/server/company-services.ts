/*
 * Opens a company's field services over one store, with a fixed grid of two customers and two
 * drivers, and can bring its trips to the point where they can be charged. The numbers in the
 * trips' ids tie the parts together: `deliverTrips` takes its report, photo and review ids from
 * them. It needs the services that `openCompanyServices` returns, and leaves the last trip
 * undelivered.
 */
import { createFieldDispatchService } from "../../src/field-server/dispatch-service";
import { createFieldBillingReads } from "../../src/field-server/money/billing-reads";
import { createFieldBillingService } from "../../src/field-server/money/billing-service";
import { createFieldFinancialReaders } from "../../src/field-server/money/financial-readers";
import { deliveryClaim, fieldState, memoryIntake, photo, reviewOf, sealed } from "../records/field";
import { actor, cashDriver, COMPANY, driver, office } from "../records/money";
import { assignedTrip, linked, site } from "../records/trips";
import type { FieldDatabase, MoneyMode } from "./field-server";
import { createMoneyServices } from "./money-services";

export const DRIVERS = [driver, actor("driver", { userId: "driver-2", aal: "aal1" })];
/**
 * The order of both lists decides the trips' numbers: the second customer (place 1) with the
 * second driver (turn 1) has trip 1 + 1 * 2 + 1 = 4. The 2 is the number of drivers and must
 * change with it.
 */
export const CUSTOMERS = ["customer-1", "customer-2"];

/** Each customer has a trip with each driver. */
export const trips = CUSTOMERS.flatMap((customerId, place) =>
  DRIVERS.map(({ userId }, turn) => ({
    ...assignedTrip({
      id: `trip-${1 + place * 2 + turn}`,
      customer: linked(customerId),
      site: site({ id: `site-of-${customerId}`, customerId }),
    }),
    driverId: userId,
  })),
);

export type CompanyServices = Awaited<ReturnType<typeof openCompanyServices>>;

/** All services of a company over one store. */
export async function openCompanyServices(money: MoneyMode, database?: FieldDatabase) {
  const made = await createMoneyServices({ money, state: fieldState(trips), ...(database && { database }) });
  const { deps, desk, members, store, server } = made;
  for (const member of DRIVERS) members.set(member.userId, member);
  // The desk gets cash facts for the same user ids as the members above, so a driver who signs in
  // is also one whom money can be booked for.
  desk.drivers = DRIVERS.map(({ userId }) => cashDriver({ id: userId, label: `Driver ${userId}` }));
  return {
    ...made,
    intake: memoryIntake(server),
    billing: createFieldBillingService(deps),
    billingReads: createFieldBillingReads(deps),
    readers: createFieldFinancialReaders(deps),
    planner: createFieldDispatchService({ ...deps, store }),
  };
}

/** Has all but the last trip delivered and approved, so that they can be charged. */
export async function deliverTrips({ intake }: CompanyServices) {
  for (const { userId } of DRIVERS) {
    for (const download of await intake.download(COMPANY, userId)) {
      // Reads the last character only, which is enough while the trips' numbers have one digit.
      const n = Number(download.tripId.slice(-1));
      if (n === trips.length) continue;
      await intake.intake(COMPANY, userId, sealed(deliveryClaim(download, n)), "post");
      // The photo is opened and loaded before the review, which names it as viewed.
      const proof = await intake.openProof(COMPANY, office.userId, `report-${n}`, photo(n).id);
      await proof.loaded();
      const review = { requestId: `review-${n}`, claimId: `report-${n}`, viewedPhotoIds: [photo(n).id] };
      await intake.review(office.userId, reviewOf(review), "post");
    }
  }
}

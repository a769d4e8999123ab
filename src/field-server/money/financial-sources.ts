import {
  financialSource,
  matchAdmission,
  requireCurrentFinancialSource,
  type ClaimSource,
} from "../../field-protocol/admission";
import { json } from "../../field-protocol/checks";
import { FieldError } from "../../field-protocol/field-error";
import type { ProofReads } from "../../field-protocol/proof-reads";
import type { EvidenceRows, VerifyEvidence } from "../../field-protocol/server-ports";
import type { FieldClaimRow } from "../../field-protocol/state";
import type { AdmissionSources } from "../../money-book/admission";
import { requireFinancial } from "../../money-book/financial-error";
import type { TripChoice } from "../../money-book/messages/action-context";
import type { DriverFacts, TripFacts } from "../../money-book/model/snapshots";
import type { CompanySessionLease } from "../../session/company-session";
import type { Trip } from "../../trips/trip";
import { createDriverLookup } from "../company-drivers";
import type { FieldFinancialSnapshot, FieldServiceDeps } from "../ports";
import { runUnderLease } from "./financial-lease";

export type FinancialSourceDeps = Pick<FieldServiceDeps, "guard" | "digest" | "verify" | "now" | "driver">;

/** What the money services look up beside the book, within one transaction and for one lease. */
export interface FinancialSources {
  /** The driver's report that a record of the book was made of, with all its photos in place. */
  original(bookId: string, mustBeCurrent: boolean): Promise<ClaimSource>;
  /** Whether the report belongs to the trip's current assignment, and its driver still works for the company. */
  eligible(bookId: string): Promise<boolean>;
  trip(id: string): Trip;
  driver(id: string): DriverFacts;
  /** What the event of an operation request is made from. */
  sources: AdmissionSources & {
    operations: NonNullable<AdmissionSources["operations"]> & {
      /** The first trips that costs can be moved to. */
      expenseTripChoices(count: number): readonly TripChoice[];
    };
  };
  /** Refuses once the lease has ended, or a driver has left who was looked up here. */
  check(): void;
}

/** Without `proofReads`, every photo counts as not looked at. */
export function fieldFinancialSources(
  { state, setup, money, evidence }: FieldFinancialSnapshot,
  lease: CompanySessionLease,
  { guard, digest, verify, now, driver: findDriver }: FinancialSourceDeps,
  proofReads?: Pick<ProofReads, "requireViewed">,
): FinancialSources {
  const { companyId, trips } = state;
  const drivers = createDriverLookup(findDriver, companyId);
  const { driver } = drivers;

  function check() {
    guard.check(lease);
    drivers.check();
  }

  function trip(id: string): Trip {
    const found = trips.find((other) => other.id === id && other.companyId === companyId);
    requireFinancial(found, "forbidden");
    return found;
  }

  async function admitted(bookId: string): Promise<ClaimSource> {
    const link = await money.link("book", bookId);
    requireFinancial(link, "forbidden");
    const source = await financialSource(state, link.sourceId, digest);
    matchAdmission(link, source);
    return source;
  }

  return {
    trip,
    driver,
    check,

    async original(bookId, mustBeCurrent) {
      const source = await admitted(bookId);
      if (mustBeCurrent) {
        requireCurrentFinancialSource(state, source);
        driver(source.row.authorId);
      }
      await verifyPhotos(verify, source.row, evidence);
      check();
      return source;
    },

    async eligible(bookId) {
      const source = await admitted(bookId);
      check();
      try {
        requireCurrentFinancialSource(state, source);
      } catch (refusal) {
        if (refusal instanceof FieldError && refusal.reason === "conflict") return false;
        throw refusal;
      }
      return findDriver(companyId, source.row.authorId) !== null;
    },

    sources: {
      async customer(id) {
        const found = setup.find(
          (record) => record.kind === "customer" && record.id === id && record.companyId === companyId,
        );
        requireFinancial(found?.status !== "archived", "conflict");
        return found ? { id, companyId, label: found.label, active: true } : null;
      },
      driver: async (id) => driver(id),
      operations: {
        expenseTrip: async (id) => tripFacts(trip(id)),
        expenseTripChoices: (count) =>
          trips
            .filter((other) => other.companyId === companyId && isUnderWay(other))
            .slice(0, count)
            .map(tripChoice),
        async collectionTrip(id) {
          const found = trip(id);
          const { driverId, customer } = found;
          return driverId === null ? null : { ...tripFacts(found), driverId, customerId: customer.id };
        },
        async evidence({ attachment, requestId, tripId, authorId, viewerId }) {
          const { row, download } = await admitted(requestId);
          const photo = json(attachment);
          requireFinancial(
            row.authorId === authorId &&
              download.tripId === tripId &&
              row.claim.evidence.some((known) => json(known) === photo),
            "forbidden",
          );
          await verifyPhotos(verify, row, evidence, [attachment]);
          check();
          if (viewerId !== null) {
            requireFinancial(viewerId === lease.userId && proofReads, "forbidden");
            await proofReads.requireViewed(lease, row, evidence, new Date(now()).toISOString());
            check();
          }
          return true;
        },
      },
    },
  };
}

/**
 * Reads the company's money in one transaction, for the office. Fails if a driver whom it looked up leaves
 * meanwhile.
 */
export function readWithSources<Result>(
  deps: FinancialSourceDeps & Pick<FieldServiceDeps, "store">,
  lease: CompanySessionLease,
  read: (snapshot: FieldFinancialSnapshot, sources: FinancialSources) => Promise<Result>,
): Promise<Result> {
  return runUnderLease(deps, lease, async (snapshot, relyOn) => {
    const sources = relyOn(fieldFinancialSources(snapshot, lease, deps));
    return { result: await read(snapshot, sources) };
  });
}

/** Requires that photos of a report, by default all, are there and as the driver took them. */
export async function verifyPhotos(
  verify: VerifyEvidence,
  { claim, wire, authorId }: FieldClaimRow,
  rows: EvidenceRows,
  photos = claim.evidence,
): Promise<void> {
  const author = { companyId: claim.companyId, userId: authorId };
  await verify(author, claim.sourceId, photos, { rows, wireSha256: wire.sha256 });
}

/** The trip as the money book judges and keeps it. */
export function tripFacts(trip: Trip): TripFacts {
  const { id, companyId, driverId } = trip;
  return { id, companyId, driverId, active: isUnderWay(trip) };
}

/** The trip as somebody chooses it from a list. */
export function tripChoice({ id, customer }: Trip): TripChoice {
  return { id, label: `${id} · ${customer.label}` };
}

function isUnderWay({ state }: Trip): boolean {
  return state !== "draft" && state !== "cancelled";
}

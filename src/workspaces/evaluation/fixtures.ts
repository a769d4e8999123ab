/*
 * Holds the made-up people, trips and records of the evaluation, and builds its opening book from
 * them. The owner, driver and customer all carry the one company id, and the trips refer to the
 * driver by id. The record list points into the opening book and the trips by id too, so an id
 * changed in one place must be changed in the others. The constants are frozen, since all runtimes
 * share them.
 */
import { deepFreeze } from "../../basics/records";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { SourceSelection } from "../../money-book/messages/source-actions";
import type { ActorFacts, CustomerFacts, DriverFacts } from "../../money-book/model/snapshots";
import { fixtureSources } from "../sample-company/fixtures";
import { openingBook } from "../sample-company/opening-book";

/** The one company of the evaluation. */
export const evaluationCompany = "action-evaluation-company-v1";

/**
 * The user id must equal the one that the evaluation's session gives its owner, which is
 * "evaluation-" followed by the role.
 */
export const evaluationOwner: ActorFacts = Object.freeze({
  companyId: evaluationCompany,
  userId: "evaluation-owner",
  role: "owner",
  active: true,
  aal: "aal2",
});

/**
 * This id is also the user id of the session in the situation "Driver denied", where the same rule
 * gives "evaluation-driver".
 */
export const evaluationDriver: DriverFacts = Object.freeze({
  companyId: evaluationCompany,
  id: "evaluation-driver",
  role: "driver",
  active: true,
  label: "Evaluation Driver",
});

export const evaluationCustomer: CustomerFacts = Object.freeze({
  companyId: evaluationCompany,
  id: "evaluation-customer",
  active: true,
  label: "Evaluation Builders",
});

/**
 * All three trips belong to the one driver. They are frozen deeply, because freezing the list
 * alone would leave the trips in it open to change.
 */
export const evaluationTrips = deepFreeze(
  ["EVAL-001", "EVAL-002", "EVAL-003"].map((id) => ({
    id,
    companyId: evaluationCompany,
    driverId: evaluationDriver.id,
    active: true,
  })),
);

/**
 * The words follow the id in the label of a trip, as in "EVAL-001 · Evaluation trip".
 */
export const evaluationSources = fixtureSources({
  driver: evaluationDriver,
  customer: evaluationCustomer,
  trips: evaluationTrips,
  tripWords: "Evaluation trip",
});

/** One record for each kind of money that the office acts on. */
export const evaluationRecords: readonly (SourceSelection & { label: string })[] = deepFreeze([
  { view: "expense", sourceId: "eval-claim", label: "Expense claim · Toll" },
  { view: "expense", sourceId: "eval-fuel", label: "Fuel purchase · Allocation and correction" },
  { view: "trip", sourceId: "EVAL-003", label: "Trip EVAL-003 · Cost checklist" },
  { view: "collection", sourceId: "eval-collection", label: "Collection report · Evaluation Builders" },
  { view: "cash", sourceId: "eval-advance", label: "Driver cash · Evaluation Driver" },
  { view: "reimbursement", sourceId: "eval-personal", label: "Personal expense · Reimbursement" },
]);

/** The book that the evaluation begins with. It has the records above, and those that they need. */
export function initialEvaluationBook(): Promise<MoneyBook> {
  // The ids in the book begin with this name, as in "eval-claim" and "eval-fuel", and
  // `evaluationRecords` refers to them. The amounts are decimal text in pesos. All events get the
  // one time in `postedAt`, so the book does not depend on the day it is built.
  const examples = {
    name: "eval",
    splitId: "eval-fuel-allocation",
    postedAt: "2026-10-28T04:00:00.000Z",
    tollPesos: "75.25",
    fuelPesos: "1000",
    advancePesos: "1000",
    words: {
      claim: "Evaluation pending toll",
      fuel: "Evaluation fuel purchase",
      personal: "Evaluation personal toll",
      companyToll: "Evaluation company toll",
      collection: "Synthetic collection report",
      advance: "Synthetic cash advance",
      payment: "Synthetic first payment",
    },
  };
  // Each call builds the book anew from the same values.
  return openingBook(examples, {
    owner: evaluationOwner,
    driver: evaluationDriver,
    customer: evaluationCustomer,
    sources: evaluationSources,
  });
}

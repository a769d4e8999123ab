import { isUuid, UUID_PATTERN } from "../../basics/identifiers";
import type { FieldClaimKind } from "../../field-protocol/claim";
import type { DriverCategory } from "../../money-book/money";
import type { Trip, TripState } from "../../trips/trip";
import type { Tone } from "./tone";

interface StateWord {
  readonly word: string;
  readonly tone: Tone;
}

/** Has no entry for a state that this build doesn't know. */
export const tripState: Readonly<Record<string, StateWord>> = {
  draft: { word: "Planned", tone: "wait" },
  assigned: { word: "Assigned", tone: "info" },
  reported: { word: "Delivered", tone: "wait" },
  confirmed: { word: "Approved", tone: "ok" },
  failed: { word: "Not delivered", tone: "due" },
  cancelled: { word: "Cancelled", tone: "due" },
} satisfies Record<TripState, StateWord>;

/**
 * The state in which a trip is shown. One that was taken from its driver is still "assigned" in its record, but only
 * planned; a failed delivery is shown as failed before the office approves the report.
 */
export function stateOnScreen({
  state,
  driverId,
  report,
}: Pick<Trip, "state" | "driverId" | "report">): TripState {
  if (state === "assigned" && driverId === null) return "draft";
  return state === "reported" && report?.outcome === "failed" ? "failed" : state;
}

export const tripWord = (state: string): string => tripState[state]?.word ?? state;

export const claimKind: Readonly<Record<FieldClaimKind, string>> = {
  delivery: "Delivery",
  expense: "Expense",
  collection: "Cash collected",
};

/** Only the categories that a driver can report; the office knows more. */
export const expenseCategory: Readonly<Record<DriverCategory, string>> = {
  toll: "Toll",
  fuel: "Fuel",
  loading: "Loading fee",
  other: "Other",
};

const OUTCOMES = new Map([
  ["delivered", "Delivered"],
  ["failed", "Not delivered"],
]);

export const outcomeWord = (outcome: string): string => OUTCOMES.get(outcome) ?? outcome;

const DECISIONS = new Map([
  ["pending", "Waiting for a decision"],
  ["approved", "Approved"],
  ["rejected", "Rejected"],
  ["voided", "Cancelled"],
]);

/** What has become of a driver's expense or collection. */
export function decisionWord(status: string): string {
  const words = status.replaceAll("_", " ");
  return DECISIONS.get(status) ?? words.charAt(0).toUpperCase() + words.slice(1);
}

const EVERY_UUID = new RegExp(UUID_PATTERN, "gi");

/** A trip's number as people say it: the end of its id. Ids that people made up themselves stay whole. */
export const tripNo = (id: string): string => (isUuid(id) ? id.slice(-6).toUpperCase() : id);

/** The text with the number of a trip in place of every long id. */
export const shortIds = (text: string): string => text.replace(EVERY_UUID, tripNo);

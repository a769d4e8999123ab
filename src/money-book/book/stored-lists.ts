import type { EntityKind, EntityValues } from "../model/records";
import { receiptReferenceKey } from "../receipts/references";
import type { WritableBookState } from "./book-state";
import type { MoneyBook } from "./money-book";

/**
 * A list of the stored book. `load` puts one of its records into a book state, with the keys and links that
 * belong to it.
 */
interface StoredList<Kind extends EntityKind> {
  list: Exclude<keyof MoneyBook, "companyId" | "revision" | "events">;
  kind: Kind;
  load(state: WritableBookState, record: EntityValues[Kind]): void;
}

/** Stands for the event that set a key, when the key was made from a loaded list: a place before every event. */
const LOADED = -1;

const expenses: StoredList<"expense"> = {
  list: "records",
  kind: "expense",
  load(state, expense) {
    state.put("expense", expense.id, expense);
    state.link("expense", expense.tripId, expense.id);
    for (const line of expense.fuelAllocations ?? []) state.link("expense", line.tripId, expense.id);
    for (const photo of expense.attachments ?? []) {
      state.setKey("photo", photo.id, { id: expense.id, index: LOADED });
    }
  },
};

const coverage: StoredList<"coverage"> = {
  list: "coverage",
  kind: "coverage",
  load(state, decision) {
    state.put("coverage", decision.requestId, decision);
    state.put("coverage-latest", `${decision.tripId}/${decision.category}`, decision);
  },
};

const charges: StoredList<"charge"> = {
  list: "charges",
  kind: "charge",
  load(state, charge) {
    const owner = { id: charge.id, index: LOADED };
    state.put("charge", charge.id, charge);
    state.setKey("charge-trip", charge.tripId, owner);
    if (typeof charge.source.report.id === "string") {
      state.setKey("charge-report", charge.source.report.id, owner);
    }
  },
};

const corrections: StoredList<"correction"> = {
  list: "chargeCorrections",
  kind: "correction",
  load(state, correction) {
    state.put("correction", correction.id, correction);
    state.link("correction", correction.chargeId, correction.id);
  },
};

const receipts: StoredList<"receipt"> = {
  list: "customerReceipts",
  kind: "receipt",
  load(state, receipt) {
    state.put("receipt", receipt.id, receipt);
    loadReference(state, "receipt-ref", receipt.command.reference, receipt.id);
  },
};

const collections: StoredList<"collection"> = {
  list: "collections",
  kind: "collection",
  load(state, collection) {
    state.put("collection", collection.id, collection);
    loadReference(state, "collection-ref", collection.command.reference, collection.id);
  },
};

function loadReference(
  state: WritableBookState,
  kind: "receipt-ref" | "collection-ref",
  reference: unknown,
  id: string,
) {
  if (typeof reference === "string") {
    state.setKey(kind, receiptReferenceKey(reference), { id, index: LOADED });
  }
}

/**
 * The lists in the order in which a book has them. Expenses are always there, each other list from its first
 * record on.
 */
export const STORED_LISTS = [expenses, coverage, charges, corrections, receipts, collections] as const;

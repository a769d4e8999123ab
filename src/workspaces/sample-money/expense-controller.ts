import { createObservable } from "../../basics/observable";
import { deepFreeze, frozenCopy } from "../../basics/records";
import { createSingleFlight } from "../../basics/single-flight";
import { expenseReceipt } from "../../money-book/book/book";
import type { MoneyBook } from "../../money-book/book/money-book";
import type { MoneyEvent } from "../../money-book/model/events";
import { savedMessage } from "./saved-message";

/** Keeps the book. An event is first retained beside it, and then committed to it. */
export interface ExpensePort {
  read(): Promise<ExpenseData>;
  prepare(event: MoneyEvent, expectedRevision: number): Promise<void>;
  commit(event: MoneyEvent): Promise<void>;
}

export interface ExpenseData {
  readonly book: MoneyBook;
  /** The retained original: an event that was to be saved, and isn't in the book yet. */
  readonly pending: MoneyEvent | null;
}

export interface ExpenseSnapshot {
  /**
   * "uncertain" after a save whose outcome is unknown, "blocked" after a failed reading. The next reading ends both.
   */
  readonly phase: "loading" | "ready" | "saving" | "uncertain" | "blocked";
  /** What the last reading gave. */
  readonly data: ExpenseData | null;
  readonly message: string;
  /** The event that is now known to be saved. */
  readonly confirmed: MoneyEvent | null;
}

export type ExpenseController = ReturnType<typeof createExpenseController>;

/** What one screen reads of the sample company's book, and saves in it. None of its operations ever fails. */
export function createExpenseController(port: ExpensePort) {
  const snapshot = createObservable<ExpenseSnapshot>({
    phase: "loading",
    data: null,
    message: "",
    confirmed: null,
  });
  const flight = createSingleFlight();
  /** The latest save, until a reading has told what became of it. */
  let unsettled: MoneyEvent | null = null;

  const show = (change: Partial<ExpenseSnapshot>) => snapshot.set({ ...snapshot.get(), ...change });

  async function readAgain() {
    show({ phase: "loading", message: "" });
    try {
      const data = deepFreeze(await port.read());
      const confirmed = unsettled && expenseReceipt(data.book, unsettled) ? unsettled : null;
      unsettled = null;
      show({ phase: "ready", data, message: readMessage(data, confirmed), confirmed });
    } catch {
      show({
        phase: "blocked",
        data: null,
        message: "Local expenses could not be read. Keep this installation; do not clear app data.",
      });
    }
  }

  /**
   * `reviewedRevision` is the revision of the book that the user saw. It is null for an event that is retained already.
   */
  async function save(event: MoneyEvent, reviewedRevision: number | null): Promise<boolean> {
    unsettled = event;
    show({ phase: "saving", message: "", confirmed: null });
    try {
      if (reviewedRevision !== null) await port.prepare(event, reviewedRevision);
      await port.commit(event);
      const data = deepFreeze(await port.read());
      if (!expenseReceipt(data.book, event)) throw new Error("Receipt missing");
      unsettled = null;
      show({ phase: "ready", data, message: savedMessage(event), confirmed: event });
      return true;
    } catch {
      show({
        phase: "uncertain",
        message:
          "Save result uncertain. Read local records before any further action. Do not submit a new copy.",
      });
      return false;
    }
  }

  return {
    getSnapshot: snapshot.get,
    subscribe: snapshot.subscribe,

    async read(): Promise<void> {
      await flight.run(readAgain);
    },

    /** Saves a new event. True once it is known to be in the book. */
    async submit(event: MoneyEvent): Promise<boolean> {
      const { phase, data } = snapshot.get();
      if (phase !== "ready" || !data || data.pending) return false;
      return (await flight.run(() => save(frozenCopy(event), data.book.revision))) ?? false;
    },

    /** Saves the retained original. */
    async continueOriginal(): Promise<boolean> {
      const { phase, data } = snapshot.get();
      const original = data?.pending;
      if (phase !== "ready" || !original) return false;
      return (await flight.run(() => save(original, null))) ?? false;
    },
  };
}

function readMessage({ pending }: ExpenseData, confirmed: MoneyEvent | null): string {
  if (confirmed) return "Original request confirmed in local records.";
  return pending
    ? "Original request retained. Review it before continuing."
    : "Local expense records checked.";
}

/*
 * Keeps one new trip's draft, the open page of catalogue choices and the last refusal in a single
 * observable snapshot. Edits of the draft go through `change`, which works only while the save
 * workflow is ready. A record is chosen in two steps: `choices` loads a page, then `choose` puts
 * one of its records into the draft. Saving turns the draft into either a request for the
 * controller or a sentence for the user. The draft stays through the save and goes once that is
 * settled and cleared, when the trips close, or when the user gives it up.
 */
import { LARGEST_PAGE } from "../../../app-api/api-pages";
import { createGeneration } from "../../../basics/generation";
import { createObservable } from "../../../basics/observable";
import type { CatalogueBinding } from "../../../catalogue/catalogue-binding";
import type { CatalogueKind, CatalogueRecord } from "../../../catalogue/catalogue-records";
import { isReady } from "../../../kept-saves/save-workflow";
import { LONGEST_QUANTITY, quantity } from "../../../trips/checks";
import { MOST_LINES } from "../../../trips/rules";
import type { TripDefinition, TripRequest } from "../../../trips/wire";
import { whenFormEnds, type TripFormOptions } from "./trip-reader";

export interface TripDraftLine {
  /** Tells the lines apart while they are entered. */
  readonly key: number;
  readonly material: CatalogueRecord | null;
  /** As it was typed. */
  readonly quantity: string;
}

export interface TripDraft {
  readonly customer: CatalogueRecord | null;
  readonly site: CatalogueRecord | null;
  readonly truck: CatalogueRecord | null;
  readonly lines: readonly TripDraftLine[];
}

/** One page of the catalogue, to choose a record of the draft from. */
export interface CataloguePicker {
  readonly kind: CatalogueKind;
  /** The line of the draft for which a material is chosen. */
  readonly lineKey: number | undefined;
  readonly records: readonly CatalogueRecord[];
  /**
   * Where the next page starts, or null when there is none.
   */
  readonly nextAfterId: string | null;
  readonly loading: boolean;
  readonly message: string;
}

export interface TripDraftSnapshot {
  readonly draft: TripDraft | null;
  readonly picker: CataloguePicker | null;
  readonly error: string;
}

export interface TripDraftOptions extends TripFormOptions {
  catalogue: Pick<CatalogueBinding, "list">;
}

export type TripDraftEditor = ReturnType<typeof createTripDraftEditor>;

const CLOSED: TripDraftSnapshot = { draft: null, picker: null, error: "" };

/** A new trip as it is planned. It lives in memory alone until it is saved. */
export function createTripDraftEditor({ reader, controller, catalogue, newId }: TripDraftOptions) {
  const state = createObservable(CLOSED);
  /** A page that was asked for before a change of the draft is dropped when it comes. */
  const asked = createGeneration();
  // Counts on from one draft to the next, so a key is not used again after its line was removed.
  let lastKey = 0;

  function show(snapshot: TripDraftSnapshot) {
    asked.next();
    state.set(snapshot);
  }
  const close = () => show(CLOSED);
  whenFormEnds(reader, close, { isListed: false });

  /** The draft, while it can be changed. */
  const editable = () => (isReady(controller.getSnapshot()) ? state.get().draft : null);

  function change(changeDraft: (draft: TripDraft) => Partial<TripDraft>) {
    const draft = editable();
    // Starting from `CLOSED` drops the picker and the error with each edit, so a refusal doesn't
    // outlast the entry it was about.
    if (draft) show({ ...CLOSED, draft: { ...draft, ...changeDraft(draft) } });
  }
  function changeLine(lineKey: number | undefined, changes: Partial<TripDraftLine>) {
    // A key that no line has leaves all lines as they were, but the picker and the error still go.
    change(({ lines }) => ({
      lines: lines.map((line) => (line.key === lineKey ? { ...line, ...changes } : line)),
    }));
  }
  function newLine(): TripDraftLine {
    lastKey += 1;
    return { key: lastKey, material: null, quantity: "" };
  }

  async function choices(kind: CatalogueKind, lineKey?: number, afterId?: string) {
    const draft = editable();
    if (!draft) return;
    const customerId = draft.customer?.id;
    // The page is filtered by the customer's id below, so without a customer there is nothing to
    // offer.
    if (kind === "site" && customerId === undefined) return;
    if (kind === "material" && !draft.lines.some(({ key }) => key === lineKey)) return;

    // Retires the request before it, so of two quick calls only the later one is shown. From here
    // on the state is set directly, because `show` would make this very request stale.
    const isCurrent = asked.next();
    const picker = { kind, lineKey, records: [], nextAfterId: null, message: "" };
    state.set({ ...state.get(), picker: { ...picker, loading: true } });
    const page = await catalogue.list({ kind, pageSize: LARGEST_PAGE, afterId }).catch(() => null);
    if (!isCurrent()) return;

    const records = (page?.records ?? []).filter(
      (record) => record.status === "active" && (kind !== "site" || record.parentId === customerId),
    );
    const none = page
      ? "No matching active records on this page."
      : "Unable to load choices. Check access and try again.";
    state.set({
      ...state.get(),
      picker: {
        ...picker,
        records,
        // Taken from the unfiltered page: even if it has nothing to choose, the next one may.
        nextAfterId: page?.nextAfterId ?? null,
        loading: false,
        message: records.length > 0 ? "" : none,
      },
    });
  }

  return {
    getSnapshot: state.get,
    subscribe: state.subscribe,

    // Replaces a draft that is already there, so the caller has to make sure first that no form is
    // open.
    begin: () => show({ ...CLOSED, draft: { customer: null, site: null, truck: null, lines: [newLine()] } }),
    choices,
    // Shows the next page in place of this one, for the same kind and line. Does nothing while a
    // page loads or after the last one.
    async nextChoices() {
      const { picker } = state.get();
      if (picker && !picker.loading && picker.nextAfterId !== null)
        await choices(picker.kind, picker.lineKey, picker.nextAfterId);
    },
    // Going through `show` also retires a page that is still loading, which would otherwise open
    // the picker again when it comes.
    closeChoices: () => show({ ...state.get(), picker: null }),
    choose(recordId: string) {
      const { picker } = state.get();
      const record = picker?.records.find(({ id }) => id === recordId);
      if (!picker || !record) return;
      const { kind, lineKey } = picker;
      // The quantity is emptied because the new material may have another unit: 2.5 can be right
      // for one and wrong for one counted in pieces.
      if (kind === "material") changeLine(lineKey, { material: record, quantity: "" });
      else if (kind === "customer") change(() => ({ customer: record, site: null }));
      else change(() => ({ [kind]: record }));
    },
    setQuantity(lineKey: number, text: string) {
      // Longer text is ignored as a whole, not cut, so the field keeps what it had.
      if (text.length <= LONGEST_QUANTITY) changeLine(lineKey, { quantity: text });
    },
    addLine() {
      change(({ lines }) => ({ lines: lines.length < MOST_LINES ? [...lines, newLine()] : lines }));
    },
    removeLine(lineKey: number) {
      // The last line can't be removed, so a draft always has one to fill in.
      change(({ lines }) => ({
        lines: lines.length > 1 ? lines.filter(({ key }) => key !== lineKey) : lines,
      }));
    },
    /** Gives up what was not saved. */
    close() {
      if (editable()) close();
    },
    async save() {
      const draft = editable();
      // While choices load, saving does nothing. A page that has arrived or failed doesn't hold it
      // up.
      if (!draft || state.get().picker?.loading) return;
      const request = requestOf(draft, newId);
      if (typeof request === "string") {
        show({ ...CLOSED, draft, error: request });
        return;
      }
      show({ ...CLOSED, draft });
      await controller.save(request);
    },
  };
}

/** Whether anything was chosen or typed. */
export const hasPlanEntries = ({ customer, truck, lines }: TripDraft) =>
  customer !== null || truck !== null || lines.some(({ material, quantity: typed }) => material || typed);

/** The request that saves the draft, or why there is none. */
function requestOf(draft: TripDraft, newId: () => string): TripRequest | string {
  // `newId` may throw, for instance when no random numbers are to be had. The draft is untouched
  // by that, so the user can try again.
  try {
    const definition = plan(draft, newId);
    if (typeof definition === "string") return definition;
    return { action: "create", command: { requestId: newId(), definition } };
  } catch {
    return "Unable to prepare this request. Keep your draft and try again.";
  }
}

/** What the draft comes to, or what the user has to enter first. */
function plan({ customer, site, truck, lines }: TripDraft, newId: () => string): TripDefinition | string {
  // The site is compared with the customer once more, whatever the picker offered.
  if (!customer || !site || !truck || site.parentId !== customer.id)
    return "Choose a customer, matching delivery site and truck.";
  const planned: TripDefinition["lines"][number][] = [];
  // Stops at the first line with a fault, so the user gets one thing to mend at a time. Places
  // count from 0, hence the `+ 1` in the messages.
  for (const [place, line] of lines.entries()) {
    const { material, quantity: typed } = line;
    if (!material) return `Choose material for line ${place + 1}.`;
    if (!isQuantity(typed, material.unit)) {
      const hint =
        material.unit === "piece" ? "Use whole pieces." : "Use positive numbers with up to three decimals.";
      return `Check quantity on line ${place + 1}. ${hint}`;
    }
    planned.push({ id: newId(), materialId: material.id, quantity: typed });
  }
  return { customerId: customer.id, siteId: site.id, truckId: truck.id, lines: planned };
}

function isQuantity(typed: string, unit: CatalogueRecord["unit"]): boolean {
  try {
    // `quantity` throws on text it can't take, which counts here as a wrong entry. The comparison
    // turns down zero.
    return quantity(typed, unit) > 0;
  } catch {
    return false;
  }
}

import { createObservable } from "../../../basics/observable";
import {
  catalogueWrite,
  type CatalogueDefinition,
  type CatalogueKind,
  type CatalogueRecord,
} from "../../../catalogue/catalogue-records";
import type { CatalogueWorkflow } from "../../../catalogue/catalogue-workflow";
import { isOpen, isReady } from "../../../kept-saves/save-workflow";

export interface CatalogueEditorSnapshot {
  /** A new key for each form that is opened. */
  readonly key: number;
  /** Null for a new record. */
  readonly id: string | null;
  /** The version of the record that the save is meant for; 0 for a new record. */
  readonly version: number;
  readonly draft: CatalogueDefinition;
  /** The name of a site's customer, where it is known. */
  readonly customerLabel: string | null;
}

export interface CatalogueEditorOptions {
  controller: CatalogueWorkflow;
  companyId: string;
  newId(): string;
  /**
   * For practice: a form is open from the start, and stays after a lock. In a real company, entries that were not saved
   * go with the user's access.
   */
  isSample?: boolean;
}

export type CatalogueEditor = ReturnType<typeof createCatalogueEditor>;

/** The form of one record. It is filled with the request that the workflow still keeps, if there is one. */
export function createCatalogueEditor(options: CatalogueEditorOptions) {
  const { controller, companyId, newId, isSample = false } = options;
  let lastKey = 0;
  const formOf = (form: Omit<CatalogueEditorSnapshot, "key">): CatalogueEditorSnapshot => {
    lastKey += 1;
    return { key: lastKey, ...form };
  };
  const state = createObservable(isSample ? formOf(newRecord("customer")) : null);
  /** The request that the form was last filled from. */
  let shownBody: string | null = null;

  const unsubscribe = controller.subscribe(() => {
    const flow = controller.getSnapshot();
    if (!isOpen(flow)) {
      if (isSample) return;
      shownBody = null;
      state.set(null);
    } else if (flow.entry && flow.entry.body !== shownBody) {
      shownBody = flow.entry.body;
      const {
        record: id,
        expected_version: version,
        definition,
      } = catalogueWrite(companyId, JSON.parse(shownBody));
      const previous = state.get();
      const isSameCustomer = previous?.draft.parentId === definition.parentId;
      const customerLabel = isSameCustomer ? previous.customerLabel : null;
      state.set(formOf({ id, version, draft: definition, customerLabel }));
    }
  });

  /** Gives up the kept request, and opens this form or none. */
  async function reset(form: Omit<CatalogueEditorSnapshot, "key"> | null) {
    if (controller.getSnapshot().busy) return;
    await controller.newForm();
    const { kind, entry } = controller.getSnapshot();
    if (kind !== "ready" || entry) return;
    shownBody = null;
    state.set(form && formOf(form));
  }

  return {
    getSnapshot: state.get,
    subscribe: state.subscribe,
    /** A site belongs to a customer from the start; in practice, one is chosen in the form. */
    create: (kind: CatalogueKind, customer?: CatalogueRecord) => reset(newRecord(kind, customer)),
    edit({ id, version, ...draft }: CatalogueRecord) {
      return reset({ id, version, draft, customerLabel: null });
    },
    change(changed: CatalogueDefinition) {
      const form = state.get();
      if (!form || !isReady(controller.getSnapshot())) return;
      const { kind, unit, parentId } = form.draft;
      // The unit and the customer of a saved record never change, as trips refer to it.
      const draft = { ...changed, kind, ...(form.id !== null && { unit, parentId }) };
      state.set({ ...form, draft });
    },
    async save() {
      const form = state.get();
      if (!form) return;
      const { id: recordId, version: expectedVersion, draft: definition } = form;
      const request = { requestId: newId(), recordId, expectedVersion, definition };
      // `save` checks the user's access before it keeps the request: without signal, the entries would be lost.
      await controller.keepDraft(request);
      await controller.save(request);
    },
    close: () => reset(null),
    dispose: unsubscribe,
  };
}

function newRecord(kind: CatalogueKind, customer?: CatalogueRecord): Omit<CatalogueEditorSnapshot, "key"> {
  return {
    id: null,
    version: 0,
    draft: {
      kind,
      label: "",
      status: "active",
      unit: kind === "material" ? "m3" : null,
      parentId: customer?.id ?? null,
      ownership: kind === "truck" ? "owned" : null,
    },
    customerLabel: customer?.label ?? null,
  };
}

/*
 * Joins the catalogue's list, access and save workflow into the shared record pages, starting with
 * customers, and adds the workflow's `reconcile`, so that a screen can read records and settle a
 * save through one object.
 */
import { LARGEST_PAGE } from "../../../app-api/api-pages";
import type { CatalogueBinding } from "../../../catalogue/catalogue-binding";
import type { CatalogueKind, CatalogueRecord, CatalogueSaved } from "../../../catalogue/catalogue-records";
import { createRecordPages } from "../record-pages";

export type CatalogueReader = ReturnType<typeof createCatalogueReader>;

/** The company's customers, sites, trucks and materials, one kind at a time. */
export function createCatalogueReader({
  controller,
  list,
  access,
}: Pick<CatalogueBinding, "controller" | "list" | "access">) {
  const pages = createRecordPages<CatalogueRecord, CatalogueKind, CatalogueSaved>({
    controller,
    kind: "customer",
    // The kind goes with every request, so a page never mixes kinds.
    list: (kind, afterId) => list({ kind, pageSize: LARGEST_PAGE, afterId }),
    access,
    failure: "Unable to load company records. Check your session before reopening.",
  });
  // Called on this new object, `reconcile` can't rely on `this` being the controller.
  return { ...pages, reconcile: controller.reconcile };
}

/*
 * Turns catalogue calls into app API requests and accepts a reply only when it fits what was
 * asked. Each call first brings its input into a checked form, then parses the reply against that
 * same form. Saving and looking up a receipt build the same normal form, which is how a stored
 * result is matched to its request.
 */
import { parseRecord } from "../app-api/api-checks";
import {
  companyPath,
  createApiClient,
  wireForm,
  WRITE_REFUSALS,
  type ApiClientOptions,
} from "../app-api/api-client";
import {
  cataloguePage,
  catalogueList,
  catalogueWrite,
  catalogueSaved,
  catalogueReceipt,
  type CatalogueListQuery,
  type CataloguePage,
  type CatalogueSaved,
  type CatalogueSaveRequest,
  type CatalogueStoredResult,
} from "./catalogue-records";

/** The save may have been applied. Only its stored result settles it: it is never sent again. */
export class UncertainCatalogueWrite extends Error {
  override name = "UncertainCatalogueWrite";

  constructor(
    readonly requestId: string,
    readonly companyId: string,
  ) {
    super("Catalogue result uncertain. Reconcile the original request before another write.");
  }
}

export interface CatalogueHttpClient {
  /** The stored result of this very save, or null when the server has none. */
  receipt(companyId: string, request: CatalogueSaveRequest): Promise<CatalogueStoredResult | null>;
  list(companyId: string, query: CatalogueListQuery): Promise<CataloguePage>;
  save(companyId: string, request: CatalogueSaveRequest): Promise<CatalogueSaved>;
}

/** A company's catalogue at the app API. Fails with `AccessError`, `TeamError` or `UncertainCatalogueWrite`. */
export function createCatalogueHttpClient(options: ApiClientOptions): CatalogueHttpClient {
  const api = createApiClient(options);

  return {
    async receipt(companyId, input) {
      const { body, request } = wireForm(input);
      const write = catalogueWrite(companyId, request);
      return api.ask({
        path: `${companyPath(companyId)}/catalogue/result`,
        body,
        refusals: { 409: "conflict" },
        parse: (reply) => catalogueReceipt(reply, write),
      });
    },
    async list(companyId, query) {
      // The method is async, so a query that fails its checks rejects the promise before a request
      // is made.
      parseRecord(query);
      // String would turn an undefined afterId into the text "undefined", so keys without a value
      // are dropped first.
      const given = Object.entries(query).filter(([, value]) => value !== undefined);
      const parameters = new URLSearchParams(given.map(([name, value]) => [name, String(value)]));
      // Checks the very parameters that go into the address. For a query of kind "truck" alone,
      // the checked form has pageSize 50 and afterId null, while the address says only kind=truck.
      const checked = catalogueList(companyId, parameters);
      return api.ask({
        path: `${companyPath(companyId)}/catalogue?${parameters}`,
        parse: (reply) => cataloguePage(reply, checked),
      });
    },
    async save(companyId, input) {
      const { body, request } = wireForm(input);
      const write = catalogueWrite(companyId, request);
      return api.ask({
        path: `${companyPath(companyId)}/catalogue`,
        body,
        refusals: WRITE_REFUSALS,
        parse: (reply) => catalogueSaved(reply, write),
        // The ids come from the normal form, so they may differ in case from what the caller
        // passed in.
        unproven: () => new UncertainCatalogueWrite(write.request, write.company),
      });
    },
  };
}

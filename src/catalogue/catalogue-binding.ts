/*
 * Joins the catalogue's scope, HTTP client and workflow into one save binding for a session. The
 * origin is checked first, because its host name becomes the audience of the scope.
 */
import { apiBase } from "../app-api/api-address";
import { createSaveBinding, type SaveBindingOptions } from "../kept-saves/save-binding";
import { createCatalogueHttpClient } from "./catalogue-client";
import { catalogueScope, type CatalogueJournal } from "./catalogue-journal";
import { createCatalogueWorkflow } from "./catalogue-workflow";

export type CatalogueBinding = ReturnType<typeof createSessionCatalogueBinding>;

/** The company's catalogue, as an owner or office member keeps it under one sign-in. */
export function createSessionCatalogueBinding(options: SaveBindingOptions<CatalogueJournal>) {
  const origin = apiBase(options.origin, { port: false });
  if (!origin) throw new Error("A canonical HTTPS API origin is required");
  // The audience is set after the spread, so the checked origin decides it even when the options
  // carry one of their own.
  const scope = catalogueScope({ ...options, audience: new URL(origin).hostname });
  return createSaveBinding(scope, options, {
    createClient: createCatalogueHttpClient,
    createWorkflow: createCatalogueWorkflow,
  });
}

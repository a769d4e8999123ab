/*
 * Ties a catalogue workflow to one live sign-in. The checked scope names the API host, the user
 * and the company, and it is used for the journal, the sign-in and the client alike. Saves and
 * receipts pass through the sign-in's `ask`, pages through its `read`.
 */
import { deepFreeze } from "../money-book/records";
import { apiBase } from "./api-address";
import { createCatalogueClient } from "./catalogue-client";
import type { CatalogueListQuery, CataloguePage } from "./catalogue-records";
import {
  createCatalogueWorkflow,
  type CatalogueJournalStore,
  type CatalogueWorkflow,
} from "./catalogue-workflow";
import { createLiveSignIn, type LiveSignInOptions } from "./live-sign-in";
import { parseSaveScope, type SaveScope } from "./save-workflow";

/**
 * `onChange` is left out because the binding sets it itself, to lock the workflow.
 */
export interface CatalogueBindingOptions extends Omit<LiveSignInOptions, "onChange"> {
  /** Where the journal of a scope is stored. */
  store(scope: SaveScope): CatalogueJournalStore;
}

export interface CatalogueBinding {
  readonly scope: SaveScope;
  readonly controller: CatalogueWorkflow;
  /** One page. A failure locks the workflow. */
  list(query: CatalogueListQuery): Promise<CataloguePage>;
  /** Ends the binding for good. */
  dispose(): void;
}

/** The company's catalogue for as long as one sign-in lasts. Any change of it locks the workflow. */
export function createSessionCatalogueBinding({
  store,
  ...options
}: CatalogueBindingOptions): CatalogueBinding {
  const origin = apiBase(options.origin, { port: false });
  if (!origin) throw new Error("A canonical HTTPS API origin is required");
  const { userId, companyId } = options;
  const scope = deepFreeze(parseSaveScope({ audience: new URL(origin).hostname, userId, companyId }));

  // `scope` is spread after `options`, so the parsed ids replace the raw ones. `controller` is
  // assigned further down: a change reported before then would throw, so the callback must not run
  // while the sign-in is being created.
  const signIn = createLiveSignIn({ ...options, ...scope, origin, onChange: () => controller.lock() });
  const client = createCatalogueClient({ origin, getToken: signIn.getToken, fetcher: options.fetcher });
  // The store is opened once for this scope, and the workflow gets it only through the sign-in's
  // guard.
  const controller = createCatalogueWorkflow(scope, signIn.guard(store(scope)), {
    authorize: signIn.authorize,
    save: (request) => signIn.ask(() => client.save(scope.companyId, request)),
    receipt: (request) => signIn.ask(() => client.receipt(scope.companyId, request)),
  });

  return {
    scope,
    controller,
    list: (query) => signIn.read(() => client.list(scope.companyId, query)),
    dispose: signIn.dispose,
  };
}

import type { ApiClientOptions } from "../app-api/api-client";
import type { JournalStore } from "../basics/journal-row";
import { deepFreeze } from "../basics/records";
import { createLiveSignIn, type Access, type LiveSignInOptions } from "./live-sign-in";
import type { SaveJournal, SaveScope } from "./save-journal";
import type { SavePort } from "./save-workflow";

export interface SaveBindingOptions<Journal> extends LiveSignInOptions {
  /** Where the journal of a scope is stored. */
  store(scope: SaveScope): JournalStore<Journal>;
}

export interface SaveBinding<Workflow, Asked extends unknown[], Page> {
  readonly scope: SaveScope;
  readonly controller: Workflow;
  /** Reads one page of records. If that fails, the workflow is locked. */
  list(...asked: Asked): Promise<Page>;
  /** Whether the user had access to the records when it was last asked for. */
  access(): Access;
  /** Ends the binding for good. */
  dispose(): void;
}

/** The client and the workflow for one kind of a company's records. */
export interface SaveParts<Request, Journal, Workflow, Asked extends unknown[], Page> {
  createClient(options: ApiClientOptions): {
    save(companyId: string, request: Request): Promise<unknown>;
    receipt(companyId: string, request: Request): Promise<unknown>;
    list(companyId: string, ...asked: Asked): Promise<Page>;
  };
  createWorkflow(scope: SaveScope, store: JournalStore<Journal>, port: SavePort<Request>): Workflow;
}

/** Office work on a company's records under one sign-in. When the sign-in changes, the workflow is locked. */
export function createSaveBinding<
  Request,
  Journal extends SaveJournal<unknown>,
  Workflow extends { lock(): void },
  Asked extends unknown[],
  Page,
>(
  owner: SaveScope,
  { store, ...options }: SaveBindingOptions<Journal>,
  { createClient, createWorkflow }: SaveParts<Request, Journal, Workflow, Asked, Page>,
): SaveBinding<Workflow, Asked, Page> {
  const scope = deepFreeze(owner);
  const { companyId } = scope;
  const signIn = createLiveSignIn({ ...options, ...scope });
  const client = createClient({ ...options, getToken: signIn.getToken, distrust: options.session.distrust });
  const controller = createWorkflow(scope, signIn.guard(store(scope)), {
    authorize: signIn.authorize,
    save: (request) => signIn.ask(() => client.save(companyId, request)),
    receipt: (request) => signIn.ask(() => client.receipt(companyId, request)),
  });
  signIn.watch(controller.lock);

  return {
    scope,
    controller,
    list: (...asked) => signIn.read(() => client.list(companyId, ...asked)),
    access: signIn.access,
    dispose: signIn.dispose,
  };
}

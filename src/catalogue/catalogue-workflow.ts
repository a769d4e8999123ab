/*
 * Supplies the catalogue's rules to the shared save workflow, which runs them against the journal
 * store and the port. A draft becomes a wire body in prepare, and that same body is parsed again
 * later to check a save reply or a looked-up receipt against what was sent. A failure is sorted by
 * the step it happened in and then by its kind, into ready, locked or pending. Pending is the
 * fallback wherever the outcome of the save can't be told.
 */
import { AccessError } from "../app-api/access-error";
import { wireForm } from "../app-api/api-client";
import { requireTeam, TeamError, type TeamReason } from "../app-api/team-error";
import {
  createSaveWorkflow,
  type SavePort,
  type SaveRules,
  type SaveSnapshot,
  type SaveWorkflow,
} from "../kept-saves/save-workflow";
import {
  catalogueScope,
  LONGEST_BODY,
  parseCatalogueJournal,
  type CatalogueJournal,
  type CatalogueJournalStore,
  type CatalogueScope,
} from "./catalogue-journal";
import {
  catalogueReceipt,
  catalogueSaved,
  catalogueWrite,
  type CatalogueSaved,
  type CatalogueSaveRequest,
} from "./catalogue-records";

export type CatalogueSavePort = SavePort<CatalogueSaveRequest>;
export type CatalogueWorkflowSnapshot = SaveSnapshot<CatalogueSaved>;

export interface CatalogueWorkflow extends Omit<SaveWorkflow<CatalogueSaveRequest, CatalogueSaved>, "clear"> {
  /** Clears the form for the next record. A pending save is never cleared. */
  newForm(): Promise<void>;
}

/** Refusals that leave the catalogue open: the user changes the draft and saves again. */
const REFUSALS: Partial<Record<TeamReason, string>> = {
  conflict: "Record changed. Check the latest record before editing again.",
  invalid_request: "Check the required fields. Your entries are kept.",
};

/** Keeps a company's catalogue: one save at a time, retained on the phone until its result is known. */
export function createCatalogueWorkflow(
  scope: CatalogueScope,
  store: CatalogueJournalStore,
  port: CatalogueSavePort,
): CatalogueWorkflow {
  const rules = catalogueRules(catalogueScope(scope));
  // The shared clear leaves the object under the name newForm, so callers find no clear on the
  // result, as the interface promises.
  const { clear: newForm, ...workflow } = createSaveWorkflow(rules, store, port);
  return { ...workflow, newForm };
}

function catalogueRules(
  scope: CatalogueScope,
): SaveRules<CatalogueSaveRequest, CatalogueSaved, CatalogueJournal> {
  // Rebuilds the write from the body text and not from the form, which may have changed since the
  // body was made.
  const writeOf = (body: string) => catalogueWrite(scope.companyId, JSON.parse(body));

  return {
    parseJournal: (stored) => parseCatalogueJournal(stored, scope),
    prepare(input) {
      const { body, request } = wireForm(input);
      // Counts UTF-16 units, not bytes. A body of exactly LONGEST_BODY passes.
      requireTeam(body.length <= LONGEST_BODY);
      // The result is dropped, so this call matters only if it throws, which stops prepare before
      // it returns a body.
      catalogueWrite(scope.companyId, request);
      return body;
    },
    save: {
      parse: (reply, body) => catalogueSaved(reply, writeOf(body)),
      confirmed: "Save confirmed.",
      // The order of the cases matters: an access refusal met in the read step stays pending and
      // doesn't lock, because the step is tested before the failure.
      unproven(step, failure) {
        if (step === "keep") return null;
        if (step === "read")
          return {
            kind: "pending",
            message: "Save response could not be confirmed. Check the saved result.",
          };
        if (isAccessRefusal(failure))
          return {
            kind: "locked",
            message: "Access needs checking. Your entries remain saved privately.",
            refused: true,
          };
        // A reason without an entry in REFUSALS gives undefined and falls through to pending, so a
        // new reason is treated as uncertain until it is listed.
        const refusal = failure instanceof TeamError ? REFUSALS[failure.reason] : undefined;
        if (refusal) return { kind: "ready", message: refusal, refused: true };
        return {
          kind: "pending",
          message: "Save result is uncertain. Check the saved result before another save.",
        };
      },
    },
    receipt: {
      parse(reply, body) {
        const stored = catalogueReceipt(reply, writeOf(body));
        // Without a receipt the left side is undefined, so a missing receipt fails the same check
        // as another user's.
        requireTeam(stored?.userId === scope.userId);
        return stored.result;
      },
      confirmed: "Saved result confirmed without repeating the save.",
      unproven(step, failure) {
        if (step === "keep") return null;
        if (step === "read")
          return {
            kind: "pending",
            message: "No matching saved result yet. Do not repeat the save; ask for assisted checking.",
          };
        // Being refused the lookup says nothing about the save itself, so this result carries no
        // refused flag, unlike the one for a save.
        if (isAccessRefusal(failure))
          return {
            kind: "locked",
            message: "Access needs checking. Original request remains saved privately.",
          };
        return { kind: "pending", message: "Unable to check the result. Original request retained." };
      },
    },
    messages: {
      closed: "Open catalogue to continue.",
      locked: "Open catalogue to check access again.",
      ready: "Catalogue ready.",
      pending: "Previous save needs checking. Your original entries are kept.",
      restored: "Catalogue ready.",
      invalid: "Check the required fields and units. Your entries are kept.",
      cleared: "New entry ready.",
      blocked: "Unable to confirm local state. Reopen to inspect it; do not repeat the save.",
    },
  };
}

function isAccessRefusal(failure: unknown): boolean {
  return failure instanceof AccessError || (failure instanceof TeamError && failure.reason === "forbidden");
}

/*
 * Gives the general save workflow its rules for catalogue records. `prepare` turns an input into
 * body text, the form in which a journal entry holds it, and the reply to a save or a receipt is
 * checked against the request read back from that text. Where no result is proven, the `unproven`
 * rules pick the next state: ready to edit, pending or locked.
 */
import { deepFreeze } from "../money-book/records";
import { AccessError } from "./access";
import { parseRecord } from "./api-checks";
import { wireForm } from "./api-client";
import {
  parseCatalogueSave,
  parseCatalogueSaved,
  parseCatalogueStoredResult,
  type CatalogueSaved,
  type CatalogueSaveRequest,
} from "./catalogue-records";
import {
  createSaveWorkflow,
  parseJournalRevision,
  parseSaveScope,
  type SaveJournal,
  type SaveJournalStore,
  type SavePort,
  type SaveRules,
  type SaveScope,
  type SaveWorkflow,
} from "./save-workflow";
import { requireTeam, TeamError, type TeamReason } from "./team-error";

export type CatalogueJournal = SaveJournal<CatalogueSaved>;
export type CatalogueJournalStore = SaveJournalStore<CatalogueJournal>;
export type CatalogueSavePort = SavePort<CatalogueSaveRequest>;
export type CatalogueWorkflow = SaveWorkflow<CatalogueSaveRequest, CatalogueSaved>;

/**
 * Counted in characters of the JSON text, both when a save is prepared and when a journal is read.
 * Lowering it would make longer entries that are already stored unreadable.
 */
const LONGEST_BODY = 4096;
/** Refusals that leave the catalogue open: the user changes the draft and saves again. */
const REFUSALS: Partial<Record<TeamReason, string>> = {
  conflict: "Record changed. Check the latest record before editing again.",
  invalid_request: "Check the required fields. Your entries are kept.",
};

/** Keeps a company's catalogue: one save at a time, retained on the phone until its result is known. */
export function createCatalogueWorkflow(
  owner: SaveScope,
  store: CatalogueJournalStore,
  port: CatalogueSavePort,
): CatalogueWorkflow {
  return createSaveWorkflow(catalogueRules(parseSaveScope(owner)), store, port);
}

/** The stored journal of this scope, checked with all it holds; the empty one for null. */
export function parseCatalogueJournal(stored: unknown, scope: SaveScope): CatalogueJournal {
  const own = parseSaveScope(scope);
  // Only null stands for nothing stored yet. Any other value must be a whole journal, or it is
  // refused.
  if (stored === null) return deepFreeze({ revision: 0, scope: own, entry: null });
  const journal = parseRecord(stored);
  // The revision is read against the caller's scope before the entry is looked at, and the result
  // carries that scope, not the stored one.
  const revision = parseJournalRevision(journal, own);
  return deepFreeze({ revision, scope: own, entry: parseEntry(journal["entry"], own) });
}

function parseEntry(value: unknown, { companyId }: SaveScope): CatalogueJournal["entry"] {
  if (value === null) return null;
  const { body, phase, result } = parseRecord(value);
  if (typeof body !== "string" || body.length > LONGEST_BODY) throw new Error("Invalid journal");
  // The body is parsed before the phase is looked at, so even a draft must be a valid save for
  // this company.
  const save = parseCatalogueSave(companyId, JSON.parse(body));
  // A confirmed result must fit the save it is stored with. The other two phases return without a
  // result, even if one was stored.
  if (phase === "confirmed") return { body, phase, result: parseCatalogueSaved(result, save) };
  if (phase !== "draft" && phase !== "pending") throw new Error("Invalid journal");
  return { body, phase };
}

function catalogueRules(scope: SaveScope): SaveRules<CatalogueSaveRequest, CatalogueSaved, CatalogueJournal> {
  const saveOf = (body: string) => parseCatalogueSave(scope.companyId, JSON.parse(body));

  return {
    parseJournal: (stored) => parseCatalogueJournal(stored, scope),
    prepare(input) {
      const { body, request } = wireForm(input);
      // The length is that of the exact text to be kept, so whatever passes here also passes the
      // same limit in `parseEntry`.
      requireTeam(body.length <= LONGEST_BODY);
      // Parsed for its refusal alone. The body returned is the one from `wireForm`, not one
      // rebuilt from the parsed request.
      parseCatalogueSave(scope.companyId, request);
      return body;
    },
    save: {
      parse: (reply, body) => parseCatalogueSaved(reply, saveOf(body)),
      confirmed: "Save confirmed.",
      // The step is settled before the failure. An unreadable reply is pending whatever the error,
      // since the save may have been made; only other failures can show that it was refused.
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
        // A "conflict" finds its message here and returns the user to the draft. A lost connection
        // is no `TeamError` and finds none, so it ends as pending below.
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
        const stored = parseCatalogueStoredResult(reply, saveOf(body));
        // A missing result has no `userId` and fails here, just like one saved by another user of
        // the company. Neither may confirm this user's save.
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
        // Not marked `refused`, unlike the same case of a save: being denied the receipt does not
        // tell whether the earlier save was made.
        if (isAccessRefusal(failure))
          return {
            kind: "locked",
            message: "Access needs checking. Original request remains saved privately.",
          };
        // A "conflict" or "invalid_request" gets no special answer here. It would concern the
        // question about the save, so the draft must not be opened again.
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

/**
 * Any `AccessError` counts, whatever its reason, so even "unavailable" locks the catalogue. Of the
 * team errors only "forbidden" does.
 */
function isAccessRefusal(failure: unknown): boolean {
  return failure instanceof AccessError || (failure instanceof TeamError && failure.reason === "forbidden");
}

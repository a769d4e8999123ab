import { requireTeam } from "../app-api/team-error";
import {
  createSaveWorkflow,
  type SavePort,
  type SaveRules,
  type SaveSnapshot,
  type SaveWorkflow,
} from "../kept-saves/save-workflow";
import {
  parseTripJournal,
  tripScope,
  type TripJournal,
  type TripJournalStore,
  type TripScope,
} from "./journal";
import {
  tripInput,
  tripReceipt,
  tripReceiptCommand,
  tripSaved,
  type TripRequest,
  type TripSaveResult,
} from "./wire";

export type TripPort = SavePort<TripRequest>;
export type TripWorkflowSnapshot = SaveSnapshot<TripSaveResult>;

/** A trip write has no drafts, so this leaves out `keepDraft`. */
export interface TripWorkflow extends Omit<SaveWorkflow<TripRequest, TripSaveResult>, "clear" | "keepDraft"> {
  /** Clears a confirmed write, so that the next can begin. */
  next(): Promise<void>;
}

/**
 * Changes a company's trips, one write at a time. Even a refusal doesn't prove that nothing was done: a write
 * that was not confirmed stays pending, and holds up the next one until its stored outcome is found.
 */
export function createTripWorkflow(scope: TripScope, store: TripJournalStore, port: TripPort): TripWorkflow {
  const { clear, ...workflow } = createSaveWorkflow(tripRules(tripScope(scope)), store, port);
  return {
    ...workflow,
    async next() {
      if (workflow.getSnapshot().kind === "confirmed") await clear();
    },
  };
}

function tripRules(scope: TripScope): SaveRules<TripRequest, TripSaveResult, TripJournal> {
  const commandOf = (body: string) => tripReceiptCommand(scope.companyId, JSON.parse(body));

  return {
    parseJournal: (stored) => parseTripJournal(stored, scope),
    prepare: (request) => tripInput(scope.companyId, request).body,
    save: {
      parse: (reply, body) => tripSaved(reply, commandOf(body)),
      confirmed: "Trip save confirmed.",
      unproven: () => ({
        kind: "pending",
        message: "Save result is uncertain. Check the saved result before another action.",
      }),
    },
    receipt: {
      parse(reply, body) {
        const receipt = tripReceipt(reply, commandOf(body));
        requireTeam(receipt?.userId === scope.userId);
        return receipt.result;
      },
      confirmed: "Saved result confirmed without repeating the save.",
      unproven: () => ({
        kind: "pending",
        message:
          "No matching result confirmed. Keep this request; do not repeat the save. Assisted checking may be needed.",
      }),
    },
    messages: {
      closed: "Open trips to check access.",
      locked: "Open trips to check access again.",
      ready: "Trips ready.",
      pending: "A trip save needs checking. The original request is retained.",
      restored: "Previous save confirmed.",
      invalid: "Check the required fields, quantities and reason. Your entries are kept.",
      cleared: "Ready for the next trip action.",
      blocked: "Unable to confirm local state. Keep this installation and reopen to inspect.",
    },
  };
}

import {
  createSaveWorkflow,
  type SaveJournalStore,
  type SavePort,
  type SaveRules,
  type SaveScope,
  type SaveWorkflow,
} from "../session/save-workflow";
import { requireTeam } from "../session/team-error";
import { parseTripJournal, parseTripScope, type TripJournal } from "./journal";
import {
  parseTripReceipt,
  parseTripSaved,
  parseTripWrite,
  tripInput,
  type TripRequest,
  type TripSaved,
} from "./wire";

export type TripPort = SavePort<TripRequest>;
export type TripWorkflow = SaveWorkflow<TripRequest, TripSaved>;

/**
 * Changes a company's trips, one write at a time. No refusal counts as certain: a write that was not
 * confirmed stays pending, and holds up the next, until its stored outcome is found.
 */
export function createTripWorkflow(
  owner: SaveScope,
  store: SaveJournalStore<TripJournal>,
  port: TripPort,
): TripWorkflow {
  const workflow = createSaveWorkflow(tripRules(parseTripScope(owner)), store, port);
  return {
    ...workflow,
    async clear() {
      // Nothing else is ever there to clear: a trip write has no draft.
      if (workflow.getSnapshot().kind === "confirmed") await workflow.clear();
    },
  };
}

function tripRules(scope: SaveScope): SaveRules<TripRequest, TripSaved, TripJournal> {
  const writeOf = (body: string) => parseTripWrite(scope.companyId, JSON.parse(body));

  return {
    parseJournal: (stored) => parseTripJournal(stored, scope),
    prepare: (request) => tripInput(scope.companyId, request).body,
    save: {
      parse: (reply, body) => parseTripSaved(reply, writeOf(body)),
      confirmed: "Trip save confirmed.",
      unproven: () => ({
        kind: "pending",
        message: "Save result is uncertain. Check the saved result before another action.",
      }),
    },
    receipt: {
      parse(reply, body) {
        const receipt = parseTripReceipt(reply, writeOf(body));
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

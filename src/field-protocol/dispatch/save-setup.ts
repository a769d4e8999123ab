import { id } from "../../trips/checks";
import { newDispatchId, version } from "./checks";
import type { DispatchRule } from "./command-rule";
import type { SaveSetup } from "./commands";
import { parseSetupDefinition, saveSetup } from "./setup-records";

const MEMBERS = ["recordId", "expectedVersion", "definition"] as const;

export const saveSetupRecord: DispatchRule<SaveSetup> = {
  members: { 1: MEMBERS, 2: MEMBERS },
  check({ recordId, expectedVersion, definition }) {
    id(recordId);
    version(expectedVersion, 0);
    if (expectedVersion === 0) newDispatchId(recordId);
    parseSetupDefinition(definition);
  },
  // Renaming a customer also changes the name on their bills and receipts.
  needsAuthenticator: ({ expectedVersion, definition }) =>
    expectedVersion > 0 && definition.kind === "customer",
  outcome: ({ recordId, expectedVersion }) => ({ recordId, version: expectedVersion + 1, childId: null }),
  apply: ({ records }, { recordId, expectedVersion, definition }, { actor }) => ({
    records: saveSetup(records, actor.companyId, recordId, expectedVersion, definition),
  }),
};

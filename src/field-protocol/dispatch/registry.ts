import { assignTrip } from "./assign-trip";
import { cancelTrip } from "./cancel-trip";
import type { DispatchRule } from "./command-rule";
import type { DispatchCommandTypes, DispatchKind } from "./commands";
import { createRemainder } from "./create-remainder";
import { createTrip } from "./create-trip";
import { saveSetupRecord } from "./save-setup";
import { scheduleTrip } from "./schedule-trip";

type DispatchRules = { readonly [Kind in DispatchKind]: DispatchRule<DispatchCommandTypes[Kind]> };

/** Every kind of command that dispatch takes. */
const DISPATCH_COMMANDS: DispatchRules = Object.freeze({
  "save-setup": saveSetupRecord,
  "create-trip": createTrip,
  "schedule-trip": scheduleTrip,
  "assign-trip": assignTrip,
  "cancel-trip": cancelTrip,
  "create-remainder": createRemainder,
});

/** The rule of a kind that may be anything: "constructor" is no kind. */
export function dispatchRuleOf(kind: unknown): DispatchRule | undefined {
  const known = typeof kind === "string" && Object.hasOwn(DISPATCH_COMMANDS, kind);
  return known ? (DISPATCH_COMMANDS as unknown as Record<string, DispatchRule>)[kind] : undefined;
}

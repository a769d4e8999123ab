import type { ActorFacts } from "../../money-book/model/snapshots";
import { authorize, iso } from "../checks";
import { ensure } from "../field-error";
import { SAMPLE_FIELD_LIMITS, type FieldLimits } from "../limits";
import { schedulesOf, type FieldState } from "../state";
import type { DispatchFacts, DispatchOutcome } from "./command-rule";
import { parseDispatchRequest } from "./dispatch-messages";
import { dispatchRuleOf } from "./registry";
import { parseSetupRecords, type SetupRecord } from "./setup-records";

export interface DispatchChange extends DispatchOutcome {
  records: readonly SetupRecord[];
  state: FieldState;
}

const IS_FULL =
  "Your company’s records hold as many changes of trips and setup as they can. Reports can still be approved.";

/** Works out what a dispatch request changes. Whoever previews it drops the change; whoever commits it saves all of it. */
export function applyFieldDispatch(
  state: FieldState,
  setup: readonly SetupRecord[],
  actor: ActorFacts,
  request: unknown,
  driver: DispatchFacts["driver"],
  at: string,
  limits: FieldLimits = SAMPLE_FIELD_LIMITS,
): DispatchChange {
  const { companyId, command } = parseDispatchRequest(request);
  const rule = dispatchRuleOf(command.kind)!;
  authorize(actor, companyId, "field");
  iso(at);
  ensure(actor.aal === "aal2" || !rule.needsAuthenticator?.(command), "mfa_required");
  ensure(state.companyId === companyId && state.trips.length <= limits.trips, "unavailable");
  ensure(state.audit.length < limits.audit, "unavailable", IS_FULL);
  const plan = {
    records: parseSetupRecords(setup, companyId),
    trips: state.trips,
    assignments: state.assignments,
    schedules: schedulesOf(state),
  };

  const { records = plan.records, ...changed } = rule.apply(plan, command, {
    actor,
    driver,
    mostTrips: limits.trips,
    mostAssigned: limits.downloadsPerDriver,
  });
  const outcome = rule.outcome(command);
  const entry = { actorId: actor.userId, kind: command.kind, sourceId: outcome.recordId, at };
  return {
    ...outcome,
    records,
    state: { ...state, ...changed, revision: state.revision + 1, audit: [...state.audit, entry] },
  };
}

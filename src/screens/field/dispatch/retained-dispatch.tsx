/*
 * Shows a dispatch request that was kept because its outcome is open, and turns the user's choice
 * into a controller step. The flags taken from the dispatch snapshot decide what is offered:
 * checking the result is passed on in each case, a retry needs notFound without refused, and
 * discarding needs refused. So retry and discard are not offered together.
 */
import type { DispatchRequest } from "../../../field-protocol/dispatch/dispatch-messages";
import type { DispatchSnapshot } from "../../../field/office/dispatch-controller";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { CompanySessionLease } from "../../../session/company-session";
import { useCurrentStep } from "../../../ui/use-current-step";
import { RetainedOriginal } from "../open-requests/retained-original";

export interface RetainedDispatchProps extends Pick<
  DispatchSnapshot,
  "notFound" | "refused" | "isUnreadable" | "refusal" | "busy"
> {
  runtime: FieldRuntime;
  lease: CompanySessionLease;
  original: DispatchRequest;
}

/** Settles a change of setup or trips whose outcome is open. */
export function RetainedDispatch(props: RetainedDispatchProps) {
  const { runtime, lease, original, notFound, refused, isUnreadable, refusal, busy } = props;
  const { dispatch, session } = runtime;
  const whileCurrent = useCurrentStep({ session, lease });
  // The step is also the name of the controller's method, so the two must stay in line. Each step
  // gets the same original and lease, and what the method returns is dropped: the outcome shows
  // through the props.
  const settle = (step: "result" | "retry" | "discard") =>
    whileCurrent(() => void dispatch[step](original, lease));
  return (
    <RetainedOriginal
      title="Recover original setup or dispatch save"
      requestId={original.requestId}
      about={`Action: ${original.command.kind}`}
      explanation="Check the saved result first. A new request must wait until this original is resolved."
      busy={busy}
      checkLabel="Check original dispatch result"
      onCheck={settle("result")}
      retry={
        notFound && !refused ? { label: "Retry same dispatch original", onPress: settle("retry") } : undefined
      }
      onDiscard={refused ? settle("discard") : undefined}
      isUnreadable={isUnreadable}
      refusal={refusal}
    />
  );
}

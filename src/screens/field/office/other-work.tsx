import { createContext, use } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { OpenWork } from "../../../requests/open-work";
import { AlertText } from "../../../ui/frames/alert-text";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { useLeaseRead } from "../../../ui/use-lease-read";

/** The ways to where kept work is settled, where there is a screen for it. */
export interface WaysToWork {
  review?: (() => void) | undefined;
  recovery?: (() => void) | undefined;
  dispatch?: (() => void) | undefined;
  /** The page on which trips are planned: each role has its own. */
  dispatchPage?: string;
}

/** From within any screen of the office's workspace. Where entries would be lost, the user is asked. */
export const WaysToWorkContext = createContext<WaysToWork>({});

export interface OtherWorkProps {
  work: OpenWork;
  /** Without them, those of the workspace around. */
  open?: WaysToWork;
  busy?: boolean;
}

/** What the user has kept of another kind. Until it is settled, nothing else is taken. */
export function OtherWork({ work, open, busy = false }: OtherWorkProps) {
  const around = use(WaysToWorkContext);
  const ways = open ?? around;
  const { kind, page, lead } = {
    review: { kind: "delivery-review", page: "Review", lead: ways.review },
    dispatch: { kind: "setup or dispatch", page: ways.dispatchPage ?? "Trips", lead: ways.dispatch },
    operation: { kind: "financial", page: "Money", lead: ways.recovery },
    billing: { kind: "financial", page: "Money", lead: ways.recovery },
  }[work];
  return (
    <>
      <AlertText>
        {`Another original ${kind} save needs reconciliation. Open ${page} and check that save before creating or changing work.`}
      </AlertText>
      {lead && (
        <ReceiptAction primary disabled={busy} onPress={lead}>
          {`Open ${page}`}
        </ReceiptAction>
      )}
    </>
  );
}

/** The request of the user's own that must be settled first; null also while that isn't known. */
export function useOpenWork(runtime: FieldRuntime, subject?: unknown): OpenWork | null {
  const answer = useLeaseRead(
    runtime,
    async () => ({ kind: "known" as const, work: await runtime.finance.openWork() }),
    subject,
  );
  return answer?.kind === "known" ? answer.work : null;
}

/** Money requests change balances, and are settled among the money screens: those tell of them by themselves. */
export function isOfMoney(work: OpenWork | null): work is "operation" | "billing" {
  return work === "operation" || work === "billing";
}

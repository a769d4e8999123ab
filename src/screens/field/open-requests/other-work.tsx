import { createContext, use } from "react";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { openWorkWords, type OpenWork } from "../../../requests/open-work";
import { AlertText } from "../../../ui/frames/alert-text";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { useLeaseRead } from "../../../ui/use-lease-read";

/** The ways to the screens on which kept requests are settled; undefined for a screen that is missing. */
export interface WaysToWork {
  review?: (() => void) | undefined;
  recovery?: (() => void) | undefined;
  dispatch?: (() => void) | undefined;
  /** The page on which trips are planned: each role has its own. */
  dispatchPage?: string;
}

/** These ways for any screen of the office's workspace. They ask the user before entries are lost. */
export const WaysToWorkContext = createContext<WaysToWork>({});

export interface OtherWorkProps {
  work: OpenWork;
  busy?: boolean;
}

/** Names the user's request that is still open, and leads to where it is settled: nothing new is sent before. */
export function OtherWork({ work, busy = false }: OtherWorkProps) {
  const { page, lead } = placeOf(work, use(WaysToWorkContext));
  return (
    <>
      <AlertText>
        {`${openWorkWords(work)} Open ${page} and check it before you enter anything new.`}
      </AlertText>
      <LeadButton {...{ page, lead, busy }} />
    </>
  );
}

export interface WorkBeforePlanningProps {
  work: OpenWork;
  open: WaysToWork;
  busy: boolean;
}

/** The same in the words of the page on which trips are planned. */
export function WorkBeforePlanning({ work, open, busy }: WorkBeforePlanningProps) {
  const { page, lead } = placeOf(work, open);
  const kind = work === "review" ? "delivery-review" : "financial";
  return (
    <>
      <AlertText>
        {`Another original ${kind} save needs reconciliation. Open ${page} and check that save before creating or changing work.`}
      </AlertText>
      <LeadButton {...{ page, lead, busy }} />
    </>
  );
}

/** Where the work is settled, and the way there. */
function placeOf(work: OpenWork, ways: WaysToWork) {
  if (work === "review") return { page: "Review", lead: ways.review };
  if (work === "dispatch") return { page: ways.dispatchPage ?? "Trips", lead: ways.dispatch };
  return { page: "Money", lead: ways.recovery };
}

function LeadButton({ page, lead, busy }: ReturnType<typeof placeOf> & { busy: boolean }) {
  if (!lead) return null;
  return (
    <ReceiptAction primary disabled={busy} onPress={lead}>
      {`Open ${page}`}
    </ReceiptAction>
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

import type { FieldPendingWork } from "../../../field/journals/work-admission";
import { AlertText } from "../../../ui/frames/alert-text";
import { ReceiptAction } from "../../../ui/frames/receipt-action";

export interface OtherWorkProps {
  work: { readonly kind: string; readonly page: string; readonly opener: "review" | "recovery" };
  /** The ways to where other kept work is settled, where there is a screen for it. */
  open: { review(): void; recovery: (() => void) | undefined };
  busy: boolean;
}

const REVIEW = { kind: "delivery-review", page: "Review", opener: "review" } as const;
const MONEY = { kind: "financial", page: "Money", opener: "recovery" } as const;

/** What the user has kept beside dispatch. Until it is settled, nothing else is taken. */
export function otherWorkIn({ review, operation, billing }: FieldPendingWork): OtherWorkProps["work"] | null {
  if (review !== null) return REVIEW;
  return operation !== null || billing !== null ? MONEY : null;
}

export function OtherWork({ work, open, busy }: OtherWorkProps) {
  const { kind, page, opener } = work;
  const lead = open[opener];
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

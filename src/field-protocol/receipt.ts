import { deepFreeze } from "../basics/records";
import { isWhole } from "../basics/whole-numbers";
import { canonicalCopy } from "../money-book/canonical-json";
import { exact, iso } from "./checks";
import type { FieldClaim, FieldClaimKind, FieldWire } from "./claim";
import type { FieldOwner } from "./download";
import { ensure } from "./field-error";

export type ReviewState = "needs_review" | "assignment_changed" | "approved";

/** The server's word that it holds a report, and how far the office has come with it. */
export interface FieldReceipt extends FieldOwner {
  protocol: 1;
  requestId: string;
  sourceId: string;
  kind: FieldClaimKind;
  sha256: string;
  receivedAt: string;
  review: ReviewState;
  /** 1 at intake, raised by one when the report is approved. */
  reviewVersion: number;
}

export type IntakeReply = { status: "received"; receipt: FieldReceipt } | { status: "not_found" };

const REVIEW_STATES: readonly unknown[] = [
  "needs_review",
  "assignment_changed",
  "approved",
] satisfies ReviewState[];

/** Checks a receipt against the report it must answer. One about another report is no answer. */
export function parseReceipt(
  receipt: unknown,
  claim: FieldClaim,
  wire: FieldWire,
  owner: FieldOwner,
): FieldReceipt {
  exact(receipt, "protocol companyId userId requestId sourceId kind sha256 receivedAt review reviewVersion");
  ensure(
    receipt.protocol === 1 &&
      receipt.companyId === owner.companyId &&
      receipt.userId === owner.userId &&
      receipt.requestId === claim.requestId &&
      receipt.sourceId === claim.sourceId &&
      receipt.kind === claim.kind &&
      receipt.sha256 === wire.sha256 &&
      REVIEW_STATES.includes(receipt.review) &&
      isWhole(receipt.reviewVersion, 1),
    "unavailable",
  );
  iso(receipt.receivedAt);
  return deepFreeze(canonicalCopy(receipt)) as unknown as FieldReceipt;
}

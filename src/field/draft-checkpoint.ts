import { deepFreeze } from "../basics/records";
import { isTextUpTo } from "../basics/texts";
import { isWhole } from "../basics/whole-numbers";
import { exact, iso } from "../field-protocol/checks";
import { requirePhotos } from "../field-protocol/claim";
import { parseDownload, type FieldOwner } from "../field-protocol/download";
import { ensure } from "../field-protocol/field-error";
import { canonicalCopy } from "../money-book/canonical-json";
import { id } from "../trips/checks";
import type { DraftCheckpoint, FieldDraft } from "./draft";

const CHOICES = {
  kind: ["delivery", "expense", "collection"],
  outcome: ["delivered", "failed"],
  category: ["toll", "fuel", "loading", "other"],
  paymentClaim: ["personal_funds", "company_funds"],
  method: ["cash", "bank_transfer"],
} satisfies { [Name in keyof FieldDraft]?: FieldDraft[Name][] };
const TEXTS = ["receiver", "reason", "amount", "date", "description", "reference"] as const;
const LONGEST_TEXT = 500;
const LONGEST_QUANTITY = 160;

export function checkpointDraft(
  { interactionId: _interactionId, ...draft }: FieldDraft,
  attemptId: string,
  revision: number,
  phase: DraftCheckpoint["phase"],
): DraftCheckpoint {
  return parseDraftCheckpoint({ protocol: 1, revision, attemptId, phase, draft }, draft);
}

/** Checks that a draft can be gone on with. What its driver entered may still be wrong or missing. */
export function parseDraftCheckpoint(value: unknown, owner: FieldOwner): DraftCheckpoint {
  exact(value, "protocol revision attemptId phase draft");
  const { protocol, revision, phase, draft } = value;
  ensure(protocol === 1 && isWhole(revision, 1) && (phase === "pending" || phase === "ready"), "unavailable");
  id(value.attemptId);
  exact(
    draft,
    "companyId userId sourceId requestId capturedAt download kind outcome receiver reason actual amount date description category paymentClaim method reference photos",
  );
  ensure(draft.companyId === owner.companyId && draft.userId === owner.userId, "forbidden");
  for (const name of ["companyId", "userId", "sourceId", "requestId"] as const) id(draft[name]);
  iso(draft.capturedAt);
  const { lines } = parseDownload(draft.download, owner);

  for (const [name, choices] of Object.entries(CHOICES)) {
    ensure((choices as unknown[]).includes(draft[name as keyof typeof CHOICES]), "unavailable");
  }
  for (const name of TEXTS) ensure(isTextUpTo(draft[name], LONGEST_TEXT), "unavailable");
  const { actual } = draft;
  ensure(
    Array.isArray(actual) &&
      actual.length === lines.length &&
      actual.every((quantity) => isTextUpTo(quantity, LONGEST_QUANTITY)),
    "unavailable",
  );
  requirePhotos(draft.kind, draft.photos, "unavailable");
  return deepFreeze(canonicalCopy(value)) as unknown as DraftCheckpoint;
}

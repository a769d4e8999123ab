/*
 * Turns a draft into a checkpoint and checks a stored one before it is opened. Writing goes
 * through the same parser as reading, so a draft that could not be read back fails when it is
 * written. The parser first settles which members there are, then whose draft it is, and then
 * looks at the values, taking the number of lines from the download.
 */
import { deepFreeze, hasExactKeys, isRecord } from "../basics/records";
import { isTextUpTo } from "../basics/texts";
import { isWhole } from "../basics/whole-numbers";
import { exact, iso } from "../field-protocol/checks";
import { requirePhotos } from "../field-protocol/claim";
import { parseDownload, type FieldOwner } from "../field-protocol/download";
import { ensure } from "../field-protocol/field-error";
import { canonicalCopy } from "../money-book/canonical-json";
import { DRIVER_CATEGORIES } from "../money-book/money";
import { id } from "../trips/checks";
import type { DraftCheckpoint, FieldDraft } from "./draft";

type KeptDraft = DraftCheckpoint["draft"];

/**
 * All members of a stored draft. A member that was added later is "later" here and optional in its type: phones
 * hold drafts without it, whose drivers must be able to go on.
 */
const MEMBERS: {
  /**
   * Every member is required here even if it is optional in the draft, so a new one does not
   * compile until it is listed. An optional member must be "later" and a required one "first".
   */
  readonly [Name in keyof KeptDraft]-?: undefined extends KeptDraft[Name] ? "later" : "first";
} = {
  companyId: "first",
  userId: "first",
  sourceId: "first",
  requestId: "first",
  capturedAt: "first",
  download: "first",
  kind: "first",
  outcome: "first",
  receiver: "first",
  reason: "first",
  actual: "first",
  amount: "first",
  date: "first",
  description: "first",
  category: "first",
  paymentClaim: "first",
  method: "first",
  reference: "first",
  photos: "first",
};

/** All values of a choice. The type requires that the table leaves none out. */
const every = <Value extends string>(values: Readonly<Record<Value, true>>) => Object.keys(values);

/**
 * The parser goes through all of these for each draft whatever its kind, since a draft also
 * carries the defaults of the other kinds.
 */
const CHOICES = {
  kind: every<FieldDraft["kind"]>({ delivery: true, expense: true, collection: true }),
  outcome: every<FieldDraft["outcome"]>({ delivered: true, failed: true }),
  category: DRIVER_CATEGORIES,
  paymentClaim: every<FieldDraft["paymentClaim"]>({ personal_funds: true, company_funds: true }),
  method: every<FieldDraft["method"]>({ cash: true, bank_transfer: true }),
} satisfies { [Name in keyof FieldDraft]?: readonly string[] };
/**
 * Amount and date are only held to a length here, because a draft may be kept before they are
 * entered: an empty amount passes.
 */
const TEXTS = ["receiver", "reason", "amount", "date", "description", "reference"] as const;
const LONGEST_TEXT = 500;
const LONGEST_QUANTITY = 160;

export function checkpointDraft(
  { interactionId: _interactionId, ...draft }: FieldDraft,
  attemptId: string,
  revision: number,
  phase: DraftCheckpoint["phase"],
): DraftCheckpoint {
  // The draft serves as its own owner, so the owner check can't fail here. The unlock was taken
  // out above, as the parser refuses members that it does not know.
  return parseDraftCheckpoint({ protocol: 1, revision, attemptId, phase, draft }, draft);
}

/** Checks that a stored draft can be opened again. Its entries may still be wrong or missing. */
export function parseDraftCheckpoint(value: unknown, owner: FieldOwner): DraftCheckpoint {
  exact(value, "protocol revision attemptId phase draft");
  const { protocol, revision, phase, draft } = value;
  // Revisions count from 1, so 0 is refused like any unknown phase or protocol.
  ensure(protocol === 1 && isWhole(revision, 1) && (phase === "pending" || phase === "ready"), "unavailable");
  id(value.attemptId);
  // This must come before the draft's members are read: until here it may be anything, even null.
  requireMembers(draft);
  ensure(draft.companyId === owner.companyId && draft.userId === owner.userId, "forbidden");
  for (const name of ["companyId", "userId", "sourceId", "requestId"] as const) id(draft[name]);
  iso(draft.capturedAt);
  const { lines } = parseDownload(draft.download, owner);

  for (const [name, choices] of Object.entries(CHOICES)) {
    ensure((choices as unknown[]).includes(draft[name as keyof typeof CHOICES]), "unavailable");
  }
  for (const name of TEXTS) ensure(isTextUpTo(draft[name], LONGEST_TEXT), "unavailable");
  const { actual } = draft;
  // Quantities belong to lines by position, so their numbers must agree: a plan with two lines
  // needs two texts.
  ensure(
    Array.isArray(actual) &&
      actual.length === lines.length &&
      actual.every((quantity) => isTextUpTo(quantity, LONGEST_QUANTITY)),
    "unavailable",
  );
  requirePhotos(draft.kind, draft.photos, "unavailable");
  // The result is frozen all the way down, so a change to the draft needs a new checkpoint.
  return deepFreeze(canonicalCopy(value)) as unknown as DraftCheckpoint;
}

function requireMembers(draft: unknown): asserts draft is Record<keyof KeptDraft, unknown> {
  ensure(isRecord(draft));
  const names = Object.keys(MEMBERS) as (keyof KeptDraft)[];
  // A "later" member is expected only if the draft has it. So a draft without it passes, while one
  // that lacks a "first" member or has an unknown one is refused.
  const expected = names.filter((name) => MEMBERS[name] === "first" || Object.hasOwn(draft, name));
  ensure(hasExactKeys(draft, expected));
}

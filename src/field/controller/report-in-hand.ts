import { deepFreeze } from "../../basics/records";
import { json } from "../../field-protocol/checks";
import { ensure } from "../../field-protocol/field-error";
import type { DraftCheckpoint, FieldDraft } from "../draft";

/** The report that a driver is entering, and what the phone keeps of it in case the app is ended. */
export interface ReportInHand {
  readonly draft: FieldDraft | null;
  /** The checkpoint that is known to be stored. */
  readonly checkpoint: DraftCheckpoint | null;
  /** A change of the checkpoint whose end isn't known: either `checkpoint` is stored or `next` is. */
  readonly unconfirmed: { readonly next: DraftCheckpoint | null } | null;
}

export const NO_REPORT: ReportInHand = Object.freeze({ draft: null, checkpoint: null, unconfirmed: null });

/** It must be known which checkpoint is stored before the report can go on. */
export const mustBeChecked = ({ unconfirmed }: ReportInHand) => unconfirmed !== null;

/** Whether a photo was begun and not finished. The driver goes on without it, or discards the report. */
export const lacksPhoto = ({ checkpoint }: ReportInHand) => checkpoint?.phase === "pending";

/**
 * How the report goes on after the phone's records were read. Only the checkpoint that the controller stored,
 * or was about to store, may be there. Anything else is a "conflict".
 */
export function reconciled(
  { draft, checkpoint, unconfirmed }: ReportInHand,
  stored: DraftCheckpoint | null,
  isSaved: (draft: SomeReport) => boolean,
  interactionId: string,
): ReportInHand {
  if (stored) {
    const isExpected = !checkpoint || [checkpoint, unconfirmed?.next].some((known) => isSame(known, stored));
    ensure(isExpected && (!draft || isSameReport(draft, stored.draft)), "conflict");
    // Memory has the newest entries. Photos are always stored before they are shown.
    const { photos } = stored.draft;
    const goingOn = deepFreeze({ ...(draft ?? stored.draft), photos, interactionId });
    return { draft: goingOn, checkpoint: stored, unconfirmed: null };
  }
  if (checkpoint) {
    ensure(unconfirmed?.next === null || isSaved(checkpoint.draft), "conflict");
    return NO_REPORT;
  }
  // The app may have been left just when the report was saved.
  if (!draft || isSaved(draft)) return NO_REPORT;
  return { draft: deepFreeze({ ...draft, interactionId }), checkpoint: null, unconfirmed: null };
}

type SomeReport = Pick<FieldDraft, "sourceId" | "requestId">;

export function isSameReport(one: SomeReport, other: SomeReport): boolean {
  return one.sourceId === other.sourceId && one.requestId === other.requestId;
}

function isSame(known: DraftCheckpoint | null | undefined, stored: DraftCheckpoint): boolean {
  return Boolean(known) && json(known) === json(stored);
}

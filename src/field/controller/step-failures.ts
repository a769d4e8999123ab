import { CompanyFull, FieldError, HeldBackReport } from "../../field-protocol/field-error";
import { QueueFull } from "../../field-protocol/queue";
import { LateEvidence, RefusedEvidence, UnreadableEvidence } from "../../field-protocol/synchronizer";
import { CostError } from "../../money-book/cost-error";

const NOT_CONFIRMED =
  "Could not confirm this step. Keep original saved reports and photos. Reopen or sync to check their status.";
/** Said when sending began by itself and failed, as in every dead spot. The driver has nothing to check or press. */
const NOT_ANSWERED = "Your reports are saved on this phone. The company has not answered yet.";
const PHOTO_UNREADABLE =
  "A saved report was not sent, because a photo of it can't be read on this phone. The other reports were checked.";
const PHOTO_LATE =
  "A saved report was not sent yet, because a photo of it did not arrive: the signal may be too weak. The other reports were checked.";
const PHOTO_REFUSED =
  "A saved report was not sent yet, because your company's storage did not take a photo of it. Nothing of it is lost: it stays on this phone. Tell the Office. The other reports were checked.";
const COMPANY_FULL =
  "Your company's records are full, so a saved report was not taken in yet. Nothing of it is lost: it stays on this phone. Tell the Office.";
export const SAVED = "Saved on phone. Upload and Office review are separate steps.";
export const SAVED_OTHERWISE =
  "This report was saved already, with other entries. What you entered here was not saved: tell the Office what must be changed.";

/**
 * The saved report differs from the one in hand: another window of the browser had it open, too, and saved it
 * first.
 */
export class SavedOtherwise extends Error {
  override readonly name = "SavedOtherwise";

  constructor() {
    super(SAVED_OTHERWISE);
  }
}

const TRIED_AGAIN = " What waits is tried again by itself.";
const TRIED_RARELY =
  " What waits is tried again by itself from time to time, and at once when you press Sync.";

const REFUSALS = [QueueFull, CostError, SavedOtherwise];

/** Refusals have a sentence of their own. After any other failure, nobody knows how much was done. */
export function sentenceOf(failure: unknown): string {
  if (REFUSALS.some((kind) => failure instanceof kind)) return (failure as Error).message;
  if (failure instanceof UnreadableEvidence) return PHOTO_UNREADABLE;
  if (failure instanceof RefusedEvidence) return PHOTO_REFUSED;
  if (failure instanceof CompanyFull) return COMPANY_FULL;
  if (failure instanceof FieldError && failure.sentence) return failure.sentence;
  return failure instanceof LateEvidence ? PHOTO_LATE : NOT_CONFIRMED;
}

/** The sentence after sending that began by itself, while reports still wait on the phone. */
export function unsentSentenceOf(failure: unknown): string {
  const sentence = sentenceOf(failure);
  return sentence === NOT_CONFIRMED ? NOT_ANSWERED : sentence;
}

/** What happens next to reports that were not sent. */
export function nextStepAfter(failure: unknown): string {
  // A photo that is gone from the phone can't be sent by another try.
  if (failure instanceof UnreadableEvidence) return " Tell the Office what that report says.";
  return failure instanceof HeldBackReport ? TRIED_RARELY : TRIED_AGAIN;
}

/** The message without its promise of further tries: for drivers who must unlock or sign in before anything is sent. */
export function withoutFurtherTries(message: string): string {
  const promise = [TRIED_AGAIN, TRIED_RARELY].find((words) => message.endsWith(words));
  if (promise === undefined) return message;
  const cause = message.slice(0, -promise.length);
  return cause === NOT_ANSWERED ? "" : cause;
}

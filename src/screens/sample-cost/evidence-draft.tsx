/*
 * Lets the user take or choose photos for an expense claim, preview them and remove them before
 * the claim is submitted. The photos are part of the claim's entries, while this component keeps
 * just the error and the open preview. Getting a photo is left to a context, and the busy state is
 * reported to the parent, which hands it back as a property.
 */
import { use, useState } from "react";
import { createSingleFlight } from "../../basics/single-flight";
import { MAX_EXPENSE_PHOTOS, type ExpenseAttachment } from "../../money-book/costs/photos";
import { AlertText } from "../../ui/frames/alert-text";
import { Card } from "../../ui/frames/card";
import { useMovedButtons } from "../../ui/frames/held-presses";
import { LiveText } from "../../ui/frames/live-text";
import { ReceiptAction } from "../../ui/frames/receipt-action";
import { Line, Words } from "../../ui/frames/words";
import type { Entries } from "../../ui/kit/entries";
import { FormSection } from "../../ui/kit/form-section";
import { PhotoViewer } from "../../ui/kit/photo-viewer";
import { useSnapshotPart } from "../../ui/use-snapshot";
import { NO_PHOTOS, type ExpenseDraft } from "./expense-form";
import { SamplePhotos } from "./sample-evidence";

/**
 * The parent owns the busy state, so it can take account of a photo under way in the rest of its
 * form.
 */
export interface EvidenceDraftProps {
  entries: Entries<ExpenseDraft>;
  disabled: boolean;
  /** A photo is being taken, chosen or checked. */
  isBusy: boolean;
  busyChanged(isBusy: boolean): void;
}

/** The photos that go with a claim which is not submitted yet. */
export function EvidenceDraft({ entries, disabled, isBusy, busyChanged }: EvidenceDraftProps) {
  const { acquire, viewing } = use(SamplePhotos);
  const photos = useSnapshotPart(entries, ({ attachments }) => attachments);
  // Each photo adds or removes a card above other buttons, which moves them. The count tells the
  // hook when that has happened.
  useMovedButtons(photos.length);
  // Passed as a function, so React makes the flight once and keeps it. Both buttons share it,
  // since the camera and the library must not be opened side by side.
  const [flight] = useState(createSingleFlight);
  const [error, setError] = useState("");
  const [previewed, preview] = useState<ExpenseAttachment | null>(null);
  // At the limit both buttons for adding are disabled. Removing a photo enables them again.
  const isFull = photos.length >= MAX_EXPENSE_PHOTOS;

  // Reports busy, waits for the photo and adds it to the end of the list. A message from an
  // earlier attempt is cleared first, so it can't be taken for the result of this one.
  async function add(source: "camera" | "library") {
    busyChanged(true);
    setError("");
    try {
      const photo = await acquire(source);
      // Without a photo the draft stays as it is. The list is read from the entries after the
      // wait, because the one from the last render may be out of date by then and would undo
      // changes made meanwhile.
      if (photo) entries.change({ attachments: [...entries.getSnapshot().attachments, photo] });
    } catch (failure) {
      setError(wordsOf(failure));
    } finally {
      // Runs after success, failure or no photo alike. Otherwise the form would stay busy after a
      // failed attempt.
      busyChanged(false);
    }
  }
  function remove({ id }: ExpenseAttachment) {
    // Takes the photo out of the draft by its id. The private copy is not deleted, as the text at
    // the end of the section tells the user.
    const left = photos.filter((photo) => photo.id !== id);
    // A fresh empty array would not be identical to NO_PHOTOS, so the shared one is put back when
    // the last photo goes.
    entries.change({ attachments: left.length > 0 ? left : NO_PHOTOS });
  }
  const source = { mode: "outlined", disabled: disabled || isFull } as const;
  // Cards are numbered by their place, so after removing the first of three the second becomes
  // Photo 1. Their keys are the photo ids, so each card still follows its own photo.
  return (
    <FormSection number="03" title="Supporting photos">
      <Words>
        Optional · Up to 3 JPEG/PNG photos, 8 MB each. Use sample receipts only. Attach before submitting;
        saved evidence cannot be replaced.
      </Words>
      <ReceiptAction {...source} onPress={() => void flight.run(() => add("camera"))}>
        Take receipt photo
      </ReceiptAction>
      <ReceiptAction {...source} onPress={() => void flight.run(() => add("library"))}>
        Choose sample photo
      </ReceiptAction>
      <LiveText>{isBusy ? "Opening and checking photo…" : ""}</LiveText>
      <AlertText>{error}</AlertText>
      {photos.length === 0 && <Words>No supporting photos attached</Words>}
      {photos.map((photo, place) => (
        <Card key={photo.id} title={`Photo ${place + 1}`}>
          <Line>Copied privately · Expense not submitted yet</Line>
          <ReceiptAction disabled={disabled} onPress={() => preview(photo)}>
            {`Preview photo ${place + 1}`}
          </ReceiptAction>
          <ReceiptAction quiet disabled={disabled} onPress={() => remove(photo)}>
            {`Remove photo ${place + 1} from draft`}
          </ReceiptAction>
        </Card>
      ))}
      <Words>
        Photos use app-private storage and device protection, separate from database encryption. Removing from
        this draft does not delete the private copy.
      </Words>
      {previewed && <PhotoViewer {...viewing} photo={previewed} close={() => preview(null)} />}
    </FormSection>
  );
}

/** These messages tell the user what to do, and are shown as they are. All others are replaced. */
const TELLING = /Camera permission|JPEG|PNG|8 MB|24 megapixels|local sample/;

/**
 * A message passes if one of the phrases occurs anywhere in it, in the same upper and lower case.
 * Anything else, including a thrown value that isn't an Error, becomes the general text, so
 * technical wording doesn't reach the user.
 */
const wordsOf = (failure: unknown) =>
  failure instanceof Error && TELLING.test(failure.message)
    ? failure.message
    : "Photo could not be copied and checked. Your expense entries are kept; choose another sample photo.";

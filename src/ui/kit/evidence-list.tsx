import { useState } from "react";
import { counted } from "../../basics/texts";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import { ReceiptAction } from "../frames/receipt-action";
import { Line } from "../frames/words";
import type { PhotoSource } from "./photo-opening";
import { PhotoViewer } from "./photo-viewer";

export interface EvidenceListProps extends Omit<PhotoSource, "photo"> {
  photos?: readonly ExpenseAttachment[];
  /**
   * The photos that were viewed. The caller keeps these ids, and hears of each photo through `viewed` and `invalid`.
   */
  viewedIds?: readonly string[];
}

/** The photos of one claim, each behind a button that opens it. */
export function EvidenceList({ photos = [], viewedIds = [], ...viewer }: EvidenceListProps) {
  const [open, setOpen] = useState<ExpenseAttachment | null>(null);
  return (
    <>
      <Line>
        {photos.length === 0
          ? "No supporting photos attached to this claim"
          : `${counted(photos.length, "supporting photo")} · Saved with this claim`}
      </Line>
      {photos.map((photo, place) => (
        <ReceiptAction
          opens
          key={photo.id}
          accessibilityLabel={`Open supporting photo ${place + 1}`}
          onPress={() => setOpen(photo)}
        >
          {`Photo ${place + 1}${viewedIds.includes(photo.id) ? " · Viewed" : ""}`}
        </ReceiptAction>
      ))}
      {open && <PhotoViewer {...viewer} photo={open} close={() => setOpen(null)} />}
    </>
  );
}

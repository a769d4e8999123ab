import { useEffect, useEffectEvent, useState } from "react";
import { View } from "react-native";
import { createObservable } from "../../../basics/observable";
import { ensure, FieldError } from "../../../field-protocol/field-error";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import type { ProofLink } from "../../../field-protocol/proof-reads";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { ExpenseAttachment } from "../../../money-book/costs/photos";
import { AlertText } from "../../../ui/frames/alert-text";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Note } from "../../../ui/frames/words";
import { PhotoViewer, type PhotoViewerProps } from "../../../ui/kit/photo-viewer";
import { useRoles } from "../../../ui/theme/scheme";
import { space } from "../../../ui/theme/tokens";
import { useCurrentStep } from "../../../ui/use-current-step";
import { useSnapshot } from "../../../ui/use-snapshot";

export interface FieldProofsProps {
  runtime: Pick<FieldRuntime, "session" | "service" | "finance" | "review">;
  row: FieldInboxRow;
  busy: boolean;
  /** Called at first and after every change, with all photos that this reviewer has opened so far. */
  onViewed(photoIds: readonly string[]): void;
  /** The report is about money, whose proof has a rule of its own for who may open it. */
  financial?: boolean;
}

/** The ids of the photos that were opened, and whether the company's server has confirmed it. */
type OpenedPhotos = ReadonlyMap<string, boolean>;

/** The photos of one report. To approve it, a member must have opened each, and the company's server must know. */
export function FieldProofs({ runtime, row, busy, onViewed, financial = false }: FieldProofsProps) {
  const { session } = runtime;
  const { sourceId, evidence } = row.claim;
  const { ok } = useRoles();
  const lease = useSnapshot(session);
  const whileCurrent = useCurrentStep({ session, lease });
  const [opened] = useState(() => createObservable<OpenedPhotos>(new Map()));
  const photos = useSnapshot({ subscribe: opened.subscribe, getSnapshot: opened.get });
  const [shown, setShown] = useState<PhotoViewerProps>();

  // The screen around may still count photos that were opened in an earlier list.
  const tellNone = useEffectEvent(() => onViewed([]));
  useEffect(() => tellNone(), []);

  function mark(photoId: string, isConfirmed: boolean | undefined) {
    const next = new Map(opened.get());
    next.delete(photoId);
    if (isConfirmed !== undefined) next.set(photoId, isConfirmed);
    opened.set(next);
    onViewed(Array.from(next.keys()).filter((id) => next.get(id)));
  }

  function open(photo: ExpenseAttachment) {
    let link: ProofLink | undefined;
    const isLeased = () => lease !== null && session.getSnapshot() === lease;
    const close = () => setShown((current) => (current === viewer ? undefined : current));
    const confirm = whileCurrent(() => mark(photo.id, true));
    const refuse = whileCurrent(() => {
      mark(photo.id, false);
      close();
    });
    /** The report has been reviewed meanwhile. Nothing is wrong with its photo: the list shows what became of it. */
    const tellOfColleague = (failure: unknown): never => {
      if (failure instanceof FieldError && failure.reason === "conflict" && isLeased()) {
        close();
        void runtime.review.refresh();
      }
      throw failure;
    };
    const viewer: PhotoViewerProps = {
      photo,
      close,
      async verify() {
        ensure(lease && isLeased(), "forbidden");
        const { openProof } = financial ? runtime.finance : runtime.service;
        link = await openProof(lease.companyId, lease.token, sourceId, photo.id).catch(tellOfColleague);
        ensure(isLeased(), "forbidden");
        return link.uri;
      },
      // It counts also when the photo was closed before the server answered: it has been seen.
      async viewed() {
        try {
          await link!.loaded();
          confirm();
        } catch (failure) {
          refuse();
          throw failure;
        }
      },
      invalid: () => mark(photo.id, undefined),
    };
    setShown(viewer);
  }

  const kind = financial ? "expense" : "delivery";
  // A delivery can't be approved before its photos were opened. Reported money can be refused at once.
  const next = financial ? undefined : evidence.find(({ id }) => photos.get(id) !== true);
  return (
    <>
      {evidence.map((photo, place) => {
        const isViewed = photos.get(photo.id) === true;
        return (
          <View key={photo.id} style={{ gap: space.xs }}>
            <ReceiptAction primary={photo === next} opens disabled={busy} onPress={() => open(photo)}>
              {`Open ${kind} proof ${place + 1}`}
            </ReceiptAction>
            <Note style={isViewed && { color: ok }}>
              {isViewed ? "Opened and verified for this reviewer" : "Open this proof before approval"}
            </Note>
          </View>
        );
      })}
      {Array.from(photos.values()).includes(false) && (
        <AlertText>
          Proof access could not be confirmed. Reopen the original photo before reviewing.
        </AlertText>
      )}
      {shown && <PhotoViewer {...shown} />}
    </>
  );
}

import { useEffect, useEffectEvent, useState } from "react";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import { pictures } from "../../platform/pictures";

/** Proves a photo against its record, and gives the address of a file that holds it. */
export type VerifyPhoto = (photo: ExpenseAttachment) => Promise<string>;

export interface PhotoSource {
  photo: ExpenseAttachment;
  /** Hand in the same function at every render: another one opens the photo anew. */
  verify: VerifyPhoto;
  /** The proven photo is on the screen. It counts as viewed once the promise is kept. */
  viewed?: ((photoId: string) => Promise<void> | void) | undefined;
  /** The photo can't be shown, or isn't the one that was attached. */
  invalid?: ((photoId: string) => void) | undefined;
  drawable?: typeof pictures.drawable;
}

interface Opening {
  photo: ExpenseAttachment;
  verify: VerifyPhoto;
  phase: "checking" | "loading" | "shown" | "failed";
  /** Empty until the photo has been proven. */
  uri: string;
  /** Whether `viewed` was told of the photo, and has kept its promise. */
  isViewed: boolean;
  zoom: number;
}

/** Opens a photo. Another photo, or another way to prove it, begins a new opening; what the old one led to is dropped. */
export function usePhotoOpening(source: PhotoSource) {
  const { photo, verify, viewed, invalid, drawable = pictures.drawable } = source;
  const [opening, setOpening] = useState(() => newOpening(photo, verify));
  if (opening.photo !== photo || opening.verify !== verify) setOpening(newOpening(photo, verify));
  const change = (patch: Partial<Opening>) =>
    setOpening((current) =>
      current.photo === photo && current.verify === verify ? { ...current, ...patch } : current,
    );

  function fail() {
    change({ phase: "failed" });
    invalid?.(photo.id);
  }
  const load = useEffectEvent((uri: string) => change({ phase: "loading", uri }));
  const failCheck = useEffectEvent(fail);
  useEffect(() => {
    let isCurrent = true;
    const open = async () => drawable(await verify(photo));
    open().then(
      (uri) => isCurrent && load(uri),
      () => isCurrent && failCheck(),
    );
    return () => void (isCurrent = false);
  }, [photo, verify, drawable]);

  return {
    ...opening,
    fail,
    show() {
      change({ phase: "shown" });
      Promise.resolve(viewed?.(photo.id)).then(
        () => change({ isViewed: true }),
        () => {},
      );
    },
    zoomTo: (zoom: number) => change({ zoom }),
  };
}

const newOpening = (photo: ExpenseAttachment, verify: VerifyPhoto): Opening => ({
  photo,
  verify,
  phase: "checking",
  uri: "",
  isViewed: false,
  zoom: 1,
});

/*
 * Asks the offer for a newer release once mounted, and draws nothing until one is found. The
 * release is kept in local state, while the offer remembers a dismissal for banners mounted later.
 */
import { useEffect, useState } from "react";
import { View } from "react-native";
import { officeStyles } from "../frames/office-styles";
import { ReceiptAction } from "../frames/receipt-action";
import { Banner } from "../kit/banner";
import { updateOffer } from "./app-update";
import type { LatestRelease } from "./update-check";

/** Tells of a newer build of the app, where there is one. */
export function UpdateBanner({ offer = updateOffer }) {
  const [release, setRelease] = useState<LatestRelease>();
  useEffect(() => {
    // An answer that comes after unmounting, or after another offer was passed in, must not set
    // the state.
    let isShown = true;
    offer.release().then(
      (found) => isShown && setRelease(found),
      () => {},
    );
    return () => void (isShown = false);
  }, [offer]);
  if (!release) return null;

  const { versionName, notes, url } = release;
  // A failed opening is swallowed and the banner stays, so the user can press again.
  const download = () => void offer.open(url).catch(() => {});
  function dismiss() {
    // The offer silences later mounts; clearing the state hides the banner that is on screen now.
    offer.dismiss();
    setRelease(undefined);
  }
  const actions = (
    <View style={officeStyles.row}>
      <ReceiptAction onPress={download}>Download</ReceiptAction>
      <ReceiptAction quiet onPress={dismiss}>
        Not now
      </ReceiptAction>
    </View>
  );
  return (
    <Banner icon="download-outline" action={actions}>
      {`New version available (${versionName})${notes === "" ? "" : ` — ${notes}`}`}
    </Banner>
  );
}

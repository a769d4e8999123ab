import { useEffect, useEffectEvent, useState } from "react";
import { Image, StyleSheet, View } from "react-native";
import { pictures } from "../../../platform/pictures";
import { officeColors } from "../../../ui/frames/office-styles";
import { useScheme } from "../../../ui/theme/scheme";
import { radius } from "../../../ui/theme/tokens";

export interface DeliveryPhotoProps {
  /** Give each photo a `key`: without it, the old photo stays in sight until the next one is there. */
  uri: string;
  label: string;
  /** Called when the file is missing, or is no picture. */
  onFail?(): void;
}

/** A photo of the lab's own files, whole. */
export function DeliveryPhoto({ uri, label, onFail }: DeliveryPhotoProps) {
  useScheme();
  const [address, setAddress] = useState("");
  const fail = useEffectEvent(() => onFail?.());

  useEffect(() => {
    let isShown = true;
    pictures.drawable(uri).then(
      (drawable) => isShown && setAddress(drawable),
      () => isShown && fail(),
    );
    return () => void (isShown = false);
  }, [uri]);

  return (
    <View style={[styles.frame, { backgroundColor: officeColors.gray }]}>
      {address !== "" && (
        <Image
          source={{ uri: address }}
          accessible
          accessibilityLabel={label}
          resizeMode="contain"
          onError={() => onFail?.()}
          style={styles.photo}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { height: 200, borderRadius: radius.control, overflow: "hidden" },
  photo: { width: "100%", height: "100%" },
});

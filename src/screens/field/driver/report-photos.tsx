import { useEffect, useEffectEvent, useRef, useState } from "react";
import { StyleSheet, View, type LayoutChangeEvent } from "react-native";
import { Icon } from "react-native-paper";
import { MOST_PHOTOS_BY_KIND } from "../../../field-protocol/claim";
import type { FieldPhotoSource } from "../../../field/create-field-evidence";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import type { ExpenseAttachment } from "../../../money-book/costs/photos";
import { isSessionPreview } from "../../../session/settings";
import { fieldCopy } from "../../../session/wording";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { pageStyles, useScrollTo } from "../../../ui/frames/scrolling-page";
import { TouchableRipple } from "../../../ui/frames/touchable-ripple";
import { Heading, Line, Note } from "../../../ui/frames/words";
import { PhotoViewer, type PhotoViewerProps } from "../../../ui/kit/photo-viewer";
import { useRoles } from "../../../ui/theme/scheme";
import { radius, space } from "../../../ui/theme/tokens";
import { toldByWorkspace } from "./driver-status";
import { draftNow, useDraftPart, type ReportPartProps } from "./report-entry";

export interface ReportPhotosProps extends ReportPartProps {
  evidence: FieldRuntime["evidence"];
  isBusy: boolean;
  isConfirming: boolean;
  /** Something else comes first: the phone has to check what it has stored, or a photo was not finished. */
  isHeld: boolean;
}

/** The photos of a report, and the ways to add one while it has room. */
export function ReportPhotos({ evidence, isBusy, isConfirming, isHeld, ...report }: ReportPhotosProps) {
  const { field, draft } = report;
  const copy = fieldCopy(!isSessionPreview);
  const photos = useDraftPart(report, (now) => now.photos);
  const findPhotos = usePhotosInView(photos.length, isHeld);
  const [opened, setOpened] = useState<Pick<PhotoViewerProps, "photo" | "verify">>();

  const open = (photo: ExpenseAttachment) =>
    setOpened({ photo, verify: evidence.fieldEvidence(draft, draft.sourceId).verify });
  const isFull = photos.length >= MOST_PHOTOS_BY_KIND[draft.kind];
  const add = (source: FieldPhotoSource) => ({
    disabled: report.disabled || isFull,
    onPress: () =>
      void field
        .photo(draftNow(report), (owner, reportId) => evidence.acquireFieldPhoto(owner, reportId, source))
        .catch(toldByWorkspace),
  });

  return (
    <View onLayout={findPhotos} style={styles.photos}>
      <Heading>{`Private supporting photos · ${photos.length}`}</Heading>
      {photos.map((photo, place) => (
        <ReceiptAction key={photo.id} disabled={isBusy} onPress={() => open(photo)}>
          {`Open saved photo ${place + 1}`}
        </ReceiptAction>
      ))}
      {!isConfirming && (
        <>
          <CameraTile label={copy.takePhoto} {...add("camera")} />
          {copy.labControls && <ReceiptAction {...add("sample")}>Attach a made-up proof card</ReceiptAction>}
          <ReceiptAction {...add("library")}>{copy.choosePhoto}</ReceiptAction>
        </>
      )}
      <Note>{copy.photoCheckpoint}</Note>
      {opened && <PhotoViewer {...opened} close={() => setOpened(undefined)} />}
    </View>
  );
}

/**
 * Scrolls to the photos when the driver comes back from the camera: the app was locked meanwhile, and its form
 * begins anew at the top. Returns a listener for the place of the photos.
 */
function usePhotosInView(count: number, isHeld: boolean) {
  const scrollTo = useScrollTo();
  const top = useRef<number>(undefined);
  const isAwaited = useRef(false);
  const wasHeld = useRef(false);

  function show() {
    if (!isAwaited.current || top.current === undefined) return;
    scrollTo(top.current);
    isAwaited.current = false;
  }
  const look = useEffectEvent(show);
  useEffect(() => {
    isAwaited.current = !isHeld && (count > 0 || wasHeld.current);
    wasHeld.current = isHeld;
    look();
  }, [count, isHeld]);
  return ({ nativeEvent }: LayoutChangeEvent) => {
    top.current = nativeEvent.layout.y;
    show();
  };
}

interface CameraTileProps {
  label: string;
  disabled: boolean;
  onPress(): void;
}

/** The largest thing on the form: a delivery without its photo has to be explained to the office. */
function CameraTile({ label, disabled, onPress }: CameraTileProps) {
  const { surface, outline, liveText } = useRoles();
  return (
    <TouchableRipple
      borderless
      role="button"
      accessibilityLabel={label}
      disabled={disabled}
      onPress={onPress}
      style={[styles.tile, { backgroundColor: surface, borderColor: outline }, disabled && styles.faded]}
    >
      <View style={styles.content}>
        <Icon source="camera-outline" size={36} color={liveText} />
        <Line strong style={styles.label}>
          {label}
        </Line>
      </View>
    </TouchableRipple>
  );
}

const styles = StyleSheet.create({
  photos: { gap: pageStyles.column.gap },
  tile: {
    minHeight: 112,
    justifyContent: "center",
    borderWidth: 2,
    borderStyle: "dashed",
    borderRadius: radius.card,
  },
  faded: { opacity: 0.5 },
  content: { alignItems: "center", gap: space.sm, padding: space.lg },
  label: { textAlign: "center" },
});

/*
 * Shows a single photo in a sliding page, with its status, zoom buttons, reference, format and
 * size. The state comes from `usePhotoOpening`: the frame is drawn once there is a file address,
 * and the image then reports back through `show` when it has loaded or `fail` when it can't be
 * drawn. Failure replaces the status, photo and zoom buttons with a warning, while the close
 * button, reference and size stay.
 */
import { Image, ScrollView, StyleSheet, useWindowDimensions, View } from "react-native";
import { isSessionPreview } from "../../session/settings";
import { AlertText } from "../frames/alert-text";
import { LiveText } from "../frames/live-text";
import { officeStyles } from "../frames/office-styles";
import { ReceiptAction } from "../frames/receipt-action";
import { pageStyles } from "../frames/scrolling-page";
import { Heading, Note } from "../frames/words";
import { useRoles, useScheme } from "../theme/scheme";
import { PAGE_PADDING, SlidingPage } from "./choices/sliding-page";
import { type PhotoSource, usePhotoOpening } from "./photo-opening";

export interface PhotoViewerProps extends PhotoSource {
  close(): void;
}

/**
 * Zoom moves in whole steps from 1, and "Zoom in" stops only when the zoom equals this number. It
 * must therefore be a whole number: with 2.5 the steps would go 1, 2, 3 and on without an end.
 */
const LARGEST_ZOOM = 3;

/** One photo on the whole screen, shown only once it has been proven to be the one attached. */
export function PhotoViewer({ close, ...source }: PhotoViewerProps) {
  // `source` is a new object at every render, which does no harm: the hook compares the photo and
  // the functions in it, not the object that holds them.
  const { photo } = source;
  useScheme();
  // `isViewed` turns true only after the promise of `viewed` is kept, which is later than the
  // phase "shown". In between the photo can already be zoomed, though the status still says it is
  // being opened.
  const { phase, uri, isViewed, zoom, show, fail, zoomTo } = usePhotoOpening(source);
  const isShown = phase === "shown";
  const format = photo.mime === "image/png" ? "PNG" : "JPEG";

  return (
    <SlidingPage title="Supporting photo" onClose={close}>
      <View style={pageStyles.column}>
        <Heading style={officeStyles.title}>Supporting photo</Heading>
        {isSessionPreview && <Note>Local sample evidence · No upload or authenticity guarantee</Note>}
        <ReceiptAction onPress={close}>Close photo</ReceiptAction>
        {phase === "failed" ? (
          <AlertText>
            Photo unavailable or integrity check failed. Preserve the saved expense; do not clear app data.
            This photo is not marked viewed.
          </AlertText>
        ) : (
          <>
            <LiveText>
              {isViewed ? "Photo opened · File integrity checked" : "Checking and opening photo…"}
            </LiveText>
            {uri !== "" && <PhotoFrame uri={uri} zoom={zoom} onLoad={show} onError={fail} />}
            <View style={officeStyles.row}>
              <ReceiptAction disabled={!isShown || zoom === LARGEST_ZOOM} onPress={() => zoomTo(zoom + 1)}>
                Zoom in
              </ReceiptAction>
              <ReceiptAction disabled={!isShown || zoom === 1} onPress={() => zoomTo(zoom - 1)}>
                Zoom out
              </ReceiptAction>
            </View>
            <Note>{`Zoom ${zoom}× · Drag the photo to see enlarged details.`}</Note>
          </>
        )}
        <Note selectable>{`Photo reference: ${photo.id}`}</Note>
        <Note>{`${format} · ${Math.ceil(photo.bytes / 1024)} KB · Private on this phone`}</Note>
      </View>
    </SlidingPage>
  );
}

interface PhotoFrameProps {
  uri: string;
  zoom: number;
  onLoad(): void;
  onError(): void;
}

/** A window onto the photo: what is enlarged beyond it is dragged into view, both ways. */
function PhotoFrame({ uri, zoom, onLoad, onError }: PhotoFrameProps) {
  const { surface2 } = useRoles();
  const page = useWindowDimensions();
  // Width and height are the size of the window and also of the photo at zoom 1. The outer scroll
  // view moves sideways and the inner one up and down, over content that grows with the zoom. On a
  // page 800 high the window is 360 high, and at zoom 2 the image is 720 high, so half of it is
  // out of sight.
  const width = Math.min(page.width - 2 * PAGE_PADDING, pageStyles.column.maxWidth);
  const height = page.height * 0.45;
  return (
    <ScrollView horizontal nestedScrollEnabled style={[styles.frame, { width, height }]}>
      <ScrollView nestedScrollEnabled style={{ width: width * zoom, height }}>
        <Image
          source={{ uri }}
          accessible
          accessibilityLabel="Expense supporting photo"
          resizeMode="contain"
          onLoad={onLoad}
          onError={onError}
          style={{ width: width * zoom, height: height * zoom, backgroundColor: surface2 }}
        />
      </ScrollView>
    </ScrollView>
  );
}

const styles = StyleSheet.create({ frame: { flexGrow: 0 } });

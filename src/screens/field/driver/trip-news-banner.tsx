import { useMemo } from "react";
import { StyleSheet, View } from "react-native";
import type { FieldDownload } from "../../../field-protocol/download";
import type { FieldRuntime } from "../../../field/runtime/field-runtime";
import { useMovedButtons } from "../../../ui/frames/held-presses";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Line } from "../../../ui/frames/words";
import { Banner } from "../../../ui/kit/banner";
import { useRoles } from "../../../ui/theme/scheme";
import { useManilaToday } from "../../../ui/use-manila-today";
import { useSnapshotPart } from "../../../ui/use-snapshot";
import { reportedDeliveries } from "./saved-reports";
import { goneWords, newsLines, type TripNews } from "./trip-news";

/** Stands there until the driver says that they have read it: a phone on the dashboard shows much that nobody sees. */
export function TripNewsBanner({ runtime, news }: { runtime: FieldRuntime; news: TripNews }) {
  const { noticeInk } = useRoles();
  const lines = newsLines(news.changes, useManilaToday());
  // It comes by itself, while the driver may be about to press what stands below.
  useMovedButtons(lines.join());
  if (lines.length === 0) return null;
  return (
    <Banner>
      {lines.map((words, place) => (
        <View key={words} style={officeStyles.between}>
          <Line strong color={noticeInk} style={styles.words}>
            {words}
          </Line>
          {place === lines.length - 1 && (
            <ReceiptAction onPress={() => void runtime.field.see(news.trips)}>Got it</ReceiptAction>
          )}
        </View>
      ))}
    </Banner>
  );
}

/** Warns a driver who is reporting a trip when the office takes it back. */
export function GoneTripBanner({ runtime, download }: { runtime: FieldRuntime; download: FieldDownload }) {
  const { field } = runtime;
  const queue = useSnapshotPart(field, (snapshot) => snapshot.queue);
  const words = useSnapshotPart(field, (snapshot) => goneWords(snapshot, download));
  // A reported trip is no longer listed, either: that is no news.
  const isReported = useMemo(() => reportedDeliveries(queue)(download), [queue, download]);
  const isShown = words !== "" && !isReported;
  useMovedButtons(isShown);
  if (!isShown) return null;
  return <Banner icon="bell-outline">{`${words}. Call the Office before you send this.`}</Banner>;
}

const styles = StyleSheet.create({ words: { flexShrink: 1 } });

import { StyleSheet, Text, View } from "react-native";
import type { FieldClaimKind } from "../../../field-protocol/claim";
import type { FieldDownload } from "../../../field-protocol/download";
import { quantityLabel } from "../../../trips/quantity-label";
import { Card } from "../../../ui/frames/card";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { SideBySide } from "../../../ui/frames/side-by-side";
import { Heading, Line, Note } from "../../../ui/frames/words";
import { manilaTime } from "../../../ui/kit/manila-time";
import { Stamp } from "../../../ui/kit/stamp";
import { tripNo } from "../../../ui/kit/trip-words";
import { useRoles } from "../../../ui/theme/scheme";
import { type } from "../../../ui/theme/tokens";
import type { TripChange } from "./trip-news";

export interface TripCardProps {
  download: FieldDownload;
  isReported: boolean;
  /** The trip is no longer the driver's as it was downloaded. */
  isChanged: boolean;
  /** It came, or changed, since the driver last saw their trips. */
  news: TripChange["what"] | undefined;
  disabled: boolean;
  /** Begins a report of this kind. */
  report(kind: FieldClaimKind): void;
}

const MONEY_KINDS = ["expense", "collection"] as const;

/** One trip as it was downloaded, and what can be reported of it. */
export function TripCard({ download, isReported, isChanged, news, disabled, report }: TripCardProps) {
  const { ink, due } = useRoles();
  const { tripId, customerName, siteName, truckName, lines } = download;
  const number = tripNo(tripId);
  return (
    <Card>
      <View style={officeStyles.between}>
        <Heading>{`Trip ${number}`}</Heading>
        {isReported && <Stamp tone="ok">Reported</Stamp>}
        {news && <Stamp tone="info">{news === "new" ? "New" : "Changed"}</Stamp>}
      </View>
      <View style={styles.facts}>
        <Line strong>{`${customerName} · ${siteName}`}</Line>
        <Note>{truckName}</Note>
        <Note>{workDateLine(download)}</Note>
        {lines.map(({ id, label, quantityMilli, unit }) => (
          <Text key={id} style={[type.body, { color: ink }]}>
            {`${label} · `}
            <Text style={type.figure}>{`${quantityLabel(quantityMilli)} ${unit}`}</Text>
          </Text>
        ))}
      </View>
      {isChanged && !isReported && (
        <Line strong color={due}>
          This trip is no longer among your assignments. Ask the Office before you drive it.
        </Line>
      )}
      <ReceiptAction
        primary={!isReported && !isChanged}
        // The company takes one delivery report of an assignment: a second one would be blocked for good.
        disabled={disabled || isReported}
        onPress={() => report("delivery")}
      >
        {`Report delivery · ${number}`}
      </ReceiptAction>
      <SideBySide>
        {MONEY_KINDS.map((kind) => (
          <ReceiptAction key={kind} disabled={disabled} onPress={() => report(kind)}>
            {`Report ${kind} · ${number}`}
          </ReceiptAction>
        ))}
      </SideBySide>
    </Card>
  );
}

function workDateLine({ protocol, workDate, downloadedAt }: FieldDownload): string {
  return protocol === 1
    ? "Work date: Unscheduled · downloaded before work dates"
    : `Work date: ${workDate ?? "Unscheduled"} · as of download ${manilaTime(downloadedAt)}`;
}

const styles = StyleSheet.create({ facts: { gap: 2 } });

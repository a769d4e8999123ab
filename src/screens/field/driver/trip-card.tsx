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

/** How far the driver is with a trip. */
export type TripStand =
  | "open"
  /** The driver reported this trip under an earlier assignment, which doesn't count for this one. */
  | "to-report-again"
  /** They reported one like it in vain: it may be that load, planned again. */
  | "driven-perhaps"
  | "reported"
  /** The trip had changed before its report came, so the report can't be approved. */
  | "refused"
  /** The same, and nothing is left to do for that report. */
  | "seen-to"
  /** The trip was taken back, or assigned anew, since it was downloaded. */
  | "gone";

const WARNINGS: Readonly<Partial<Record<TripStand, string>>> = {
  "to-report-again": "You have reported this trip before. If you drove it then, only report it again.",
  "driven-perhaps":
    "You have reported a trip like this before. If it is the same load, don't drive it again: only report it.",
  refused: "Your report can't be approved. Call the Office.",
  gone: "No longer your trip. Ask the Office before you drive it.",
};

export interface TripCardProps {
  download: FieldDownload;
  stand: TripStand;
  /** What is new about the trip since the driver last saw their trips. */
  news: TripChange["what"] | undefined;
  disabled: boolean;
  /** Begins a report of this kind. */
  report(kind: FieldClaimKind): void;
}

const MONEY_KINDS = ["expense", "collection"] as const;

/** One trip as it was downloaded, and what can be reported of it. */
export function TripCard({ download, stand, news, disabled, report }: TripCardProps) {
  const { ink, due } = useRoles();
  const { tripId, customerName, siteName, truckName, lines } = download;
  const number = tripNo(tripId);
  const warning = WARNINGS[stand];
  const isToReport = stand === "open" || stand === "to-report-again" || stand === "driven-perhaps";
  return (
    <Card>
      <View style={officeStyles.between}>
        <Heading>{`Trip ${number}`}</Heading>
        {stand === "reported" && <Stamp tone="ok">Reported</Stamp>}
        {stand === "refused" && <Stamp tone="due">Trip changed</Stamp>}
        {stand === "seen-to" && <Stamp tone="info">Trip changed</Stamp>}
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
      {warning !== undefined && (
        <Line strong color={due}>
          {warning}
        </Line>
      )}
      {!isToReport && stand !== "reported" && <Line>Report money on another trip of this customer.</Line>}
      <ReceiptAction
        primary={isToReport}
        // The company takes one delivery report of an assignment: a second one would be blocked for good.
        disabled={disabled || (!isToReport && stand !== "gone")}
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

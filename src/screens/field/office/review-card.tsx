import { use, type ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { bookIdOf } from "../../../field-protocol/admission";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import { otherQuantities } from "../../../field-protocol/other-quantities";
import { quantityLabel } from "../../../trips/quantity-label";
import { Card } from "../../../ui/frames/card";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading, Line, Words } from "../../../ui/frames/words";
import { MoneyFigure } from "../../../ui/kit/money-figure";
import type { OtherQuantityLinesProps } from "../../../ui/kit/other-quantity-lines";
import { Stamp } from "../../../ui/kit/stamp";
import { tripNo } from "../../../ui/kit/trip-words";
import { useRoles } from "../../../ui/theme/scheme";
import { space } from "../../../ui/theme/tokens";
import { unloadedLines } from "../drivers-reports/report-words";
import { claimTitle, deliveryLine, reportedPesos, type RowStatus } from "../drivers-reports/review-rows";
import { SentTwiceContext } from "../entered-twice/sent-twice";

export interface ReviewCardProps {
  row: FieldInboxRow;
  /** The first in the list that waits for its review. */
  isNext: boolean;
  status: RowStatus;
  driver: string;
  /** Opens the review of the report; absent when there is nothing left to decide. */
  onReview: (() => void) | undefined;
  disabled: boolean;
  /** What else can be done about it. */
  children?: ReactNode;
}

/** One driver's report in the office's list. */
export function ReviewCard({ row, isNext, status, driver, onReview, disabled, children }: ReviewCardProps) {
  const { claim, download } = row;
  const number = tripNo(download.tripId);
  const { due } = useRoles();
  const warning = use(SentTwiceContext).get(bookIdOf(row.wire.sha256));
  return (
    <Card>
      <Heading>{`${claimTitle(row)} · Trip ${number}`}</Heading>
      <View style={styles.status}>
        <Words style={styles.line}>{status.line}</Words>
        <View style={styles.stamp}>
          <Stamp tone={status.tone}>{status.word}</Stamp>
        </View>
      </View>
      <Line strong>{`${driver} · ${download.customerName}`}</Line>
      {claim.kind === "delivery" ? (
        <>
          <Words>{deliveryLine(claim.payload)}</Words>
          <Loads payload={claim.payload} download={download} />
        </>
      ) : (
        <MoneyFigure>{reportedPesos(claim.payload.amountPesos)}</MoneyFigure>
      )}
      {warning !== undefined && (
        <Line strong color={due}>
          {warning}
        </Line>
      )}
      {onReview && (
        <ReceiptAction primary={isNext} opens disabled={disabled} onPress={onReview}>
          {`Review ${claim.kind} · ${number}`}
        </ReceiptAction>
      )}
      {children}
    </Card>
  );
}

/** How much was delivered, beside the plan where that was another quantity. */
function Loads({ payload, download: { lines } }: OtherQuantityLinesProps) {
  const { due } = useRoles();
  const others = new Map(otherQuantities(payload, lines).map((other) => [other.lineId, other]));
  return unloadedLines(payload, lines).map(({ id, label, unit, quantity, quantityMilli }) => {
    const other = others.get(id);
    const planned = other ? ` of ${quantityLabel(quantityMilli)}` : "";
    return (
      <Line key={id} strong color={other?.isStriking ? due : undefined}>
        {`${quantity}${planned} ${unit} ${label}`}
      </Line>
    );
  });
}

const styles = StyleSheet.create({
  status: { flexDirection: "row", flexWrap: "wrap", gap: space.sm },
  // Whatever the words take, the stamp keeps its place at the end of the line.
  line: { flexGrow: 1, flexShrink: 1, flexBasis: "40%" },
  stamp: { maxWidth: "100%", marginLeft: "auto" },
});

import { Text, View } from "react-native";
import type { FieldInboxRow } from "../../../field-protocol/intake";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { MoneyFigure } from "../../../ui/kit/money-figure";
import { Stamp } from "../../../ui/kit/stamp";
import { tripNo } from "../../../ui/kit/trip-words";
import { useRoles } from "../../../ui/theme/scheme";
import { type } from "../../../ui/theme/tokens";
import { claimTitle, deliveryLine, reportedPesos, type RowStatus } from "./review-rows";

export interface ReviewCardProps {
  row: FieldInboxRow;
  status: RowStatus;
  driver: string;
  /** Opens the review of the report; absent when there is nothing left to decide. */
  onReview: (() => void) | undefined;
  disabled: boolean;
}

/** One driver's report in the office's list. */
export function ReviewCard({ row, status, driver, onReview, disabled }: ReviewCardProps) {
  const { ink } = useRoles();
  const { claim, download } = row;
  const number = tripNo(download.tripId);
  return (
    <View style={officeStyles.card}>
      <View style={officeStyles.between}>
        <Text role="heading" style={officeStyles.section}>
          {`${claimTitle(row)} · Trip ${number}`}
        </Text>
        <Stamp tone={status.tone}>{status.word}</Stamp>
      </View>
      <Text style={officeStyles.body}>{status.line}</Text>
      <Text style={[type.bodyStrong, { color: ink }]}>{`${driver} · ${download.customerName}`}</Text>
      {claim.kind === "delivery" ? (
        <Text style={officeStyles.body}>{deliveryLine(claim.payload)}</Text>
      ) : (
        <MoneyFigure>{reportedPesos(claim.payload.amountPesos)}</MoneyFigure>
      )}
      {onReview && (
        <ReceiptAction primary={claim.kind === "delivery"} disabled={disabled} onPress={onReview}>
          {`Review ${claim.kind} · ${number}`}
        </ReceiptAction>
      )}
    </View>
  );
}

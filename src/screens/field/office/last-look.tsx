import { View } from "react-native";
import { otherQuantities } from "../../../field-protocol/other-quantities";
import { missingPart } from "../../../trips/other-quantity";
import { pageStyles, useIntoView } from "../../../ui/frames/scrolling-page";
import { Line, Note } from "../../../ui/frames/words";
import { OtherQuantityLines, type OtherQuantityLinesProps } from "../../../ui/kit/other-quantity-lines";
import { useRoles } from "../../../ui/theme/scheme";

/** Says what an approval leads to: it is the last moment to notice a mistake. */
export function LastLook({ payload, download }: OtherQuantityLinesProps) {
  return (
    <View style={pageStyles.column} onLayout={useIntoView()}>
      <Line strong>This confirms the trip outcome and the quantities above. No money is recorded.</Line>
      {payload.outcome === "failed" ? <NotBilled /> : <ToBeCharged payload={payload} download={download} />}
    </View>
  );
}

const NotBilled = () => (
  <>
    <Line strong>A failed delivery can't be billed.</Line>
    <Note>If a part arrived, plan a new trip of that much, and have the Driver report it as delivered.</Note>
  </>
);

function ToBeCharged({ payload, download }: OtherQuantityLinesProps) {
  const { due } = useRoles();
  const others = otherQuantities(payload, download.lines);
  const isMore = others.some((line) => line.isStriking && line.deliveredMilli > line.plannedMilli);
  const missing = missingPart(others);
  if (others.length === 0) return null;
  return (
    <>
      <OtherQuantityLines payload={payload} download={download} />
      <Line strong color={isMore ? due : undefined}>
        The customer is charged for what is reported: it can't be changed later.
      </Line>
      {isMore && <Note>If it's a slip, approve it, and bill it at a lower rate.</Note>}
      {missing !== "" && <Line>{`Missing: ${missing}`}</Line>}
    </>
  );
}

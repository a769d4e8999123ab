import { Text } from "react-native";
import { officeStyles } from "../../../ui/frames/office-styles";
import { UNRINGED, useLeading } from "../../../ui/frames/taking-focus";
import { Line } from "../../../ui/frames/words";
import { useScheme } from "../../../ui/theme/scheme";

/**
 * One line of a record, such as "Truck: Truck 7". Where no heading leads the record, its first line takes the focus.
 */
export function Fact({ label, value, selectable }: { label: string; value: string; selectable?: boolean }) {
  useScheme();
  const leading = useLeading();
  return (
    <Text {...leading} selectable={selectable} style={[officeStyles.body, leading && UNRINGED]}>
      {`${label}: `}
      <Line strong>{value}</Line>
    </Text>
  );
}

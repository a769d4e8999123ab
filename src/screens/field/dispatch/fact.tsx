import { Text } from "react-native";
import { officeStyles } from "../../../ui/frames/office-styles";
import { Line } from "../../../ui/frames/words";
import { useScheme } from "../../../ui/theme/scheme";

/** One line of a record, such as "Truck: Truck 7". */
export function Fact({ label, value, selectable }: { label: string; value: string; selectable?: boolean }) {
  useScheme();
  return (
    <Text selectable={selectable} style={officeStyles.body}>
      {`${label}: `}
      <Line strong>{value}</Line>
    </Text>
  );
}

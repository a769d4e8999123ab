import { Text } from "react-native";
import { officeStyles } from "../../../ui/frames/office-styles";
import { useRoles } from "../../../ui/theme/scheme";
import { type } from "../../../ui/theme/tokens";

/** One line of a record, such as "Truck: Truck 7". */
export function Fact({ label, value, selectable }: { label: string; value: string; selectable?: boolean }) {
  const { ink } = useRoles();
  return (
    <Text selectable={selectable} style={officeStyles.body}>
      {`${label}: `}
      <Text style={[type.bodyStrong, { color: ink }]}>{value}</Text>
    </Text>
  );
}

import { Text } from "react-native";
import { officeStyles } from "../frames/office-styles";

export function Heading({ children }: { children: string }) {
  return (
    <Text role="heading" style={officeStyles.section}>
      {children}
    </Text>
  );
}

export function Words({ children }: { children: string }) {
  return <Text style={officeStyles.body}>{children}</Text>;
}

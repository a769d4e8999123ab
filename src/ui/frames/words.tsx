import { Text } from "react-native";
import { officeStyles } from "./office-styles";

/** An announced heading is read out when it changes. */
export function Heading({ children, announced = false }: { children: string; announced?: boolean }) {
  return (
    <Text role="heading" aria-live={announced ? "polite" : "off"} style={officeStyles.section}>
      {children}
    </Text>
  );
}

export function Words({ children }: { children: string }) {
  return <Text style={officeStyles.body}>{children}</Text>;
}

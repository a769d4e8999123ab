import { Text, type StyleProp, type TextStyle } from "react-native";
import { useRoles } from "../theme/scheme";
import { type } from "../theme/tokens";

/** A warning or a failure, which screen readers say at once. An empty text shows nothing. */
export function AlertText({ children, style }: { children: string; style?: StyleProp<TextStyle> }) {
  const { due } = useRoles();
  if (children === "") return null;
  return (
    <Text role="alert" style={[type.bodyStrong, { color: due }, style]}>
      {children}
    </Text>
  );
}

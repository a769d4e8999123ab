import { Text, type StyleProp, type TextStyle } from "react-native";
import { useRoles } from "../theme/scheme";
import { type } from "../theme/tokens";

/** What went wrong or must be seen to, in the colour of what is due, and read out at once. Nothing for an empty text. */
export function AlertText({ children, style }: { children: string; style?: StyleProp<TextStyle> }) {
  const { due } = useRoles();
  if (children === "") return null;
  return (
    <Text role="alert" style={[type.bodyStrong, { color: due }, style]}>
      {children}
    </Text>
  );
}

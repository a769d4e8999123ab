import { Text } from "react-native";
import { useRoles } from "../../theme/scheme";
import { type } from "../../theme/tokens";

/** Why what was entered is refused; nothing while it isn't. */
export function FormError({ children }: { children: string }) {
  const { due } = useRoles();
  if (children === "") return null;
  return (
    <Text role="alert" style={[type.bodyStrong, { color: due }]}>
      {children}
    </Text>
  );
}

import { Text, View, type StyleProp, type TextStyle } from "react-native";
import { officeStyles } from "./office-styles";

/**
 * A line that comes and goes, read out politely when it changes. The region stays while the line is
 * empty: a browser reads out no region that only appears together with its text.
 */
export function LiveText({ children, style }: { children: string; style?: StyleProp<TextStyle> }) {
  return (
    <View aria-live="polite">
      {children !== "" && <Text style={[officeStyles.body, style]}>{children}</Text>}
    </View>
  );
}

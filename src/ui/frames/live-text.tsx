import { StyleSheet, Text, View, type StyleProp, type TextStyle } from "react-native";
import { useScheme } from "../theme/scheme";
import { type } from "../theme/tokens";
import { officeColors } from "./office-styles";
import { typeset } from "./typeset";

/**
 * A line that comes and goes, read out politely when it changes. The region stays while the line is
 * empty: a browser reads out no region that only appears together with its text.
 */
export function LiveText({ children, style }: { children: string; style?: StyleProp<TextStyle> }) {
  useScheme();
  const isEmpty = children === "";
  return (
    <View aria-live="polite" style={isEmpty && styles.empty}>
      {!isEmpty && (
        <Text style={[type.bodyStrong, { color: officeColors.ink }, style]}>{typeset(children)}</Text>
      )}
    </View>
  );
}

// An empty line in the column would leave two gaps instead of one.
const styles = StyleSheet.create({ empty: { position: "absolute" } });

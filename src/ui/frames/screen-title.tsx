import { useIsFocused } from "expo-router";
import { useEffect, useRef } from "react";
import { StyleSheet, Text, type StyleProp, type TextStyle } from "react-native";
import { goOnFrom } from "../../platform/screen-reader";
import { useScheme } from "../theme/scheme";
import { officeStyles } from "./office-styles";

export interface ScreenTitleProps {
  children: string;
  style?: StyleProp<TextStyle>;
}

/** Whoever can't see the screen is told where they are when it comes, and goes on from there. */
export function ScreenTitle({ children, style = officeStyles.title }: ScreenTitleProps) {
  useScheme();
  const title = useRef<Text>(null);
  const isFocused = useIsFocused();
  useEffect(() => {
    if (isFocused && title.current) goOnFrom(title.current);
  }, [isFocused, children]);
  return (
    <Text ref={title} role="heading" aria-level={1} tabIndex={-1} style={[style, styles.title]}>
      {children}
    </Text>
  );
}

// The keyboard is here, and nothing can be pressed: no ring around it.
const styles = StyleSheet.create({ title: { outlineWidth: 0 } });

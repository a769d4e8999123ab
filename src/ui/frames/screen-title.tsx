import { NavigationContext } from "expo-router/react-navigation";
import { use, useEffect, useRef } from "react";
import { StyleSheet, Text, type StyleProp, type TextStyle } from "react-native";
import { goOnFrom } from "../../platform/screen-reader";
import { useScheme } from "../theme/scheme";
import { officeStyles } from "./office-styles";

export interface ScreenTitleProps {
  children: string;
  style?: StyleProp<TextStyle>;
}

/**
 * Takes the focus when its screen comes, and when it comes back: whoever can't see the screen is told where
 * they are, and the keyboard goes on from there.
 */
export function ScreenTitle(props: ScreenTitleProps) {
  // Another title is another page.
  return <Title key={props.children} {...props} />;
}

function Title({ children, style = officeStyles.title }: ScreenTitleProps) {
  useScheme();
  const title = useRef<Text>(null);
  const navigation = use(NavigationContext);
  useEffect(() => {
    const takeFocus = () => title.current && goOnFrom(title.current);
    takeFocus();
    return navigation?.addListener("focus", takeFocus);
  }, [navigation]);
  return (
    <Text ref={title} role="heading" aria-level={1} {...REACHABLE} style={[style, styles.title]}>
      {children}
    </Text>
  );
}

/** By the app alone: the keyboard passes it by. Phones need no word for that, and their types have none. */
const REACHABLE = { tabIndex: -1 };

const styles = StyleSheet.create({
  // Nothing can be pressed here: no ring around it.
  title: { outlineStyle: "solid", outlineWidth: 0 },
});

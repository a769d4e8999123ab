import { NavigationContext } from "expo-router/react-navigation";
import { use, useEffect, useRef } from "react";
import { Text, type StyleProp, type TextStyle } from "react-native";
import { goOnWhereLost } from "../../platform/screen-reader";
import { useScheme } from "../theme/scheme";
import { useNewestStep } from "./held-presses";
import { officeStyles } from "./office-styles";
import { giveFocusUp, REACHABLE, takeFocus, UNRINGED } from "./taking-focus";

export interface ScreenTitleProps {
  children: string;
  style?: StyleProp<TextStyle>;
}

/**
 * Takes the focus when its screen comes, and when it comes back: whoever can't see the screen is told where
 * they are, and the keyboard goes on from there. So it does where a new step has taken away what had the focus.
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
    const comeBack = () => takeFocus(title.current);
    comeBack();
    const stopListening = navigation?.addListener("focus", comeBack);
    return () => {
      stopListening?.();
      giveFocusUp();
    };
  }, [navigation]);

  const step = useNewestStep();
  useEffect(() => {
    if (step && title.current) goOnWhereLost(title.current);
  }, [step]);
  return (
    <Text ref={title} role="heading" aria-level={1} {...REACHABLE} style={[style, UNRINGED]}>
      {children}
    </Text>
  );
}

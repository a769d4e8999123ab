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
 * Takes the focus whenever its screen opens or comes back, so that a screen reader says where the user is, and the
 * keyboard goes on from there. It also does when a new step has removed what had the focus.
 */
export function ScreenTitle(props: ScreenTitleProps) {
  // A page with another title is another page: its title takes the focus anew.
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

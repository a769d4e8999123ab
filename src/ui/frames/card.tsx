import type { ReactNode } from "react";
import { View, type StyleProp, type ViewStyle } from "react-native";
import { useScheme } from "../theme/scheme";
import { officeStyles } from "./office-styles";
import { Heading, Words } from "./words";

export interface CardProps {
  title?: string | undefined;
  /** A sentence below the title. */
  text?: string | undefined;
  children?: ReactNode;
  style?: StyleProp<ViewStyle>;
}

/** What belongs together on a screen. */
export function Card({ title, text, children, style }: CardProps) {
  useScheme();
  return (
    <View style={[officeStyles.card, style]}>
      {title !== undefined && <Heading>{title}</Heading>}
      {text !== undefined && <Words>{text}</Words>}
      {children}
    </View>
  );
}

import type { ReactNode } from "react";
import { View } from "react-native";
import { officeStyles } from "../frames/office-styles";
import { Heading, Words } from "../frames/words";
import { useScheme } from "../theme/scheme";

export interface TitledCardProps {
  title: string;
  text?: string | undefined;
  /** What the reader can do about it. */
  children?: ReactNode;
}

/** Says in a word and a sentence what there is, or why there is nothing. */
export function TitledCard({ title, text, children }: TitledCardProps) {
  useScheme();
  return (
    <View style={officeStyles.card}>
      <Heading>{title}</Heading>
      {text !== undefined && <Words>{text}</Words>}
      {children}
    </View>
  );
}

import type { ReactNode } from "react";
import { Text, View } from "react-native";
import { type } from "../theme/tokens";
import { officeColors, officeStyles } from "./office-styles";

export interface LocalNoticeProps {
  title: string;
  /** Its text. */
  children: ReactNode;
}

/** A quiet card that explains what the user is looking at. */
export function LocalNotice({ title, children }: LocalNoticeProps) {
  return (
    <View style={[officeStyles.card, { backgroundColor: officeColors.gray, borderColor: officeColors.line }]}>
      <Text style={[type.bodyStrong, { color: officeColors.ink }]}>{title}</Text>
      <Text style={[type.small, { color: officeColors.muted }]}>{children}</Text>
    </View>
  );
}

import { Alert } from "react-native";
import type { Dialogs } from "./ports";

export const dialogs: Dialogs = {
  show(title, text, buttons) {
    Alert.alert(
      title,
      text,
      buttons?.map(({ label, onPress, destructive }) => ({
        text: label,
        style: destructive ? "destructive" : "default",
        ...(onPress && { onPress }),
      })),
    );
  },
};

/** The phone draws its dialogs itself; the browser has them drawn here, by the root layout. */
export function DialogHost() {
  return null;
}

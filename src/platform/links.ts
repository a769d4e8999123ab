import { Linking } from "react-native";
import type { Links } from "./ports";

export const links: Links = {
  open: (address) => Linking.openURL(address),
  openAppSettings: () => Linking.openSettings(),
};

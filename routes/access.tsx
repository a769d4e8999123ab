import { Text } from "react-native";

export default function Access() {
  return <Text>Company access</Text>;
}

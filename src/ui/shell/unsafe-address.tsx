import { StyleSheet, View } from "react-native";
import { Heading, Words } from "../frames/words";
import { space } from "../theme/tokens";

/** Browsers give a page neither storage locks nor encryption unless its address is safe. A phone's app has no address. */
export const isAddressUnsafe = globalThis.isSecureContext === false;

/** Stands in place of the app, which could keep nothing here. */
export function UnsafeAddress() {
  return (
    <View style={styles.page}>
      <Heading>Open Pantrova at another address</Heading>
      <Words>
        Here the browser lets it keep nothing. It needs https, or localhost on the computer that runs it.
      </Words>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, justifyContent: "center", gap: space.md, padding: space.xl },
});

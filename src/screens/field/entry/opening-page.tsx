import { ActivityIndicator, StyleSheet, View } from "react-native";
import { AlertText } from "../../../ui/frames/alert-text";
import { officeColors } from "../../../ui/frames/office-styles";
import { Words } from "../../../ui/frames/words";
import { useScheme } from "../../../ui/theme/scheme";
import { space, type } from "../../../ui/theme/tokens";

/** What a user looks at until their work is there, or learns why it is not. */
export function OpeningPage({ words, failure = "" }: { words: string; failure?: string }) {
  useScheme();
  return (
    <View style={[styles.page, { backgroundColor: officeColors.background }]}>
      {failure ? (
        <AlertText style={type.body}>{failure}</AlertText>
      ) : (
        <>
          <ActivityIndicator size="large" color={officeColors.amberInk} />
          <Words>{words}</Words>
        </>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, alignItems: "center", justifyContent: "center", gap: space.lg, padding: space.xl },
});

import { useNavigation, type NativeStackNavigationOptions } from "expo-router";
import { HeaderBackButton } from "expo-router/react-navigation";
import type { ComponentProps } from "react";
import { StyleSheet } from "react-native";
import { touch } from "../theme/tokens";

/** The router's own arrow for browsers is 30 pixels wide and high: too small for a thumb. */
export const backArrow: NativeStackNavigationOptions = {
  headerLeft: ({ canGoBack, ...arrow }) => canGoBack && <BackArrow {...arrow} />,
};

function BackArrow(props: ComponentProps<typeof HeaderBackButton>) {
  const { goBack } = useNavigation();
  return <HeaderBackButton {...props} onPress={goBack} style={styles.arrow} />;
}

const styles = StyleSheet.create({
  arrow: { width: touch, height: touch, marginVertical: 0, marginHorizontal: 2, justifyContent: "center" },
});

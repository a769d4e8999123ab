import { router } from "expo-router";
import { View } from "react-native";
import { Action } from "../../../ui/frames/action";
import { officeStyles } from "../../../ui/frames/office-styles";
import { Heading } from "../../../ui/frames/words";
import { isLoaded, type LabOverview } from "./lab-overview";

/** Begins the part of a tab that people practise in. */
export const NewLabTrip = ({ overview }: { overview: LabOverview }) => (
  <View style={officeStyles.between}>
    <Heading>Phone-only lab samples</Heading>
    <Action
      mode="outlined"
      icon="plus"
      disabled={!isLoaded(overview) || overview.retainedRequest}
      onPress={() => router.push("/trip-editor")}
    >
      New lab trip
    </Action>
  </View>
);

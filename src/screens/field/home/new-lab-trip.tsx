import { router } from "expo-router";
import { View } from "react-native";
import { officeStyles } from "../../../ui/frames/office-styles";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Heading } from "../../../ui/frames/words";
import { isLoaded, type LabOverview } from "./lab-overview";

/** The heading above the trips that people practise with, and the button that adds one. */
export const NewLabTrip = ({ overview }: { overview: LabOverview }) => (
  <View style={officeStyles.between}>
    <Heading>Phone-only lab samples</Heading>
    <ReceiptAction
      icon="plus"
      disabled={!isLoaded(overview) || overview.retainedRequest}
      onPress={() => router.push("/trip-editor")}
    >
      New lab trip
    </ReceiptAction>
  </View>
);

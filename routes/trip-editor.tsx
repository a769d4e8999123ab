import { useLocalSearchParams } from "expo-router";
import { TripEditor } from "../src/screens/company/trip-lab/trip-editor";

export default function TripEditorRoute() {
  const { tripId } = useLocalSearchParams();
  return <TripEditor tripId={tripId} />;
}

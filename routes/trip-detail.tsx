import { useLocalSearchParams } from "expo-router";
import { TripDetail } from "../src/screens/field/home/trip-detail";

export default function TripDetailRoute() {
  const { id, source } = useLocalSearchParams();
  return <TripDetail id={id} source={source} />;
}

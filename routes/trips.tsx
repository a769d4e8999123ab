import { useLocalSearchParams } from "expo-router";
import { Trips } from "../src/screens/field/home/trips";

export default function TripsRoute() {
  const { filter } = useLocalSearchParams();
  return <Trips filter={filter} />;
}

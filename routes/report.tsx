import { useLocalSearchParams } from "expo-router";
import { Report } from "../src/screens/company/report-lab/report";

export default function ReportRoute() {
  const { tripId } = useLocalSearchParams();
  return <Report tripId={tripId} />;
}

/*
 * Mounts the lab's report screens on a database and a phone held in memory. Saving goes through
 * `save`, which writes to the same `lab` that the provider hands to the screens, so a saved report
 * and the lists share one store. The parts are returned for a test to inspect or reuse.
 */
import { Stack, useLocalSearchParams } from "expo-router";
import { Text } from "react-native";
import { PaperProvider } from "react-native-paper";
import { vi } from "vitest";
import { DialogHost } from "../../src/platform/dialogs";
import { pictures } from "../../src/platform/pictures";
import { Deliveries } from "../../src/screens/company/report-lab/deliveries";
import { Report } from "../../src/screens/company/report-lab/report";
import { Reports } from "../../src/screens/company/report-lab/reports";
import { createLabDatabase } from "../../src/storage/create-lab-database";
import { ReportsProvider } from "../../src/ui/lab-reports";
import { createReportSaver } from "../../src/workspaces/lab/report-saver";
import { createMemoryPhone } from "../phone/phone";
import { createMemoryStorage } from "../phone/storage";
import { drawPictures } from "./office-screens";
import { renderRoutes } from "./router";

/** The lab's reports on a phone in memory, opened at a path as the app would. */
export async function openLabReports(path: string, storage = createMemoryStorage()) {
  const phone = createMemoryPhone();
  // Handing the returned `storage` to a second call opens a database over the same stored data, as
  // a restart would.
  const lab = createLabDatabase(storage);
  const save = createReportSaver(phone, lab.insertReport);
  phone.camera.pictures = [await phone.pictures.samplePhoto()];
  drawPictures();
  // The screens import the shared `pictures` object, so its methods are replaced in place. The
  // spies last until the test restores its mocks.
  vi.spyOn(pictures, "askForCamera").mockImplementation(phone.pictures.askForCamera);
  vi.spyOn(pictures, "takePhoto").mockImplementation(phone.pictures.takePhoto);

  const Layout = () => (
    <PaperProvider>
      <ReportsProvider lab={lab}>
        <Stack />
        <DialogHost />
      </ReportsProvider>
    </PaperProvider>
  );
  // The parameters are read inside a component because the hook works only under the router.
  const ReportRoute = () => <Report tripId={useLocalSearchParams()["tripId"]} save={save} />;
  // Prints its parameters as JSON, so a test can read what a link passed on, as in `Trip
  // {"tripId":"a"}`.
  const TripRoute = () => <Text>{`Trip ${JSON.stringify(useLocalSearchParams())}`}</Text>;
  renderRoutes(
    {
      _layout: Layout,
      "field-deliveries": Deliveries,
      report: ReportRoute,
      reports: Reports,
      "trip-detail": TripRoute,
    },
    path,
  );
  return { phone, lab, storage, save };
}

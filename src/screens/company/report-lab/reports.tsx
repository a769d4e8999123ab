/*
 * Shows the stored delivery reports and lets the driver search them and open their trips.
 * `SavedReports` waits for storage and hands the rows to `ReportList`, which filters them by the
 * search text but doesn't sort: the order is the one `useReports` gives. A row holds only a trip
 * id, so the customer and site it is searched by are looked up among the sample assignments.
 */
import { useRouter } from "expo-router";
import { useState } from "react";
import { counted, isFound } from "../../../basics/texts";
import { isSessionPreview } from "../../../session/settings";
import { AlertText } from "../../../ui/frames/alert-text";
import { Card } from "../../../ui/frames/card";
import { DetailScreen } from "../../../ui/frames/detail-screen";
import { LiveText } from "../../../ui/frames/live-text";
import { LocalNotice } from "../../../ui/frames/local-notice";
import { ReceiptAction } from "../../../ui/frames/receipt-action";
import { Words } from "../../../ui/frames/words";
import { SearchField } from "../../../ui/kit/search-field";
import { useReports, type LabReportRow } from "../../../ui/lab-reports";
import { assignmentOf } from "../../../workspaces/lab/assignments";
import { SavedReportCard } from "./saved-report-card";

/** The delivery reports that the lab has saved on this phone, newest first. */
export function Reports({ isPreview = isSessionPreview }: { isPreview?: boolean }) {
  // Storage is read inside `SavedReports`, so a build that is no preview never calls `useReports`
  // from here.
  return (
    <DetailScreen title="Saved reports" subtitle="Your delivery records on this phone">
      {isPreview ? (
        <SavedReports />
      ) : (
        <Words>Local sample reports are unavailable in a connected build.</Words>
      )}
      <Words>
        Keep this installation. Uninstalling, clearing data or losing this phone can lose these reports.
      </Words>
    </DetailScreen>
  );
}

/**
 * An error wins over `ready`, so a failed opening isn't shown as one still going on.
 */
function SavedReports() {
  const { reports, ready, error } = useReports();
  if (error !== "") return <AlertText>{error}</AlertText>;
  return ready ? <ReportList reports={reports} /> : <LiveText>Opening saved reports…</LiveText>;
}

function ReportList({ reports }: { reports: readonly LabReportRow[] }) {
  const router = useRouter();
  const [search, setSearch] = useState("");
  // Counts all rows, not the found ones. It decides between the two empty cases: with no reports
  // at all the driver is led to the deliveries and gets no search field, while a search without a
  // match keeps the field, so that it can be changed.
  const count = reports.length;
  // Worked out anew on each render, so a report saved or a letter typed shows at once. An example
  // from the tests: of LAB-002 and LAB-001, " NORTH gate" leaves only LAB-001.
  const found = reports.filter((report) => isFound(textOf(report), search));
  return (
    <>
      <LocalNotice title={`${counted(count, "report")} saved locally`}>
        Local only. No office account or upload service is connected.
      </LocalNotice>
      <Words>These reports have not been sent for office review or approval.</Words>
      {count > 0 ? (
        <>
          <SearchField label="Search saved reports" value={search} onChangeText={setSearch} />
          <LiveText>{`${found.length} of ${count} reports shown`}</LiveText>
          {search !== "" && (
            <ReceiptAction quiet onPress={() => setSearch("")}>
              Clear search
            </ReceiptAction>
          )}
          {found.map((report) => (
            <SavedReportCard
              key={report.id}
              row={report}
              onOpenTrip={(id) => router.push({ pathname: "/trip-detail", params: { id, source: "field" } })}
            />
          ))}
          {found.length === 0 && (
            <Card title="No matching reports">
              <Words>Search by customer, site or trip reference.</Words>
            </Card>
          )}
        </>
      ) : (
        <Card title="No saved reports yet">
          <Words>
            Open a sample assignment to record a delivery. A report appears here only after it is saved on
            this phone.
          </Words>
          <ReceiptAction primary onPress={() => router.push("/field-deliveries")}>
            Your deliveries
          </ReceiptAction>
        </Card>
      )}
    </>
  );
}

/** What a report is searched by. */
function textOf({ trip_id: tripId }: LabReportRow): string {
  const assignment = assignmentOf(tripId);
  // A report whose trip is no longer a sample assignment can still be found by its trip id. Truck
  // and material are left out, unlike in the search of the deliveries, which matches the hint on
  // the empty card.
  const words = assignment ? [tripId, assignment.customer, assignment.site] : [tripId];
  return words.join(" ");
}

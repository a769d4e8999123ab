import type { Crypto, Files } from "../../platform/ports";
import type { LabDatabase } from "../../storage/create-lab-database";
import { captureReport, type LabReportEntry } from "./lab-report";
import { persistPhoto } from "./persist-photo";

export type SaveLabReport = ReturnType<typeof createReportSaver>;

/** Saves a delivery report on this phone, with the present time and a new id. */
export function createReportSaver(
  { files, crypto }: { files: Files; crypto: Pick<Crypto, "randomUuid" | "sha256"> },
  insert: LabDatabase["insertReport"],
) {
  return (entry: LabReportEntry) =>
    captureReport(entry, crypto.randomUuid(), new Date().toISOString(), {
      persistPhoto: (source, photoId) => persistPhoto(files, source, photoId),
      hash: crypto.sha256,
      insert,
    });
}

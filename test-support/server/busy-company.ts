import type { FieldDownload } from "../../src/field-protocol/download";
import type { FieldLimits } from "../../src/field-protocol/limits";
import {
  createMemoryFieldServer,
  deliveryClaim,
  expenseClaim,
  fieldState,
  memoryIntake,
  sealed,
  uuid,
} from "../records/field";
import { actor, COMPANY } from "../records/money";
import { assignedTrip } from "../records/trips";

/** A company after months of reports. Its server is filled to this share of its limits; `report` is the next one. */
export async function busyCompany(limits: FieldLimits, share: number) {
  const drivers = Array.from({ length: limits.trips / limits.downloadsPerDriver }, (_, n) =>
    actor("driver", { userId: `driver-${n}` }),
  );
  const trips = Array.from({ length: limits.trips * share }, (_, n) => ({
    ...assignedTrip({ id: `trip-${n}` }),
    driverId: drivers[n % drivers.length]!.userId,
  }));
  const server = createMemoryFieldServer(fieldState(trips), drivers);
  const intake = memoryIntake(server, { limits });
  for (const { userId } of drivers) await intake.download(COMPANY, userId);
  server.state = { ...server.state, downloads: readAgain(server.state.downloads, limits.downloads * share) };
  const { downloads } = server.state;
  for (let n = 1; n < limits.claims * share; n += 1) {
    const download = downloads[n % downloads.length]!;
    const isFirst = n < trips.length;
    const claim = isFirst ? deliveryClaim(download, n) : expenseClaim(download, n);
    await intake.intake(COMPANY, download.userId, sealed(claim), "post");
  }
  const download = downloads.at(-1)!;
  return { server, driver: download.userId, report: sealed(expenseClaim(download, 9999)) };
}

/** The same downloads again, up to this count: earlier versions of the server stored each reading of a trip. */
export const readAgain = (first: readonly FieldDownload[], count: number): readonly FieldDownload[] =>
  Array.from({ length: count }, (_, n) => ({ ...first[n % first.length]!, receiptId: uuid(10_000_000 + n) }));

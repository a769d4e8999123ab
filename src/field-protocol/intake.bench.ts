import type { Benchmark } from "../../test-support/benchmark";
import {
  createMemoryFieldServer,
  deliveryClaim,
  expenseClaim,
  fieldState,
  memoryIntake,
  sealed,
} from "../../test-support/field";
import { actor, COMPANY } from "../../test-support/money";
import { assignedTrip } from "../../test-support/trips";
import { PILOT_FIELD_LIMITS } from "./limits";

/** Reports of one driver to a server that holds this share of what it can hold. Each comes as the next one would. */
async function* intakes(share: number) {
  const limits = PILOT_FIELD_LIMITS;
  const drivers = Array.from({ length: limits.trips / limits.downloadsPerDriver }, (_, n) =>
    actor("driver", { userId: `driver-${n}` }),
  );
  const trips = Array.from({ length: limits.trips * share }, (_, n) => ({
    ...assignedTrip({ id: `trip-${n}` }),
    driverId: drivers[n % drivers.length]!.userId,
  }));
  const server = createMemoryFieldServer(fieldState(trips), drivers);
  const intake = memoryIntake(server, { limits });
  while (server.state.downloads.length < limits.downloads * share) {
    for (const { userId } of drivers) await intake.download(COMPANY, userId);
  }
  const { downloads } = server.state;
  for (let n = 1; n < limits.claims * share; n += 1) {
    const download = downloads[n % downloads.length]!;
    const isFirst = n < trips.length;
    const claim = isFirst ? deliveryClaim(download, n) : expenseClaim(download, n);
    await intake.intake(COMPANY, download.userId, sealed(claim), "post");
  }

  const full = server.state;
  const download = downloads.at(-1)!;
  const wire = sealed(expenseClaim(download, 9999));
  for (;;) {
    server.state = full;
    yield () => intake.intake(COMPANY, download.userId, wire, "post");
  }
}

export const benchmarks: Benchmark[] = [
  {
    work: "A report taken in by the hosted server, without its storage",
    mustHold: "linear at most: ten times as many reports, trips and downloads",
    runs: { "10 % full": () => intakes(0.1), "100 % full": () => intakes(1) },
  },
];

/*
 * Times one posted report against a company filled to a tenth and then to the whole of the pilot
 * limits, so that any growth with the stored records shows.
 */
import type { Benchmark } from "../../test-support/benchmark";
import { memoryIntake } from "../../test-support/records/field";
import { COMPANY } from "../../test-support/records/money";
import { busyCompany } from "../../test-support/server/busy-company";
import { PILOT_FIELD_LIMITS as limits } from "./limits";

async function* intakes(share: number) {
  const { server, driver, report } = await busyCompany(limits, share);
  const intake = memoryIntake(server, { limits });
  const full = server.state;
  for (;;) {
    // Puts the stored records back. Otherwise the second run would just be answered with the first
    // one's receipt.
    server.state = full;
    yield () => intake.intake(COMPANY, driver, report, "post");
  }
}

export const benchmarks: Benchmark[] = [
  {
    work: "A report taken in by the hosted server, without its storage",
    mustHold: "linear at most: ten times as many reports, trips and downloads",
    runs: { "10 % full": () => intakes(0.1), "100 % full": () => intakes(1) },
  },
];

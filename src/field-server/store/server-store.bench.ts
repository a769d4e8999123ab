/*
 * Measures how long it takes to store one report when the company's document is filled to a given
 * share of its limits. A prepared busy company supplies the state, and each step of the generator
 * yields one run to be measured.
 */
import type { Benchmark } from "../../../test-support/benchmark";
import { memoryIntake } from "../../../test-support/records/field";
import { actor, COMPANY } from "../../../test-support/records/money";
import { busyCompany } from "../../../test-support/server/busy-company";
import { createFieldStore } from "../../../test-support/server/field-server";
import { PILOT_FIELD_LIMITS, SAMPLE_FIELD_LIMITS, type FieldLimits } from "../../field-protocol/limits";

/** Sends one report after another to a store that is filled to this share of its limits, and stays so. */
async function* intakes(limits: FieldLimits, share: number) {
  const { server: busy, driver, report } = await busyCompany(limits, share);
  const { database, server, members } = await createFieldStore({ state: busy.state, limits });
  members.set(driver, actor("driver", { userId: driver }));
  const intake = memoryIntake(server, { limits });
  const [row] = (await database.rows())["field_server"]!;
  // Puts the stored row back before each run is yielded, outside the work itself. Otherwise the
  // same report would already be in the document from the second run on, and the runs would no
  // longer do equal work.
  for (;;) {
    await database.execute("UPDATE field_server SET revision=?,payload=?,sha256=?", [
      row!["revision"]!,
      row!["payload"]!,
      row!["sha256"]!,
    ]);
    yield () => intake.intake(COMPANY, driver, report, "post");
  }
}

export const benchmarks: Benchmark[] = [
  {
    work: "A report taken in and stored",
    mustHold: "linear at most: the company's document is read, tested and written whole",
    runs: {
      "on the phone, 10 % full": () => intakes(SAMPLE_FIELD_LIMITS, 0.1),
      "on the phone, 100 % full": () => intakes(SAMPLE_FIELD_LIMITS, 1),
      "with the hosted limits, 100 % full": () => intakes(PILOT_FIELD_LIMITS, 1),
    },
  },
];

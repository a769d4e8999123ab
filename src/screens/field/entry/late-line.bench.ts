import type { Benchmark } from "../../../../test-support/benchmark";
import { signin } from "../../../../test-support/sign-in/sign-in";
import { until } from "../../../../test-support/until";
import { createConnectedWorkspace } from "../../../../test-support/workspaces/connected-workspace";
import { unsentReports } from "../../../../test-support/workspaces/driver-steps";
import { createLateLine } from "../../../../test-support/workspaces/late-line";
import { saveReport } from "../../../../test-support/workspaces/preview-workspace";
import { createFieldEntry } from "./field-entry";

/** A driver at work in the connected build, after so many reports that have arrived. */
async function startDay(sentReports: number) {
  const workspace = await createConnectedWorkspace();
  const { phone } = workspace;
  const { runtime } = workspace.startField();
  const { account, field } = runtime;
  const entry = createFieldEntry(runtime, { home: true, isPreview: false }, phone.clock);
  await runtime.initialize();
  await account.restore();
  await signin(account, workspace);
  await until(field, () => field.getSnapshot().grant);
  const isAtRest = () => !field.getSnapshot().busy && field.getSnapshot().sending === "";
  const aMoment = () => new Promise((resolve) => setTimeout(resolve, 20));
  await aMoment();
  for (let n = 0; n < sentReports; n += 1) {
    await saveReport(runtime, 0, { kind: "expense", amount: "250", photos: 0 });
    await until(field, () => unsentReports(field).length === 0 && isAtRest());
    await aMoment();
  }

  return {
    ...workspace,
    runtime,
    isAtRest,
    end: entry.dispose,
    requestsInARow: createLateLine(workspace),
  };
}

async function* unlocks(sentReports: number) {
  for (;;) {
    const { phone, runtime, requestsInARow, isAtRest, end } = await startDay(sentReports);
    const { account, field } = runtime;
    yield async () => {
      phone.moveTo("background");
      phone.moveTo("foreground");
      void account.unlock();
      let deadFor = 0;
      await requestsInARow(() => {
        const { grant, busy } = field.getSnapshot();
        if (!grant || busy) deadFor += 1;
        return grant !== null && runtime.session.getSnapshot() !== null && isAtRest();
      });
      return deadFor;
    };
    end();
  }
}

async function* reports(sentReports: number) {
  for (;;) {
    const { runtime, requestsInARow, isAtRest, end } = await startDay(sentReports);
    yield async () => {
      const saved = saveReport(runtime);
      const count = await requestsInARow(() => unsentReports(runtime.field).length === 0 && isAtRest());
      await saved;
      return count;
    };
    end();
  }
}

const AFTER = { "no report sent before": 0, "9 reports sent before": 9 };
const inTurn = (days: typeof unlocks) =>
  Object.fromEntries(Object.entries(AFTER).map(([size, sent]) => [size, () => days(sent)]));

export const benchmarks: Benchmark[] = [
  {
    work: "Buttons that are dead after an unlock, over a line that answers late",
    mustHold: "none waits for an answer",
    unit: "requests in a row",
    runs: inTurn(unlocks),
  },
  {
    work: "A report with its photo from saved to uploaded, over the same line",
    mustHold: "one for the photo, one for the report, and then three results at a time",
    unit: "requests in a row",
    runs: inTurn(reports),
  },
];

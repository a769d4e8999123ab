import { expect, test } from "vitest";
import { forSeeds, seeded, type Random } from "../../../test-support/random";
import { createThinLine } from "../../../test-support/server/thin-line";
import { USER } from "../../../test-support/sign-in/tokens";
import { createConnectedWorkspace, USER_2 } from "../../../test-support/workspaces/connected-workspace";
import { someChange } from "../../../test-support/workspaces/office-changes";
import { saveReport } from "../../../test-support/workspaces/preview-workspace";
import type { FieldClaim } from "../../field-protocol/claim";
import type { FieldDownload } from "../../field-protocol/download";
import { isUnsent, type FieldQueueRecord } from "../../field-protocol/queue";

const PHOTO = "file:///camera/sample.jpg";

type Planned = Pick<FieldDownload, "tripId" | "assignmentVersion" | "workDate">;
const asPlanned = (trips: readonly Planned[]) =>
  trips
    .map(({ tripId, assignmentVersion, workDate }) => `${tripId} ${assignmentVersion} ${workDate}`)
    .sort()
    .join("\n");

const photoBytesOf = ({ wire }: FieldQueueRecord) =>
  (JSON.parse(wire.bytes) as FieldClaim).evidence.reduce((sum, { bytes }) => sum + bytes, 0);

/** A driver at work, whose phone reaches the company over a line on which bytes take their time. */
async function startDay(random: Random) {
  const workspace = await createConnectedWorkspace();
  const { runtime } = await workspace.enter();
  await runtime.field.download();
  const { clock, files } = workspace.phone;
  const line = createThinLine(clock, random);
  workspace.line = line.over;

  /** Lets the app and its server do everything that takes no time. */
  async function rest() {
    for (let turn = 0; turn < 4; turn += 1) {
      await new Promise((resolve) => setImmediate(resolve));
      await line.answered();
    }
  }

  /** The app stays in front, and nobody presses anything. */
  async function pass(seconds: number, isDone = () => false) {
    for (let second = 0; second < seconds && !isDone(); second += 1) {
      clock.advance(1000);
      await rest();
    }
  }
  return {
    workspace,
    runtime,
    line,
    pass,
    /** Waits for this work while time goes on. */
    async over<Result>(work: Promise<Result>) {
      let isDone = false;
      const end = () => {
        isDone = true;
      };
      work.then(end, end);
      await pass(300, () => isDone);
      return work;
    },
    unsent: () => runtime.field.getSnapshot().queue.filter(isUnsent),
    async report(photos: number, photoBytes = 0) {
      await files.delete(PHOTO);
      const photo = new Uint8Array(4 + photoBytes);
      photo.set([0xff, 0xd8, 0xff, 0xe0]);
      await files.createFile(PHOTO, photo);
      await saveReport(runtime, 0, { kind: "expense", amount: "250", photos });
    },
  };
}

test("over any usable line, what is saved arrives by itself: photos in some times their bytes' time, the rest in minutes", async () => {
  await forSeeds(12, async (random) => {
    const { runtime, line, pass, unsent, report } = await startDay(random);
    const photo = () => report(1, 20_000 + random.below(1_500_000));
    line.lostChance = 0.1;
    let hasMovedOn = false;
    function moveOn() {
      line.strand();
      hasMovedOn = true;
    }
    for (let saved = 0; saved < 4; saved += 1) {
      line.isDead = random.chance(0.4);
      line.bytesPerSecond = 1250 * 40 ** random();
      await (random.chance(0.6) ? photo() : report(0));
      await pass(random.below(600));
      const end = random.below(4);
      if (end < 2) line.break();
      else if (end === 2) moveOn();
    }

    line.isDead = false;
    line.bytesPerSecond = 1250 * 40 ** random();
    await photo();
    await pass(random.below(60));
    if (random.chance(0.5)) moveOn();
    const photoBytes = unsent().reduce((sum, record) => sum + photoBytesOf(record), 0);
    await pass(60);
    await report(0);
    const withoutPhotos = () => unsent().filter((record) => photoBytesOf(record) === 0);
    await pass(300, () => withoutPhotos().length === 0);
    expect(withoutPhotos()).toEqual([]);
    const isAllThere = () => unsent().length === 0;
    const photosTakeS = photoBytes / line.bytesPerSecond;
    await pass(240 + 3 * photosTakeS, isAllThere);
    // After a bad day, a photo may still wait for its next try. Then the driver is told so.
    const isTold = isAllThere() || runtime.field.getSnapshot().message.includes("press Sync");
    // A phone can't tell that a connection has died, so it waits much longer than the bytes would take.
    expect(isTold || hasMovedOn).toBe(true);
    await pass(2400, isAllThere);
    expect(unsent()).toEqual([]);
    line.stop();
    runtime.dispose();
  });
});

test("over any usable line, what the office plans is on the phone in minutes, beside a photo and what is being typed", async () => {
  await forSeeds(12, async (random) => {
    const { workspace, runtime, line, pass, over, report } = await startDay(random);
    const { company } = workspace;
    const { field } = runtime;
    line.lostChance = 0.1;
    line.bytesPerSecond = 1250 * 40 ** random();
    if (random.chance(0.6)) await over(report(1, 20_000 + random.below(1_500_000)));
    const { downloads, grant } = field.getSnapshot();
    const { companyId } = grant!;
    field.begin(downloads[0]!, "expense", grant!);

    const onPhone = () => {
      const { known, downloads: held } = field.getSnapshot();
      return asPlanned(held.filter(({ receiptId }) => known!.listed.includes(receiptId)));
    };
    for (let changes = 1; changes <= 4; changes += 1) {
      await company.plan(companyId, someChange(random, [USER, USER_2], `trip-${changes}`));
      const planned = asPlanned(await company.tripsOf(companyId, USER));
      let seconds = 0;
      await pass(300, () => {
        seconds += 1;
        expect(field.edit(field.getSnapshot().draft!, { description: `Toll ${seconds}` })).toBe(true);
        return onPhone() === planned;
      });
      expect(onPhone()).toBe(planned);
    }
    expect(field.getSnapshot().grant).toBe(grant);
    line.stop();
    runtime.dispose();
  });
});

test("a photo whose driver signs out on its way arrives once, and nobody asks for it in another's name", async () => {
  const { workspace, runtime, line, pass, over, unsent, report } = await startDay(seeded(1));
  const isSent = () => unsent().length === 0;
  line.bytesPerSecond = 5000;
  await report(1, 1_000_000);
  await pass(60);
  const { evidence } = JSON.parse(unsent()[0]!.wire.bytes) as FieldClaim;
  await over(runtime.account.signout());
  const asked = workspace.asked.length;

  await over(workspace.signIn(runtime, "driver", USER_2));
  await over(runtime.field.download());
  await over(report(1, 100_000));
  await pass(90, isSent);
  expect(isSent()).toBe(true);
  const ofFirst = (operation: string) => operation.includes(evidence[0]!.id);
  expect(workspace.asked.slice(asked).filter(ofFirst)).toEqual([]);

  await over(runtime.account.signout());
  await over(workspace.signIn(runtime));
  await over(runtime.field.download());
  await pass(240, isSent);
  expect([isSent(), workspace.asked.filter((operation) => operation === evidence[0]!.id).length]).toEqual([
    true,
    1,
  ]);
  line.stop();
  runtime.dispose();
});

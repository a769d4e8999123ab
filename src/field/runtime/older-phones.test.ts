import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { settle } from "../../../test-support/server/money-requests";
import { until } from "../../../test-support/until";
import { createConnectedWorkspace } from "../../../test-support/workspaces/connected-workspace";
import {
  BILLER,
  CASHIER,
  leaveWork,
  PLANNER,
  REVIEWER,
  takeOver,
  viewPhotos,
  writtenDown,
} from "../../../test-support/workspaces/older-phones";

/**
 * Phones are updated with work on them. Each file of this folder is a phone as an older build has left it, and
 * stays as it is for as long as such phones may be about. When what phones keep has changed, add one of the new
 * build: `KEEP_PHONE=1 npx vitest run --project plain src/field/runtime/older-phones.test.ts`.
 */
const FOLDER = "src/field/runtime/older-phones";
const older = readdirSync(FOLDER).sort();
const THIS_BUILD = "this build";

async function leftByThisBuild(): Promise<string> {
  const workspace = await createConnectedWorkspace();
  await leaveWork(workspace);
  const written = await writtenDown(workspace);
  if (process.env["KEEP_PHONE"]) {
    writeFileSync(`${FOLDER}/phone-${older.length + 1}.sql`, written, { flag: "wx" });
  }
  return written;
}

test.each([...older, THIS_BUILD])(
  "what was left on a phone by %s is all there, and goes out",
  async (name) => {
    const written = name === THIS_BUILD ? await leftByThisBuild() : readFileSync(`${FOLDER}/${name}`, "utf8");
    const workspace = await createConnectedWorkspace();
    const left = await takeOver(workspace, written);

    const { runtime, lease: driver } = await workspace.enter();
    const { field, account, review, dispatch } = runtime;
    workspace.hasSignal = false;
    expect(await field.unlock(driver)).toBe(true);
    const { downloads, draft, ...shown } = field.getSnapshot();
    expect(new Set(downloads)).toEqual(new Set(left.downloads));
    expect(shown).toMatchObject({ queue: left.queue, photoRecovery: true });
    expect(draft).toMatchObject(left.drafts[0]!.draft);
    expect(await field.resumePhoto(draft!)).toBe(true);
    expect(await field.save(field.getSnapshot().draft!)).toBe(true);
    workspace.hasSignal = true;
    // What waits goes out by itself.
    await until(field, () => field.getSnapshot().queue.every(({ transfer }) => transfer === "uploaded"));
    const { queue } = field.getSnapshot();
    expect(queue.map(({ transfer }) => transfer)).toEqual(Array(left.queue.length + 1).fill("uploaded"));
    const arrived = await workspace.company.claims(driver.companyId);
    const bytes = arrived.map(({ wire }) => wire.bytes);
    expect(bytes).toEqual(expect.arrayContaining(left.queue.map(({ wire }) => wire.bytes)));
    expect(arrived.at(-1)!.claim.evidence).toEqual(left.drafts[0]!.draft.photos);
    await account.signout();

    let lease = await workspace.signIn(runtime, "office", REVIEWER);
    await review.refresh();
    const approval = review.getSnapshot().original!;
    await review.result(approval, lease);
    await viewPhotos(runtime, arrived.find(({ claim }) => claim.sourceId === approval.claimId)!.claim);
    await review.retry(approval, lease);
    expect(review.getSnapshot()).toMatchObject({
      original: null,
      message: "Office delivery review confirmed. Driver can sync to refresh its result.",
    });
    await account.signout();

    lease = await workspace.signIn(runtime, "office", PLANNER);
    await dispatch.refresh(lease);
    const change = dispatch.getSnapshot().original!;
    await dispatch.result(change, lease);
    expect(await dispatch.retry(change, lease)).toBe(true);
    expect(dispatch.getSnapshot()).toMatchObject({
      original: null,
      message: "Saved to the company records.",
    });
    await account.signout();

    for (const [userId, recoveryOf] of [
      [CASHIER, runtime.financialRecovery],
      [BILLER, runtime.billingRecovery],
    ] as const) {
      const recovery = recoveryOf(await workspace.signIn(runtime, "owner", userId));
      await recovery.read();
      const original = recovery.getSnapshot().journal!.pending!;
      await settle(recovery);
      expect(recovery.getSnapshot().journal).toMatchObject({
        pending: null,
        completed: { bytes: original.bytes },
      });
      await account.signout();
    }
  },
);

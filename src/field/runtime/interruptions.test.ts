import { expect, test } from "vitest";
import { deferred } from "../../../test-support/deferred";
import { createMemoryPhone } from "../../../test-support/phone/phone";
import {
  createPreviewWorkspace,
  driver,
  office,
  WORKSPACE_SIGN_IN,
  type PreviewWorkspace,
} from "../../../test-support/workspaces/preview-workspace";
import type { CompanySessionLease } from "../../session/company-session";
import { workspaceCompanies, type WorkspaceAccount } from "../../workspaces/sample-company/accounts";

/**
 * People who go on as the screens lead them, whatever happens to the app: a driver who reports a
 * delivery, and an office user who approves it on the same phone.
 */
const COMPANY = workspaceCompanies[0]!.id;
const { workspacePassword, workspaceAuthenticatorCode } = WORKSPACE_SIGN_IN;
/** About four times as many steps as the longest day takes. */
const MOST_STEPS = 100;

/** Takes one step into the company. Returns the lease once the user is there. */
async function enter({ runtime, phone }: PreviewWorkspace, { id, email }: WorkspaceAccount) {
  const { account, session } = runtime;
  phone.moveTo("foreground");
  const { kind } = account.getSnapshot();
  const lease = session.getSnapshot();
  if (lease?.userId === id) return lease;
  if (lease) await account.signout();
  else if (kind === "signed_out") await account.signin("email", email, workspacePassword);
  else if (kind === "challenge") await account.verify(workspaceAuthenticatorCode);
  else if (kind !== "ready") await account.restore();
  else if (account.access.getSnapshot().kind !== "ready") await account.access.select(COMPANY);
  else await session.refresh();
  return null;
}

/** One step of a report. True once it has arrived. */
async function report(
  { runtime: { field }, takeSample, idle }: PreviewWorkspace,
  begun: { reports: number },
) {
  const { grant, busy, sending, downloads, draft, queue, photoRecovery, checkpointRecovery } =
    field.getSnapshot();
  if (busy || sending !== "") await idle();
  else if (!grant) await field.download();
  else if (checkpointRecovery) await field.refresh();
  else if (draft && photoRecovery) await field.resumePhoto(draft);
  else if (draft?.photos.length === 0) await field.photo(draft, takeSample);
  else if (draft) await field.save(draft);
  else if (queue.some(({ transfer }) => transfer !== "uploaded")) await field.sync();
  else if (queue.length > 0) return true;
  else if (field.begin(downloads[0]!, "delivery", grant)) {
    begun.reports += 1;
    field.edit(field.getSnapshot().draft!, { receiver: "J. Santos" });
  }
  return false;
}

/** One step of an approval. True once the office sees it confirmed. */
async function approve({ runtime }: PreviewWorkspace, lease: CompanySessionLease) {
  const { review, service } = runtime;
  const { rows, original, notFound } = review.getSnapshot();
  const [row] = rows;
  if (!row) await review.refresh();
  else if (original && !notFound) await review.result(original, lease);
  else if (row.receipt.review === "approved") return true;
  else {
    const photoIds = row.claim.evidence.map(({ id }) => id);
    for (const id of photoIds) {
      const photo = await service.openProof(COMPANY, lease.token, row.claim.sourceId, id);
      await photo.loaded();
    }
    await (original ? review.retry(original, lease) : review.confirm(row, lease, photoIds, ""));
  }
  return false;
}

function stuck({ runtime }: PreviewWorkspace, done: { report: boolean }, cause: unknown) {
  const { message } = (done.report ? runtime.review : runtime.field).getSnapshot();
  return new Error(`No ${done.report ? "approval" : "report"} after ${MOST_STEPS} steps: ${message}`, {
    cause,
  });
}

/** The same day on the same phone, with something happening to the app at the n-th moment. */
async function workDay(n: number, happens: "left" | "killed") {
  const phone = createMemoryPhone();
  const { sha256 } = phone.crypto;
  const killed = deferred<Promise<PreviewWorkspace>>();
  const begun = { reports: 0 };
  const done = { report: false, approval: false };
  let moments = 0;
  phone.crypto = {
    ...phone.crypto,
    async sha256(content) {
      if (!done.approval) moments += 1;
      if (done.approval || moments !== n) return sha256(content);
      if (happens === "left") {
        phone.moveTo("background");
        return sha256(content);
      }
      killed.resolve(workspace.afterKill());
      return new Promise(() => {});
    },
  };
  let workspace = createPreviewWorkspace({ phone });

  async function goOn() {
    const lease = await enter(workspace, done.report ? office : driver);
    if (!lease) return;
    if (done.report) done.approval = await approve(workspace, lease);
    else done.report = await report(workspace, begun);
  }
  async function work() {
    await workspace.open();
    let lastFailure: unknown;
    // This loop waits only for promises, so the test's time-out could not end it.
    for (let steps = 0; !done.approval; steps += 1) {
      if (steps === MOST_STEPS) throw stuck(workspace, done, lastFailure);
      await goOn().catch((failure: unknown) => void (lastFailure = failure));
      // Lets work go on that began by itself.
      await new Promise((resolve) => setTimeout(resolve));
    }
  }
  const next = await Promise.race([work(), killed.promise]);
  if (next) {
    workspace = next;
    await work();
  }
  const rows = await workspace.runtime.service.inbox(COMPANY, await workspace.tokenOf(office));
  const arrived = rows.map(({ claim, receipt }) => [
    claim.payload,
    claim.evidence.length,
    receipt.reviewVersion,
  ]);
  return { wasUndisturbed: moments < n, arrived, begun: begun.reports };
}

test.each(["left", "killed"] as const)(
  "an app that is %s at any moment sends a report once, and approves it once",
  async (happens) => {
    for (let n = 1; ; n += 1) {
      const day = await workDay(n, happens);
      expect(day.arrived).toEqual([[expect.objectContaining({ receiver: "J. Santos" }), 1, 2]]);
      // What was typed is lost with the memory alone.
      if (happens === "left") expect(day.begun).toBe(1);
      if (day.wasUndisturbed) break;
    }
  },
);

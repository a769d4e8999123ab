import { expect, test } from "vitest";
import { deferred } from "../../../test-support/deferred";
import {
  createPreviewWorkspace,
  driver,
  office,
  WORKSPACE_SIGN_IN,
  type PreviewWorkspace,
} from "../../../test-support/field-workspace";
import { createMemoryPhone } from "../../../test-support/phone";
import { workspaceCompanies } from "../../workspaces/sample-company/accounts";

const COMPANY = workspaceCompanies[0]!.id;

/** What the driver does next, as the screens lead them. */
async function goOn(
  { runtime, phone, takeSample }: PreviewWorkspace,
  begun: { reports: number },
): Promise<boolean> {
  const { account, session, field } = runtime;
  phone.moveTo("foreground");
  const { kind } = account.getSnapshot();
  if (kind === "signed_out") await account.signin("email", driver.email, WORKSPACE_SIGN_IN.workspacePassword);
  else if (kind === "challenge") await account.verify(WORKSPACE_SIGN_IN.workspaceAuthenticatorCode);
  else if (kind !== "ready") await account.restore();
  else if (account.access.getSnapshot().kind !== "ready") await account.access.select(COMPANY);
  else if (!session.getSnapshot()) await session.refresh();
  else {
    const { grant, busy, downloads, draft, queue, photoRecovery, checkpointRecovery } = field.getSnapshot();
    if (busy) await new Promise((resolve) => setTimeout(resolve));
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
  }
  return false;
}

/** The same day's work on the same phone, with something happening to the app at the n-th moment. */
async function workDay(n: number, happens: "left" | "killed") {
  const phone = createMemoryPhone();
  const { sha256 } = phone.crypto;
  const killed = deferred<Promise<PreviewWorkspace>>();
  let moments = 0;
  let isOver = false;
  phone.crypto = {
    ...phone.crypto,
    async sha256(content) {
      if (!isOver) moments += 1;
      if (isOver || moments !== n) return sha256(content);
      if (happens === "left") {
        phone.moveTo("background");
        return sha256(content);
      }
      killed.resolve(workspace.afterKill());
      return new Promise(() => {});
    },
  };
  let workspace = createPreviewWorkspace({ phone });
  const begun = { reports: 0 };
  const work = async () => {
    await workspace.open();
    while (!isOver) isOver = await goOn(workspace, begun).catch(() => false);
  };
  const next = await Promise.race([work(), killed.promise]);
  if (next) {
    workspace = next;
    await work();
  }
  const rows = await workspace.runtime.service.inbox(COMPANY, await workspace.tokenOf(office));
  const arrived = rows.map(({ claim }) => [claim.payload, claim.evidence.length]);
  return { wasUndisturbed: moments < n, arrived, begun: begun.reports };
}

test.each(["left", "killed"] as const)(
  "an app that is %s at any moment sends the report once",
  async (happens) => {
    for (let n = 1; ; n += 1) {
      const day = await workDay(n, happens);
      expect(day.arrived).toEqual([[expect.objectContaining({ receiver: "J. Santos" }), 1]]);
      // What was typed is lost with the memory alone.
      if (happens === "left") expect(day.begun).toBe(1);
      if (day.wasUndisturbed) break;
    }
  },
);

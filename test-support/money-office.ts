import { createPreviewWorkspace, owner, type SampleReport } from "./field-workspace";

/** The office's phone after a driver has sent these reports, with the owner signed in unless it is somebody else. */
export async function openMoneyOffice(reports: readonly SampleReport[] = [], account = owner) {
  const workspace = await createPreviewWorkspace().open();
  if (reports.length > 0) await workspace.sendReports(...reports);
  const lease = await workspace.enter(account);
  await workspace.runtime.review.refresh();
  return { ...workspace, lease };
}

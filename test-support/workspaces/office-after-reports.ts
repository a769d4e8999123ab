import { manilaDate } from "../../src/basics/dates";
import type { BillingIntent } from "../../src/field-protocol/billing-context";
import type { BillingPatch } from "../../src/field-protocol/billing-draft";
import type { ActionIntent } from "../../src/money-book/messages/source-actions";
import type { ActionPatch } from "../../src/requests/source-actions/action-draft";
import { createPreviewWorkspace, owner, type PreviewWorkspace, type SampleReport } from "./preview-workspace";

/** The office's phone after a driver has sent these reports, with the owner signed in unless it is somebody else. */
export async function openOfficeAfterReports(reports: readonly SampleReport[] = [], account = owner) {
  const workspace = await createPreviewWorkspace().open();
  if (reports.length > 0) await workspace.sendReports(...reports);
  const lease = await workspace.enter(account);
  await workspace.runtime.review.refresh();
  return { ...workspace, lease };
}

/**
 * The signed-in member looks at all photos of the report at this place, and decides on it, or does what `other`
 * names.
 */
export async function actOnReport(
  { runtime }: PreviewWorkspace,
  place: number,
  entries: ActionPatch,
  other: Partial<ActionIntent> = {},
) {
  const { finance, review, session } = runtime;
  const lease = session.getSnapshot()!;
  const { sourceId, evidence } = review.getSnapshot().rows[place]!.claim;
  const action = runtime.financialAction(lease, { ...(await finance.prepare(sourceId)), ...other });
  await action.open();
  for (const { id } of evidence) {
    await (await finance.openProof(lease.companyId, lease.token, sourceId, id)).loaded();
    action.viewed(id, action.getSnapshot().bundle!.context);
  }
  action.change(entries);
  // Ticked last, since every change of another entry takes the tick away.
  if ("verified" in action.getSnapshot().draft!) action.change({ verified: true });
  if (!(await action.review())) throw new Error(action.getSnapshot().message);
  await action.confirm(action.getSnapshot().confirmation!);
}

/** The signed-in member records what a customer paid, and the answer is lost. */
export async function loseReceipt(workspace: PreviewWorkspace) {
  const { billing, billingDirectory } = workspace.runtime;
  const [customer] = (await billingDirectory()).customers;
  billing.arm!("lost-reply");
  const receipt = {
    date: manilaDate(workspace.phone.clock.now()),
    method: "cash",
    note: "Counted",
    amount: "900",
    reference: "OR 1",
  };
  await bill(workspace, { kind: "record-customer-receipt", sourceId: customer!.id }, receipt).catch(() => {});
}

/** The owner, after so many deliveries that all were approved. */
export async function openBilling(deliveries: number) {
  const opened = await openOfficeAfterReports(Array.from({ length: deliveries }, () => ({ photos: 0 })));
  const { review } = opened.runtime;
  for (const row of review.getSnapshot().rows) {
    await review.confirm(row, opened.lease, [], "Seen at the site");
  }
  return opened;
}

/** The signed-in member enters and confirms a billing request. Returns the id that it has in the book. */
export async function bill(
  { runtime }: Pick<PreviewWorkspace, "runtime">,
  intent: BillingIntent,
  entered: BillingPatch,
) {
  const action = runtime.billingAction(runtime.session.getSnapshot()!, intent);
  await action.open();
  action.change(entered);
  action.change("reviewed" in action.getSnapshot().draft! ? { reviewed: true } : { verified: true });
  await action.review();
  await action.confirm(action.getSnapshot().confirmation!);
  const { receipt, message } = action.getSnapshot();
  if (!receipt) throw new Error(message);
  return receipt.requestId;
}

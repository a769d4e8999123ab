import { manilaDate } from "../src/basics/dates";
import { createPreviewWorkspace, owner, type PreviewWorkspace, type SampleReport } from "./field-workspace";

/** The office's phone after a driver has sent these reports, with the owner signed in unless it is somebody else. */
export async function openMoneyOffice(reports: readonly SampleReport[] = [], account = owner) {
  const workspace = await createPreviewWorkspace().open();
  if (reports.length > 0) await workspace.sendReports(...reports);
  const lease = await workspace.enter(account);
  await workspace.runtime.review.refresh();
  return { ...workspace, lease };
}

/** The signed-in member rejects the first reported expense, and the answer is lost. */
export async function loseDecision({ runtime }: PreviewWorkspace) {
  const { finance, review, session } = runtime;
  await review.refresh();
  const intent = await finance.prepare(review.getSnapshot().rows[0]!.claim.sourceId);
  const action = runtime.financialAction(session.getSnapshot()!, intent);
  await action.open();
  action.change({ decision: "rejected", note: "Not ours" });
  await action.review();
  finance.arm!("lost-reply");
  await action.confirm(action.getSnapshot().confirmation!);
}

/** The signed-in member records what a customer paid, and the answer is lost. */
export async function loseReceipt({ runtime, phone }: PreviewWorkspace) {
  const { billing, billingDirectory, session } = runtime;
  const [customer] = (await billingDirectory()).customers;
  const intent = { kind: "record-customer-receipt", sourceId: customer!.id } as const;
  const action = runtime.billingAction(session.getSnapshot()!, intent);
  await action.open();
  const date = manilaDate(phone.clock.now());
  action.change({ date, method: "cash", note: "Counted", amount: "900", reference: "OR 1" });
  action.change({ verified: true });
  await action.review();
  billing.arm!("lost-reply");
  await action.confirm(action.getSnapshot().confirmation!);
}

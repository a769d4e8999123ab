import { readFileSync } from "node:fs";
import { expect, onTestFinished, test, vi } from "vitest";
import session from "../../../backend/session.json";
import { PATIENCE_MS } from "../../../test-support/patience";
import { USER } from "../../../test-support/sign-in/tokens";
import { until } from "../../../test-support/until";
import {
  createConnectedWorkspace,
  USER_2,
  type ConnectedWorkspace,
} from "../../../test-support/workspaces/connected-workspace";
import { CASHIER, leaveWork } from "../../../test-support/workspaces/older-phones";
import type { Fetcher } from "../../app-api/http-request";
import { isRecord } from "../../basics/records";
import type { FieldDownload } from "../../field-protocol/download";
import { createHostedCalls } from "../../field-protocol/hosted/hosted-calls";
import { createHostedFieldClient } from "../../field-protocol/hosted/hosted-client";
import type { FieldInboxRow } from "../../field-protocol/intake";
import { FIELD_OPERATIONS } from "../../field-server/hosted/field-operations";
import { financialViews } from "../../money-book/messages/financial-read";
import type { ActionIntent } from "../../money-book/messages/source-actions";

/**
 * The members of each record in the server's answers, as the phones in use accept them: they refuse a whole
 * answer for one member more or less. Add a line for a new operation, or for a member that these phones already
 * accept.
 */
const TAKEN = readFileSync("src/field/runtime/phones-in-use.txt", "utf8");

/**
 * Whether all phones in use take this member of a trip. One that they don't know keeps all its trips from a driver, so
 * only a phone that asks for it may get it. The trips of this test needn't have every member.
 */
const IS_TAKEN: Readonly<Record<keyof FieldDownload, boolean>> = {
  protocol: true,
  companyId: true,
  userId: true,
  receiptId: true,
  tripId: true,
  assignmentVersion: true,
  customerId: true,
  customerName: true,
  siteName: true,
  truckName: true,
  downloadedAt: true,
  lines: true,
  workDate: true,
};

test("phones that aren't updated go on with a server that has learnt something new", async () => {
  const directory = FIELD_OPERATIONS["dispatch-directory"]!;
  const learnt = vi.spyOn(FIELD_OPERATIONS, "dispatch-directory");
  onTestFinished(() => learnt.mockRestore());
  learnt.mockImplementation(async (services, posted) => {
    const answer = (await directory(services, posted)) as object;
    return posted.also.includes("holidays") ? { ...answer, holidays: [] } : answer;
  });

  const workspace = await createConnectedWorkspace();
  const { company } = workspace;
  const { fetcher } = company;
  const taken = Object.entries(IS_TAKEN).flatMap(([member, isTaken]) => (isTaken ? [member] : []));
  const answered = new Set([`download: ${taken.sort().join(" ")}`]);
  company.fetcher = async (address, init) => {
    // Without the newer members that this build asks for in its address: phones that aren't updated don't ask
    // for them.
    const [asked] = address.split("?");
    const reply = await fetcher(asked!, init);
    const operation = /\/field\/([\w-]+)$/.exec(asked!)?.[1];
    if (operation && reply.ok) addRecords(answered, operation, await reply.clone().json());
    return reply;
  };
  await leaveWork(workspace);
  const lease = await askTheRest(workspace);
  expect(`${[...answered].sort().join("\n")}\n`).toBe(TAKEN);

  const ask = createHostedCalls(
    { ...service(fetcher), timeoutMs: PATIENCE_MS },
    () => lease,
    async () => {},
  );
  expect(await ask("dispatch-directory", { also: ["holidays"] })).toHaveProperty("holidays");
});

function addRecords(found: Set<string>, place: string, answer: unknown): void {
  if (Array.isArray(answer)) for (const one of answer) addRecords(found, place, one);
  if (!isRecord(answer) || Array.isArray(answer)) return;
  found.add(`${place}: ${Object.keys(answer).sort().join(" ")}`);
  // Nor do phones take a checklist with a kind of cost that they don't know.
  if (place.endsWith(".categories")) found.add(`${place} has ${String(answer["category"])}`);
  for (const [name, member] of Object.entries(answer)) addRecords(found, `${place}.${name}`, member);
}

const service = (fetcher: Fetcher) => ({
  origin: session.authUrl,
  publishableKey: session.publishableKey,
  fetcher,
});

/** Asks the company's server the questions that leaving work on a phone doesn't need. */
async function askTheRest(workspace: ConnectedWorkspace) {
  await workspace.kill();
  workspace.hasSignal = true;
  const { runtime } = workspace.startField();
  const { account, field } = runtime;
  await runtime.initialize();
  await account.restore();
  await account.signout();
  await workspace.signIn(runtime);
  await field.download();
  await field.send();
  await until(field, () => field.getSnapshot().queue.every(({ transfer }) => transfer === "uploaded"));
  await account.signout();

  const lease = await workspace.signIn(runtime, "owner", CASHIER);
  const { companyId, userId, role, token } = lease;
  const { financial, readers, billingReads, intake } = createHostedFieldClient({
    ...service(workspace.company.fetcher),
    lease: () => lease,
  });
  const member = [userId, role, token] as const;
  const company = { protocol: 1, companyId } as const;
  const reports = (await intake.inbox(companyId, token)) as readonly FieldInboxRow[];
  for (const { claim, download } of reports) {
    const trip = { ...company, view: "trip", sourceId: download.tripId };
    await readers.cost.read(trip, ...member);
    if (claim.kind === "delivery") continue;
    const intent = { ...company, ...((await financial.prepare(claim.sourceId)) as ActionIntent) };
    const { action: _, ...record } = intent;
    await (record.view === "expense" ? readers.cost : readers.money).read(record, ...member);
    await readers.context.read(intent, ...member);
  }
  const subjects: Partial<Record<string, string>> = {
    customer: "customer-1",
    driver: USER_2,
    trip: reports[0]!.download.tripId,
    reimbursements: USER,
  };
  for (const view of financialViews) {
    const subjectId = subjects[view] ?? null;
    const page = { ...company, view, subjectId, page: 0, snapshot: null, from: null, to: null };
    await readers.financial.read(page, ...member);
  }
  const overviews = [financial.decisions, readers.directory, readers.companyMoney, billingReads.directory];
  for (const read of overviews) await read();
  return lease;
}

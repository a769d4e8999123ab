import type { Account } from "../backend/accounts";
import type { Backend } from "../backend/backend";
import { addSampleCompany } from "../backend/sample-company";
import type { Fetcher } from "../src/app-api/http-request";
import type { SendMode } from "../src/field-protocol/checks";
import { json } from "../src/field-protocol/checks";
import type { FieldClaim } from "../src/field-protocol/claim";
import type { DispatchCommand } from "../src/field-protocol/dispatch/commands";
import type { FieldDownload } from "../src/field-protocol/download";
import type { FieldInboxRow } from "../src/field-protocol/intake";
import type { IntakeReply } from "../src/field-protocol/receipt";
import type { Random } from "../test-support/random";
import { createTrip, dispatch } from "../test-support/records/dispatch";
import {
  collectionClaim,
  deliveryClaim,
  expenseClaim,
  reviewOf,
  sealed,
  uuid,
} from "../test-support/records/field";
import { CUSTOMER, firstPlans, SAND, SITE, TRUCK } from "../test-support/records/first-plans";
import {
  recordCharges,
  recordDriverCash,
  recordReceipt,
  reviewCollection,
  reviewExpense,
} from "../test-support/records/money";
import { downloadTrips, photoFile, signInPhone, type HostedPhone } from "./hosted-company";

/** The ids of requests that the server has answered as saved, in any order. */
export interface Answered {
  reports: string[];
  reviews: string[];
  plans: string[];
  money: string[];
  /** Reports of money that the office took into the book. */
  admitted: Set<string>;
}

export type BusyCompany = Awaited<ReturnType<typeof openBusyCompany>>;

const LINE = uuid(16);
/** Half a minute on a fast machine, and longer on a slow one. */
const MOST_TRIES = 600;

/** A company with so many drivers and office users, each at work on a phone of their own. */
export async function openBusyCompany(
  { backend, now, fetcher }: { backend: Backend; now: () => number; fetcher: Fetcher },
  { drivers, officeUsers }: { drivers: number; officeUsers: number },
) {
  const { company, ...first } = await addSampleCompany(backend);
  const companyId = company.id;
  const add = async (role: "driver" | "office", n: number) => {
    const account = await backend.accounts.create(`${role}-${n}@${companyId}.example`, "password");
    company.members.set(account.id, { role, status: "active" });
    return account;
  };
  const driving = [first.driver];
  for (let n = 1; n < drivers; n += 1) driving.push(await add("driver", n));
  const planning = [first.owner];
  for (let n = 1; n < officeUsers; n += 1) planning.push(await add("office", n));
  await backend.save();
  const signIn = async (accounts: readonly Account[]) => {
    const signedIn: HostedPhone[] = [];
    for (const account of accounts)
      signedIn.push(await signInPhone({ backend, company, now }, account, undefined, fetcher));
    return signedIn;
  };
  const phones = await signIn(driving);
  const desks = await signIn(planning);

  const answered: Answered = { reports: [], reviews: [], plans: [], money: [], admitted: new Set() };
  let ids = 1000;
  const nextId = () => (ids += 1);
  for (const request of firstPlans({ companyId, driver: first.driver })) {
    await desks[0]!.dispatch.send(request, "post");
    answered.plans.push(request.requestId);
  }

  async function plan(random: Random, desk: HostedPhone, command: DispatchCommand) {
    const request = dispatch(command, { companyId, requestId: uuid(nextId()) });
    const isSaved = await settled(random, (mode) => desk.dispatch.send(request, mode));
    if (isSaved) answered.plans.push(request.requestId);
    return isSaved;
  }

  async function pay(
    random: Random,
    desk: HostedPhone,
    service: "financial" | "billing",
    commandOf: (requestId: string, expectedRevision: number) => { requestId: string },
  ) {
    const source = { protocol: 1, companyId, view: "driver-cash", sourceId: first.driver.id } as const;
    const { revision } = (await answer(() =>
      desk.readers.money.read(source, desk.userId, desk.role, desk.token),
    )) as { revision: number };
    const command = commandOf(`money-${nextId()}`, revision);
    const bytes = json({ protocol: 1, companyId, command });
    if (await settled(random, (mode) => desk[service].send(bytes, desk.userId, desk.token, mode)))
      answered.money.push(command.requestId);
  }

  async function report(random: Random, phone: HostedPhone, download: FieldDownload) {
    const n = nextId();
    const { photo, bytes } = photoFile(n);
    const claim = random.pick<() => FieldClaim>([
      () => deliveryClaim(download, n, { evidence: [photo] }),
      () => ({ ...expenseClaim(download, n), evidence: random.chance(0.3) ? [photo] : [] }),
      () => collectionClaim(download, n),
    ])();
    for (const { id } of claim.evidence) {
      if (id === photo.id)
        await answer(() => phone.evidence.upload(phone, phone.userId, claim.sourceId, photo, bytes));
    }
    const wire = sealed(claim);
    const send = async (mode: SendMode) =>
      asReceived((await phone.intake.intake(companyId, phone.token, wire, mode)) as IntakeReply);
    if (await settled(random, send)) answered.reports.push(claim.requestId);
  }

  async function decide(random: Random, desk: HostedPhone, only?: FieldClaim["kind"]) {
    const rows = (await answer(() => desk.intake.inbox(companyId, desk.token))) as readonly FieldInboxRow[];
    const open = rows.filter(
      ({ claim, receipt }) =>
        receipt.review === "needs_review" &&
        !answered.admitted.has(claim.sourceId) &&
        claim.kind === (only ?? claim.kind),
    );
    if (open.length === 0) return;
    const { claim, receipt } = random.pick(open);
    const { sourceId, evidence, kind } = claim;
    const viewed = evidence.map(({ id }) => id);
    const opener = kind === "delivery" ? desk.intake : desk.financial;
    if (kind !== "delivery") {
      await answer(() => desk.financial.prepare(sourceId));
      answered.admitted.add(sourceId);
    }
    for (const id of viewed) {
      const isOpen = await unlessRefused("conflict", () =>
        opener.openProof(companyId, desk.token, sourceId, id),
      );
      // Somebody else has approved it meanwhile.
      if (!isOpen) return;
    }
    if (kind === "delivery") {
      const requestId = `review-${nextId()}`;
      const expectedVersion = receipt.reviewVersion;
      const review = reviewOf({
        companyId,
        requestId,
        claimId: sourceId,
        expectedVersion,
        viewedPhotoIds: viewed,
      });
      if (await settled(random, (mode) => desk.intake.review(desk.token, review, mode)))
        answered.reviews.push(requestId);
      return;
    }
    const intent = (await answer(() => desk.financial.prepare(sourceId))) as { sourceId: string };
    await pay(random, desk, "financial", (requestId, expectedRevision) =>
      kind === "expense"
        ? reviewExpense({
            requestId,
            expenseId: intent.sourceId,
            ...(viewed.length > 0 && { viewedAttachmentIds: viewed }),
          })
        : reviewCollection({ requestId, expectedRevision, collectionId: intent.sourceId }),
    );
  }

  const OFFICE_WORK: readonly ((random: Random, desk: HostedPhone) => Promise<unknown>)[] = [
    async (random, desk) => {
      const n = nextId();
      const trip = createTrip(n, {
        customer: { id: CUSTOMER, version: 1 },
        site: { id: SITE, version: 1 },
        truck: { id: TRUCK, version: 1 },
        lines: [{ id: LINE, material: { id: SAND, version: 1 }, quantity: "10" }],
      });
      if (!(await plan(random, desk, trip))) return;
      const driverId = random.pick(driving).id;
      await plan(random, desk, { kind: "assign-trip", tripId: uuid(n), expectedVersion: 1, driverId });
    },
    decide,
    decide,
    (random, desk) =>
      pay(random, desk, "billing", (requestId, expectedRevision) =>
        recordReceipt({ requestId, expectedRevision, customerId: CUSTOMER, reference: requestId }),
      ),
    (random, desk) =>
      pay(random, desk, "financial", (requestId, expectedRevision) =>
        recordDriverCash({
          requestId,
          expectedRevision,
          driverId: random.pick(driving).id,
          reference: requestId,
        }),
      ),
    async (random, desk) => {
      const { trips } = (await answer(() => desk.billingReads.directory())) as {
        trips: readonly { id: string; billable: boolean }[];
      };
      const billable = trips.filter((trip) => trip.billable);
      if (billable.length === 0) return;
      const tripId = random.pick(billable).id;
      await pay(random, desk, "billing", (requestId, expectedRevision) =>
        recordCharges({
          requestId,
          tripId,
          expectedTripVersion: 4,
          expectedRevision,
          rates: [{ sourceLineId: LINE, ratePesos: "150" }],
        }),
      );
    },
  ];

  return {
    companyId,
    /** What no other company may be told. */
    ownIds: [companyId, ...[...driving, ...planning].map(({ id }) => id)],
    answered,
    phones,
    /** All of them work, each at this many things, one after another. */
    async work(random: Random, things: number) {
      await Promise.all([
        ...phones.map(async (phone) => {
          let downloads: readonly FieldDownload[] = [];
          for (let n = 0; n < things; n += 1) {
            if (downloads.length === 0 || random.chance(0.2)) {
              downloads = await answer(() => downloadTrips(phone));
            } else {
              await report(random, phone, random.pick(downloads));
            }
          }
        }),
        ...desks.map(async (desk) => {
          for (let n = 0; n < things; n += 1) await random.pick(OFFICE_WORK)(random, desk);
        }),
      ]);
      // The office may have been done before the first delivery was reported.
      await decide(random, desks[0]!, "delivery");
    },
  };
}

/** Asks again until the server is there to answer. */
async function answer<Reply>(ask: () => Promise<Reply>): Promise<Reply> {
  for (let tries = 1; ; tries += 1) {
    try {
      return await ask();
    } catch (failure) {
      const { reason } = failure as { reason?: string };
      if (reason !== "unavailable" || tries === MOST_TRIES) throw failure;
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
  }
}

/** The part of an answer that never changes: the office may approve the report between two answers. */
const asReceived = (reply: IntakeReply) =>
  reply.status === "received" ? { ...reply.receipt, review: "", reviewVersion: 0 } : reply;

/**
 * Posts as phones do over a bad line: again until it is answered, at times twice at once, at times when a
 * question for the result has overtaken the post. False when it was refused; every post must say the same.
 */
async function settled(random: Random, send: (mode: SendMode) => Promise<unknown>): Promise<boolean> {
  const post = () => unlessRefused("conflict", () => send("post"));
  const posts = [post()];
  if (random.chance(0.15)) posts.push(post());
  if (random.chance(0.15)) posts.push(answer(() => send("result")).then(post));
  const [first, ...others] = (await Promise.all(posts)).map((reply) => json(reply));
  if (others.some((reply) => reply !== first)) throw new Error(`Told ${first}, and then ${others.join()}`);
  return first !== "null";
}

/** The answer, or null when it was refused for the expected reason: somebody else was faster. */
function unlessRefused<Reply>(expected: string, ask: () => Promise<Reply>): Promise<Reply | null> {
  return answer(ask).catch((refusal: unknown) => {
    if ((refusal as { reason?: string }).reason !== expected) throw refusal;
    return null;
  });
}

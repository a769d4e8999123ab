import { expect, test, vi } from "vitest";
import {
  createMemoryFieldServer,
  deliveryClaim,
  fieldState,
  handedOn,
  memoryIntake,
  photo,
  reviewOf,
  sealed,
  uuid,
  type MemoryEvidence,
  type MemoryFieldServer,
} from "../../../test-support/records/field";
import { actor, at, driver, office } from "../../../test-support/records/money";
import { hostedIds } from "../../../test-support/server/hosted-field";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import { ensure } from "../field-error";
import type { FieldIntake } from "../intake";
import type { StorageEvidence } from "../server-ports";
import { createHostedProofReads, evidencePath } from "./hosted-proof-reads";

const { companyId: company, userId: author } = hostedIds(driver);
const reviewer = hostedIds(office);
const colleague = hostedIds(actor("office", { userId: "office-2" }));
const proof = photo(1);
const path = evidencePath(company, author, "report-1", proof.id);

interface MemoryStorage extends StorageEvidence {
  sessionId: string;
  objects: Map<string, ExpenseAttachment>;
  /** What happens elsewhere while the storage works. */
  meanwhile(): Promise<unknown>;
}

function createStorage(): MemoryStorage {
  const storage: MemoryStorage = {
    sessionId: "sign-in-1",
    objects: new Map([[path, proof]]),
    meanwhile: async () => {},
    async check(wanted, wantedPhoto) {
      await storage.meanwhile();
      const stored = storage.objects.get(wanted);
      ensure(stored, "unavailable");
      ensure(stored.sha256 === wantedPhoto.sha256);
    },
    async sign(wanted) {
      await storage.meanwhile();
      return `https://storage.test/${wanted}?signature=1`;
    },
  };
  return storage;
}

/** A hosted server, and a driver's report on its way there. */
async function hosted() {
  const members = [hostedIds(driver), reviewer, colleague];
  const server = createMemoryFieldServer(hostedIds(fieldState()), members);
  server.evidence = { verified: [], deliveries: [], proofReads: [] };
  const storage = createStorage();
  const intake = memoryIntake(server, { hosted: storage });
  const [download] = await intake.download(company, author);
  const wire = sealed(deliveryClaim(download!));
  const post = () => intake.intake(company, author, wire, "post");
  return { server, storage, intake, wire, post };
}

/** The same, with the report taken in. */
async function received() {
  const parts = await hosted();
  await parts.post();
  return parts;
}

const open = (intake: FieldIntake, { userId } = reviewer) =>
  intake.openProof(company, userId, "report-1", proof.id);
const approve = (intake: FieldIntake, { userId } = reviewer) =>
  intake.review(userId, reviewOf({ companyId: company, requestId: `review-${userId}` }), "post");

test("a report is taken in once its photos are in storage, and approved by who opened them", async () => {
  const { server, storage, intake, post } = await hosted();
  const before = server.state;
  storage.objects.set(path, photo(2));
  await expect(post()).rejects.toThrow("invalid");
  storage.objects.clear();
  await expect(post()).rejects.toThrow("unavailable");
  expect(server.state).toBe(before);

  storage.objects.set(path, proof);
  await post();
  expect(server.evidence).toMatchObject({
    verified: [{ authorId: author, sourceId: "report-1", photoId: proof.id, sha256: proof.sha256 }],
    deliveries: [{ authorId: author, sourceId: "report-1" }],
  });
  await expect(approve(intake)).rejects.toThrow("forbidden");
  expect((await open(intake)).uri).toBe(`https://storage.test/${path}?signature=1`);
  await expect(approve(intake, colleague)).rejects.toThrow("forbidden");
  await approve(intake);
  await expect(open(intake)).rejects.toThrow("conflict");
});

test("a report without photos is taken in by one transaction", async () => {
  const { server, intake } = await hosted();
  const [download] = await intake.download(company, author);
  const transaction = vi.spyOn(server, "transaction");
  await intake.intake(company, author, sealed(deliveryClaim(download!, 1, { evidence: [] })), "post");
  expect(transaction).toHaveBeenCalledOnce();
});

test("a driver opens no photo, not even their own", async () => {
  const { server, intake } = await received();
  await expect(open(intake, hostedIds(driver))).rejects.toThrow("forbidden");
  expect(server.evidence?.proofReads).toEqual([]);
});

test("two uploads of one report at the same time leave one", async () => {
  const { server, storage, intake, wire } = await hosted();
  storage.meanwhile = async () => {
    storage.meanwhile = async () => {};
    await intake.intake(company, author, wire, "post");
  };
  const reply = await intake.intake(company, author, wire, "post");
  expect(server.state.claims).toHaveLength(1);
  expect(reply).toMatchObject({ status: "received", receipt: server.state.claims[0]!.receipt });
  expect(server.evidence?.verified).toHaveLength(1);
});

const TWELVE_HOURS = 12 * 3600;

test.each<[string, (parts: Awaited<ReturnType<typeof received>>) => void, boolean]>([
  ["after another sign-in", ({ storage }) => (storage.sessionId = "sign-in-2"), false],
  ["a second before 12 hours are over", ({ server }) => (server.seconds += TWELVE_HOURS - 2), true],
  ["after 12 hours", ({ server }) => (server.seconds += TWELVE_HOURS - 1), false],
])("a photo opened once counts %s: $2", async (_name, change, isSeen) => {
  const parts = await received();
  await open(parts.intake);
  expect(parts.server.evidence?.proofReads[0]?.issuedAt).toBe(at(parts.server.seconds));
  change(parts);
  if (isSeen) await expect(approve(parts.intake)).resolves.toMatchObject({ status: "reviewed" });
  else await expect(approve(parts.intake)).rejects.toThrow("forbidden");
});

test.each<[string, (parts: Awaited<ReturnType<typeof received>>) => unknown, reason?: string]>([
  [
    "the report is approved",
    async ({ intake }) => {
      await open(intake, colleague);
      await approve(intake, colleague);
    },
    "conflict",
  ],
  ["the reviewer leaves", async ({ server }) => server.members.delete(reviewer.userId)],
  ["the token changes hands", async ({ server }) => server.members.set(reviewer.userId, colleague)],
])(
  "a photo is not seen when %s while its address is signed",
  async (_name, happens, reason = "forbidden") => {
    const parts = await received();
    parts.storage.meanwhile = async () => {
      parts.storage.meanwhile = async () => {};
      await happens(parts);
    };
    await expect(open(parts.intake)).rejects.toThrow(reason);
    const seenBy = parts.server.evidence?.proofReads.map(({ reviewerId }) => reviewerId);
    expect(seenBy).not.toContain(reviewer.userId);
  },
);

test.each<[string, Partial<MemoryEvidence["verified"][number]>]>([
  ["of another upload", { wireSha256: "0".repeat(64) }],
  ["of other content", { sha256: "0".repeat(64) }],
  ["of another size", { bytes: 1 }],
  ["of another type", { mime: "image/png" }],
  ["of another photo", { photoId: uuid(9) }],
  ["of another report", { sourceId: "report-9" }],
])("what was tested counts for its own photo: a row %s proves nothing", async (_name, changes) => {
  const { server, intake } = await received();
  await open(intake);
  const { evidence } = server as MemoryFieldServer & { evidence: MemoryEvidence };
  server.evidence = { ...evidence, verified: evidence.verified.map((row) => ({ ...row, ...changes })) };
  await expect(open(intake)).rejects.toThrow("unavailable");
  await expect(approve(intake)).rejects.toThrow("unavailable");
});

test("a photo is not seen by whoever holds the token once its address is signed", async () => {
  const { server, storage } = await received();
  const intake = memoryIntake(handedOn(server, "written"), { hosted: storage });
  await expect(open(intake)).rejects.toThrow("forbidden");
  expect(server.evidence?.proofReads).toEqual([]);
});

test("without its rows of evidence, the server takes in and shows no photo", async () => {
  const { server, intake, post } = await hosted();
  const { evidence } = server;
  server.evidence = null;
  await expect(post()).rejects.toThrow("unavailable");
  server.evidence = evidence;
  await post();
  server.evidence = null;
  await expect(open(intake)).rejects.toThrow("unavailable");
  await expect(approve(intake)).rejects.toThrow("unavailable");
});

test("a report is written down with the check of its own photos alone", async () => {
  const { server, storage, wire } = await hosted();
  const reads = createHostedProofReads(server, storage);
  const member = hostedIds(driver);
  const claim = deliveryClaim(server.state.downloads[0]!);
  const check = await reads.check(member, claim, wire);
  const record = (given: typeof check | undefined) =>
    server.transaction(company, author, (transaction) =>
      reads.record(transaction, member, claim, wire, given),
    );
  for (const name of Object.keys(check)) {
    await expect(record({ ...check, [name]: "other" }), name).rejects.toThrow("unavailable");
  }
  await expect(record(undefined)).rejects.toThrow("unavailable");
  expect(server.evidence?.verified).toEqual([]);
  await record(check);
  expect(server.evidence?.verified).toHaveLength(1);
});

test.each([
  [company.replace("0", "A"), author, "report-1", proof.id],
  [company, "driver-1", "report-1", proof.id],
  [company, author, "x".repeat(101), proof.id],
  [company, author, "../report-1", proof.id],
  [company, author, "report-1", `${proof.id}/..`],
])("there is no path for %s/%s/%s/%s", (...parts) => {
  expect(() => evidencePath(...parts)).toThrow("invalid");
});

/*
 * Runs the intake against a field server in memory. A test brings about a situation by replacing
 * `server.state` or an entry of `server.members`, calls the intake with a user id as token, and
 * compares the reply or the refusal. Where the state is compared with `toBe`, the same object must
 * still be in place, which shows that nothing was saved. Many tests start from `reported`: its
 * delivery is report-1 with photo 1, and its expense is report-2 with photo 2.
 */
import { expect, test } from "vitest";
import {
  createMemoryFieldServer,
  deliveryClaim,
  expenseClaim,
  fieldState,
  handedOn,
  memoryIntake,
  photo,
  reviewOf,
  sealed,
  sha256,
  uuid,
  type MemoryFieldServer,
} from "../../test-support/records/field";
import { actor, COMPANY, driver, office, owner } from "../../test-support/records/money";
import { assignedTrip } from "../../test-support/records/trips";
import {
  cancelTrip,
  giveTrip,
  planTrip,
  type OfficeChange,
} from "../../test-support/workspaces/office-changes";
import type { ActorFacts } from "../money-book/model/snapshots";
import type { Trip } from "../trips/trip";
import type { SendMode } from "./checks";
import type { FieldClaim } from "./claim";
import type { FieldDownload } from "./download";
import { CompanyFull } from "./field-error";
import type { FieldIntake } from "./intake";
import { SAMPLE_FIELD_LIMITS } from "./limits";
import type { DeliveryReview } from "./review-messages";

/**
 * Goes through both steps of viewing a photo: getting the link, and telling the intake that the
 * photo has loaded. An approval that names photos depends on its reviewer having done this for
 * each of them.
 */
async function look(intake: FieldIntake, token: string, photoId = photo(1).id, sourceId = "report-1") {
  await (await intake.openProof(COMPANY, token, sourceId, photoId)).loaded();
}

/** A server that holds one delivery report and one expense, both with a photo, and the driver's download. */
async function reported(changes: Partial<FieldClaim> = {}, members: readonly ActorFacts[] = []) {
  const server = createMemoryFieldServer(fieldState(), [driver, office, owner, ...members]);
  const intake = memoryIntake(server);
  const [download] = await intake.download(COMPANY, driver.userId);
  const delivery = sealed(deliveryClaim(download!, 1, changes));
  // The delivery goes in first, so it is row 0 of the claims and the expense is row 1. Tests rely
  // on that order when they take `claims[0]` or compare lists from the inbox. `changes` reaches
  // the delivery alone.
  await intake.intake(COMPANY, driver.userId, delivery, "post");
  await intake.intake(COMPANY, driver.userId, sealed(expenseClaim(download!, 2)), "post");
  return { server, intake, download: download!, delivery };
}

/**
 * The order counts: the names of the calls that succeed are joined in this order and compared as
 * one text. Intake is asked with `result`, so it looks the report up and saves nothing.
 */
const OPERATIONS = {
  download: (intake) => intake.download(COMPANY, "token"),
  fates: (intake) => intake.fates(COMPANY, "token", ["trip-1"]),
  intake: (intake, wire) => intake.intake(COMPANY, "token", wire, "result"),
  inbox: (intake) => intake.inbox(COMPANY, "token"),
  review: (intake) => intake.review("token", reviewOf(), "result"),
  "delivery photo": (intake) => intake.openProof(COMPANY, "token", "report-1", photo(1).id),
  "expense photo": (intake) => intake.openProof(COMPANY, "token", "report-2", photo(2).id),
} satisfies Record<string, (intake: FieldIntake, wire: unknown) => Promise<unknown>>;

// The last column lists the calls that must succeed, and an empty one means that all seven are
// refused. Without the second factor (`aal1`), office staff keep what concerns deliveries and lose
// the photos of expenses, while an owner loses everything.
test.each<[string, ActorFacts, string]>([
  ["a driver without authenticator", driver, "download, fates, intake"],
  ["a driver with it", actor("driver"), "download, fates, intake"],
  ["office staff without it", actor("office", { aal: "aal1" }), "inbox, review, delivery photo"],
  ["office staff with it", office, "inbox, review, delivery photo, expense photo"],
  ["an owner without it", actor("owner", { aal: "aal1" }), ""],
  ["an owner with it", owner, "inbox, review, delivery photo, expense photo"],
  ["a member who left", actor("owner", { active: false }), ""],
  ["another company's owner", actor("owner", { companyId: "south" }), ""],
])("%s may do what their role and sign-in allow, and nothing else", async (_name, member, allowed) => {
  const { server, intake, delivery } = await reported();
  server.members.set("token", member);
  const done: string[] = [];
  for (const [name, operation] of Object.entries(OPERATIONS)) {
    // A refusal has to carry one of these two messages. A call that breaks for another reason
    // fails the test here, and does not pass as forbidden.
    await operation(intake, delivery).then(
      () => done.push(name),
      (error: Error) => expect(["forbidden", "mfa_required"]).toContain(error.message),
    );
  }
  expect(done.join(", ")).toBe(allowed);
  // The office is still registered under its own id beside `token`. Its inbox shows that none of
  // the calls added or removed a report, whoever made them.
  const rows = await intake.inbox(COMPANY, office.userId);
  expect(rows.map(({ claim }) => claim.kind)).toEqual(["delivery", "expense"]);
});

test("office staff without authenticator see deliveries alone", async () => {
  const { server, intake } = await reported();
  // Replacing the member under the same token is enough, since the intake looks its caller up anew
  // in each transaction.
  server.members.set(office.userId, { ...office, aal: "aal1" });
  const rows = await intake.inbox(COMPANY, office.userId);
  expect(rows.map(({ claim }) => claim.kind)).toEqual(["delivery"]);
  // The inbox leaves the expense out without a word, but asking for its photo by id is refused
  // with the reason.
  await expect(look(intake, office.userId, photo(2).id, "report-2")).rejects.toThrow("mfa_required");
});

/**
 * Calls that save stand beside questions and repetitions that don't. The download is one of the
 * latter, because `reported` has already fetched the same trip.
 */
const CALLS: Record<string, (intake: FieldIntake, server: MemoryFieldServer) => Promise<unknown>> = {
  "a download": (intake) => intake.download(COMPANY, driver.userId),
  "a question for fates": (intake) => intake.fates(COMPANY, driver.userId, ["trip-1"]),
  "an intake": (intake, { state }) =>
    intake.intake(COMPANY, driver.userId, sealed(expenseClaim(state.downloads[0]!, 3)), "post"),
  "a review": (intake) =>
    intake.review(owner.userId, reviewOf({ viewedPhotoIds: [], exceptionReason: "Seen" }), "post"),
  "a repeated intake": (intake, { state }) =>
    intake.intake(COMPANY, driver.userId, state.claims[0]!.wire, "post"),
  "a question for an intake": (intake, { state }) =>
    intake.intake(COMPANY, driver.userId, sealed(expenseClaim(state.downloads[0]!, 3)), "result"),
  "a question for a review": (intake) => intake.review(owner.userId, reviewOf(), "result"),
  "the inbox": (intake) => intake.inbox(COMPANY, owner.userId),
};

test.each(Object.entries(CALLS))(
  "%s serves its first caller alone, and only while they may",
  async (_name, call) => {
    // Without photos, the owner's exception is all that the review needs, so no viewing has to
    // come before it.
    const { server } = await reported({ evidence: [] });
    const before = server.state;
    // Two ways to lose the right to an answer: the caller is another user by now, or is no longer
    // an active member.
    for (const changes of [{ userId: "somebody" }, { active: false }]) {
      const intake = memoryIntake(handedOn(server, "seen", changes));
      await expect(call(intake, server)).rejects.toThrow("forbidden");
    }
    // The outcome is kept and not judged yet. Whether a refusal was due depends on whether this
    // call saves, which shows only when it runs undisturbed further down.
    const written = await call(memoryIntake(handedOn(server, "written")), server).catch(
      (error: Error) => error.message,
    );
    // A call that was refused after its write must leave the state as it was, so the write has to
    // go with its transaction.
    expect(server.state).toBe(before);
    await call(memoryIntake(server), server);
    // A call that saves must check its caller again after the write. Without that, this one would have gone through.
    if (server.state !== before) expect(written).toBe("forbidden");
  },
);

/**
 * A receiver of one blank is no receiver. The report is taken in all the same, and the gap counts
 * only when somebody wants to approve it.
 */
const noReceiver = {
  payload: {
    outcome: "delivered",
    receiver: " ",
    reason: "",
    actual: [
      { lineId: "line-1", quantity: "10" },
      { lineId: "line-2", quantity: "5" },
    ],
  },
} as Partial<FieldClaim>;
/**
 * A failed delivery that has a receiver and a photo needs no exception. Its approval ends the trip
 * as `failed`, where a delivered one ends as `confirmed`.
 */
const failed = {
  payload: { ...noReceiver.payload, outcome: "failed", receiver: "Guard", reason: "Gate closed" },
} as Partial<FieldClaim>;
const noPhotos = { evidence: [] } as Partial<FieldClaim>;

// After the changes to the report come the reviewer, the reason for an exception, and the expected
// trip state or refusal. Missing proof passes only with a reason in words from an owner: office
// staff are refused with a good reason, and the owner with a blank one.
test.each<[string, Partial<FieldClaim>, ActorFacts, string, string]>([
  ["a full report", {}, office, "", "confirmed"],
  ["a failed delivery", failed, office, "", "failed"],
  ["no photos", noPhotos, office, "", "Missing proof requires owner exception"],
  ["no receiver", noReceiver, owner, "", "Missing proof requires owner exception"],
  [
    "no photos, on the word of office staff",
    noPhotos,
    office,
    "Known site",
    "Owner approval for this report required",
  ],
  ["no photos, for no reason", noPhotos, owner, " ", "Invalid text"],
  ["no photos, on the owner's word", noPhotos, owner, "Known site", "confirmed"],
])("approving a report with %s", async (_name, changes, reviewer, exceptionReason, result) => {
  const { server, intake } = await reported(changes);
  // An empty list is truthy, so this picks out the reports set up without photos. For the others
  // the reviewer has to see photo 1 first, or the approval would be refused for that and not for
  // what the row is about.
  const viewedPhotoIds = changes.evidence ? [] : [photo(1).id];
  if (viewedPhotoIds.length > 0) await look(intake, reviewer.userId);
  const before = server.state;
  const review = intake.review(reviewer.userId, reviewOf({ viewedPhotoIds, exceptionReason }), "post");
  // The last column has two uses. A trip state means that the approval goes through, and other
  // text is the refusal to expect, after which nothing may have been saved.
  if (result !== "confirmed" && result !== "failed") {
    await expect(review).rejects.toThrow(result);
    expect(server.state).toBe(before);
    return;
  }
  await review;
  // With an empty reason this is an empty string, which the next check turns into null. That is
  // what the trip holds when it was approved without an exception.
  const exception = exceptionReason && { reportId: "report-1", ownerId: "owner-1", reason: exceptionReason };
  expect(server.state.trips[0]).toMatchObject({ state: result, exception: exception || null });
  expect(server.state.audit.at(-1)).toMatchObject({ kind: "delivery-approved", sourceId: "report-1" });
});

test("an approval names the report as it is, and every photo that its reviewer has seen", async () => {
  const colleague = actor("office", { userId: "office-2" });
  const { server, intake } = await reported({ evidence: [photo(1), photo(3)] }, [colleague]);
  const review = (overrides: Partial<DeliveryReview>, token = office.userId) =>
    intake.review(token, reviewOf({ viewedPhotoIds: [photo(1).id, photo(3).id], ...overrides }), "post");
  await look(intake, office.userId);
  // Photo 1 has been seen and photo 3 has not, so a review that names both is refused.
  await expect(review({})).rejects.toThrow("forbidden");
  await look(intake, office.userId, photo(3).id);
  // Viewings count for one person. The colleague has seen neither photo, although the office has
  // now seen both.
  await expect(review({}, colleague.userId)).rejects.toThrow("forbidden");
  // The list has to be exactly the photos of the report. One of the two is too few, and in the
  // next line the number is right but photo 4 is not part of the report.
  await expect(review({ viewedPhotoIds: [photo(1).id] })).rejects.toThrow("forbidden");
  await expect(review({ viewedPhotoIds: [photo(1).id, photo(4).id] })).rejects.toThrow("forbidden");
  // The report is still at version 1, so a review of version 2 is a conflict: the reviewer has the
  // right, but judges something else than what is stored.
  await expect(review({ expectedVersion: 2 })).rejects.toThrow("conflict");
  await expect(review({ claimId: "report-2" })).rejects.toThrow("conflict");
  // The cast lets in a value that the type rules out. The pattern below is anchored because
  // `toThrow` with a plain text would accept any message that contains it.
  const unknownMode = "put" as SendMode;
  await expect(intake.review(office.userId, reviewOf(), unknownMode)).rejects.toThrow(/^invalid$/);

  // Clearing ends links that are open as well as viewings that are done. This link is from before,
  // so it can't be marked as loaded any more, and both photos have to be viewed again.
  const before = await intake.openProof(COMPANY, office.userId, "report-1", photo(1).id);
  intake.clearProofReads();
  await expect(before.loaded()).rejects.toThrow("forbidden");
  await expect(review({})).rejects.toThrow("forbidden");
  await look(intake, office.userId);
  await look(intake, office.userId, photo(3).id);
  const approved = await review({});
  // Taken right after the approval, so that the comparison below covers the repetition and the
  // three refusals.
  const { state } = server;
  // The same review sent again gets the same result. It is a conflict once the reason differs,
  // another person sends it, or a new request id comes for the approved report, even with version
  // 2.
  expect(await review({})).toEqual(approved);
  await expect(review({ exceptionReason: "x" })).rejects.toThrow("conflict");
  await expect(review({}, colleague.userId)).rejects.toThrow("conflict");
  await expect(review({ requestId: "review-2", expectedVersion: 2 })).rejects.toThrow("conflict");
  expect(server.state).toBe(state);
  // Photos of an approved report can still be opened.
  await look(intake, colleague.userId);
});

test("a driver takes along the day that a trip is planned for, and the office sees its present day", async () => {
  const server = createMemoryFieldServer(
    { ...fieldState(), schedules: [{ tripId: "trip-1", version: 1, workDate: "2027-03-02" }] },
    [driver, office],
  );
  const intake = memoryIntake(server);
  const [download] = await intake.download(COMPANY, driver.userId);
  expect(download).toMatchObject({ protocol: 2, workDate: "2027-03-02" });
  await intake.intake(COMPANY, driver.userId, sealed(deliveryClaim(download!)), "post");
  // The office moves the trip by a day after the report came in. The row keeps the day that the
  // driver was shown, and takes the present one from the schedules beside it.
  server.state = { ...server.state, schedules: [{ tripId: "trip-1", version: 2, workDate: "2027-03-03" }] };
  expect(await intake.inbox(COMPANY, office.userId)).toMatchObject([
    { download: { workDate: "2027-03-02" }, currentWorkDate: "2027-03-03" },
  ]);
  // The schedules now leave out trip-1. Inbox and download both refuse the whole answer, and don't
  // show the trip without its day.
  server.state = { ...server.state, schedules: [{ tripId: "trip-9", version: 1, workDate: null }] };
  await expect(intake.inbox(COMPANY, office.userId)).rejects.toThrow("unavailable");
  await expect(intake.download(COMPANY, driver.userId)).rejects.toThrow("unavailable");
});

test("the office learns what became of a trip whose driver had reported before", async () => {
  const { server, intake } = await reported();
  const [trip] = server.state.trips;
  // Writes the trip and its assignment version, then reads what both reports say about it. Each
  // reading starts from the trip as it was first read, so the changes don't add up.
  const read = async (changes: Partial<Trip>, version: number) => {
    const trips = [{ ...trip!, ...changes }];
    server.state = { ...server.state, trips, assignments: [{ tripId: trip!.id, version }] };
    return (await intake.inbox(COMPANY, office.userId)).map(({ tripSince }) => tripSince);
  };
  // Both reports answer version 1. While driver and state stay the same, the version alone tells
  // what happened: at 1 nothing did, and at 3 the trip was taken back and given to the same driver
  // again.
  expect(await read({}, 1)).toEqual([undefined, undefined]);
  expect(await read({ state: "cancelled" }, 1)).toEqual(["cancelled", "cancelled"]);
  expect(await read({ driverId: null }, 2)).toEqual(["unassigned", "unassigned"]);
  expect(await read({ driverId: "driver-2" }, 2)).toEqual(["given-to-another", "given-to-another"]);
  expect(await read({}, 3)).toEqual(["assigned-anew", "assigned-anew"]);
});

test("a report whose trip has changed is seen to once, and no other one is", async () => {
  const { server, intake } = await reported();
  const seeTo = (sourceId: string, { userId } = office) => intake.seeTo(COMPANY, userId, sourceId);
  // The trip is as the report left it, so there is nothing yet that the office could note as
  // settled.
  await expect(seeTo("report-2")).rejects.toThrow("conflict");
  const trips = server.state.trips.map((trip) => ({ ...trip, state: "cancelled" as const }));
  server.state = { ...server.state, trips };
  await expect(seeTo("report-9")).rejects.toThrow("conflict");
  await expect(seeTo("report-2", driver)).rejects.toThrow("forbidden");
  // Report-2 is an expense, which a member without the second factor doesn't find in the inbox.
  // They get a conflict, as for report-9, which isn't there.
  server.members.set("unverified", { ...office, aal: "aal1" });
  await expect(seeTo("report-2", { ...office, userId: "unverified" })).rejects.toThrow("conflict");

  await seeTo("report-2");
  const { revision } = server.state;
  // A second note, here by somebody else, saves nothing: the revision stays the same.
  await seeTo("report-2", owner);
  expect(server.state.revision).toBe(revision);
  const rows = await intake.inbox(COMPANY, office.userId);
  expect(rows.map(({ seenToAt }) => seenToAt !== undefined)).toEqual([false, true]);
});

test("a driver learns why a trip has gone, also after a late report on an earlier assignment of it", async () => {
  const server = createMemoryFieldServer(fieldState(), [driver]);
  const intake = memoryIntake(server);
  await intake.download(COMPANY, driver.userId);
  // The second reading repeats the form of the first under a receipt id of its own. The server
  // stores such a repetition only when a report answers it.
  const [early] = await intake.download(COMPANY, driver.userId);
  const [trip] = server.state.trips;
  const become = (changes: Partial<Trip>, version: number) => {
    const trips = [{ ...trip!, ...changes }];
    server.state = { ...server.state, trips, assignments: [{ tripId: trip!.id, version }] };
  };
  become({}, 3);
  await intake.download(COMPANY, driver.userId);
  // Answering the early form brings an older version of the assignment into the stored downloads
  // late. The trip must still be measured by version 3, the last that the driver was handed: 3
  // against 3 gives null, where the older version would make the trip look assigned anew.
  await intake.intake(COMPANY, driver.userId, sealed(expenseClaim(early!, 1)), "post");

  const fate = async (changes: Partial<Trip>, version: number) => {
    become(changes, version);
    return (await intake.fates(COMPANY, driver.userId, [trip!.id]))[0]!.since;
  };
  // A reported trip is no longer handed out, but nobody took it from the driver, hence null.
  expect(await fate({ state: "reported" }, 3)).toBeNull();
  expect(await fate({ state: "cancelled" }, 3)).toBe("cancelled");
  expect(await fate({ driverId: null }, 4)).toBe("unassigned");
  expect(await fate({ driverId: "driver-2" }, 4)).toBe("given-to-another");
});

test.each([
  ["draft", "assignment_changed"],
  ["assigned", "needs_review"],
  ["reported", "needs_review"],
  ["confirmed", "needs_review"],
  ["failed", "needs_review"],
  ["cancelled", "assignment_changed"],
] as const)("money spent on a trip that is %s by now is taken in as %s", async (state, review) => {
  const { server, intake, download } = await reported();
  // Expenses are matched to the trip in every state but draft and cancelled. A delivery would need
  // the trip to be still assigned.
  server.state = { ...server.state, trips: server.state.trips.map((trip) => ({ ...trip, state })) };
  const reply = intake.intake(COMPANY, driver.userId, sealed(expenseClaim(download, 3)), "post");
  await expect(reply).resolves.toMatchObject({ receipt: { review } });
});

test("a report is taken in under its own ids alone, and only as it was sealed", async () => {
  const other = actor("driver", { userId: "driver-2" });
  const { server, intake, download } = await reported({}, [other]);
  // A second driver with a trip of their own, so that ids and downloads of the two can be mixed up
  // below.
  const theirs = { ...assignedTrip({ id: "trip-2" }), driverId: other.userId };
  server.state = {
    ...server.state,
    trips: [...server.state.trips, theirs],
    assignments: [...server.state.assignments, { tripId: theirs.id, version: 1 }],
  };
  const [otherDownload] = await intake.download(COMPANY, other.userId);
  const { state } = server;
  const post = (body: unknown, token = driver.userId) => intake.intake(COMPANY, token, body, "post");
  // The source id is that of the stored expense, but the request id is new. The search by request
  // finds nothing, and the conflict comes from the source id.
  const again = { ...expenseClaim(download, 2), requestId: "request-3" };
  await expect(post(sealed(again))).rejects.toThrow("conflict");
  // Here the request id is found, but the stored report has another author. In the next line the
  // ids are free and the download belongs to the other driver, which is forbidden and no conflict.
  await expect(post(sealed(expenseClaim(otherDownload!, 2)), other.userId)).rejects.toThrow("conflict");
  await expect(post(sealed(expenseClaim(otherDownload!, 3)))).rejects.toThrow("forbidden");

  const wire = sealed(expenseClaim(download, 3));
  // Blanks take this report far beyond twice the length of its content. Its hash is computed anew
  // below, so that a wrong hash can't be the reason for the refusal.
  const padded = wire.bytes.padEnd(64_000);
  // These get further one by one: no record, no text in `bytes`, a text that holds no object, an
  // object without `downloadId`, and finally two with far too many blanks.
  const bodies = [
    null,
    [],
    {},
    { bytes: 1 },
    { bytes: "[]" },
    { bytes: "{}" },
    { ...wire, bytes: " ".repeat(64_001) },
    { ...wire, bytes: padded, sha256: sha256(padded) },
  ];
  for (const body of bodies) await expect(post(body)).rejects.toThrow(/^invalid$/);
  await expect(intake.intake(COMPANY, driver.userId, wire, "put" as SendMode)).rejects.toThrow("invalid");
  expect(server.state).toBe(state);
  // The same report is taken in when its text has spaces.
  const spaced = JSON.stringify(JSON.parse(wire.bytes), null, 1);
  // An indent of one adds few enough characters to stay within twice the compact length. The hash
  // is that of the spaced text, since it covers the bytes as sent.
  expect(await post({ ...wire, bytes: spaced, sha256: sha256(spaced) })).toMatchObject({
    status: "received",
  });
});

test("only photos of reports that are there can be opened", async () => {
  const { server, intake } = await reported();
  // Photo 2 exists, but under report-2. Asked for under report-1, it is refused in the same way as
  // a photo of a report that isn't there.
  await expect(look(intake, office.userId, photo(2).id)).rejects.toThrow("forbidden");
  await expect(look(intake, office.userId, photo(1).id, "report-9")).rejects.toThrow("forbidden");
  // The link is given while the report is still there. `loaded` looks again, so a report that went
  // in between makes it a conflict.
  const link = await intake.openProof(COMPANY, office.userId, "report-1", photo(1).id);
  server.state = { ...server.state, claims: [] };
  await expect(link.loaded()).rejects.toThrow("conflict");
});

test("a full server refuses what it cannot hold, and still shows what it does", async () => {
  const { server, download } = await reported();
  // Makes a new intake over the same server, with limits set close to what the state holds.
  const limited = (limits: object) => memoryIntake(server, { limits: { ...SAMPLE_FIELD_LIMITS, ...limits } });
  const wire = sealed(expenseClaim(download, 3));
  const { state } = server;
  // Two reports are stored. A limit of 2 has no room for a third, but the inbox still shows both.
  // With a limit of 1 the state itself is over, and the inbox refuses as a whole where it could
  // have shown a part.
  await expect(limited({ claims: 2 }).intake(COMPANY, driver.userId, wire, "post")).rejects.toThrow(
    CompanyFull,
  );
  await expect(limited({ claims: 2 }).inbox(COMPANY, office.userId)).resolves.toHaveLength(2);
  await expect(limited({ claims: 1 }).inbox(COMPANY, office.userId)).rejects.toThrow("unavailable");

  // Two trips need new forms, and one download is stored already, which both reports answer. That
  // makes 1 + 2 = 3, so a limit of 3 holds them and a limit of 2 does not. Two trips are also too
  // many for a driver who may have one.
  const trips = ["trip-2", "trip-3"].map((id) => assignedTrip({ id }));
  server.state = { ...state, trips, assignments: trips.map(({ id }) => ({ tripId: id, version: 1 })) };
  const full = server.state;
  await expect(limited({ downloadsPerDriver: 1 }).download(COMPANY, driver.userId)).rejects.toThrow(
    "unavailable",
  );
  await expect(limited({ downloads: 2 }).download(COMPANY, driver.userId)).rejects.toThrow("unavailable");
  expect(server.state).toBe(full);
  await expect(
    limited({ downloads: 3, downloadsPerDriver: 2 }).download(COMPANY, driver.userId),
  ).resolves.toHaveLength(2);
  // A form carries the version of its assignment, against which a later report is compared. A trip
  // without a version therefore can't be handed out.
  server.state = { ...full, assignments: [] };
  await expect(limited({}).download(COMPANY, driver.userId)).rejects.toThrow("unavailable");
});

test("a driver learns what became of the trips that they were handed, and of no others", async () => {
  const other = actor("driver", { userId: "driver-2" });
  const server = createMemoryFieldServer(fieldState(), [driver, other]);
  const intake = memoryIntake(server);
  const plan = (change: OfficeChange) => void (server.state = { ...server.state, ...change(server.state) });
  for (const id of ["given", "cancelled", "kept"]) plan(planTrip(id, driver.userId));
  plan(planTrip("of-another", other.userId));
  // This has to come between the planning and the changes, because it records which trips the
  // driver was handed. The fates below are told by that record.
  await intake.download(COMPANY, driver.userId);
  plan(giveTrip("given", other.userId));
  for (const id of ["cancelled", "of-another"]) plan(cancelTrip(id));
  // The trip of another driver gives null although it was cancelled, because this driver never had
  // it. An id without a trip gives `unassigned`.
  const tripIds = ["given", "cancelled", "kept", "of-another", "never planned"];
  const fates = await intake.fates(COMPANY, driver.userId, tripIds);
  expect(fates.map(({ since }) => since)).toEqual([
    "given-to-another",
    "cancelled",
    null,
    null,
    "unassigned",
  ]);
});

test("reading trips all day stores nothing while nothing is new, and a report can answer each reading", async () => {
  const other = actor("driver", { userId: "driver-2" });
  const server = createMemoryFieldServer(fieldState(), [driver, other, office]);
  const intake = memoryIntake(server);
  const read = async () => (await intake.download(COMPANY, driver.userId))[0]!;
  const report = (answered: FieldDownload, n: number, author = driver) =>
    intake.intake(COMPANY, author.userId, sealed(expenseClaim(answered, n)), "post");

  const first = await read();
  const { state } = server;
  const readings = [first];
  for (let n = 0; n < 150; n += 1) readings.push(await read());
  // After 151 readings the state is still the same object, although each reading has a receipt id
  // of its own.
  expect(server.state).toBe(state);
  expect(new Set(readings.map(({ receiptId }) => receiptId)).size).toBe(readings.length);
  const last = readings.at(-1)!;
  expect(last).toEqual({ ...first, receiptId: last.receiptId, downloadedAt: last.downloadedAt });
  expect(last.downloadedAt > first.downloadedAt).toBe(true);

  // A new work day makes the form differ, so the next reading is stored beside the first one.
  server.state = { ...state, schedules: [{ tripId: "trip-1", version: 1, workDate: "2027-03-02" }] };
  const changed = await read();
  expect(server.state.downloads).toEqual([first, changed]);
  // The first stored form with three of its repetitions, then the changed form with one
  // repetition.
  const answered = [first, readings[1]!, readings[99]!, last, changed, await read()];
  for (const [n, reading] of answered.entries()) {
    expect(await report(reading, n + 1)).toMatchObject({ receipt: { review: "needs_review" } });
  }
  const inbox = await intake.inbox(COMPANY, office.userId);
  // Just two forms were stored before the reports came in. Each row still shows the very reading
  // that its report answers, with that reading's id and time.
  expect(inbox.map(({ download }) => download)).toEqual(answered);

  // This reading was never stored, and yet it belongs to the driver who made it: another one can't
  // answer it.
  await expect(report(readings[2]!, 100, other)).rejects.toThrow("forbidden");
  // Replaces what stands before the first underscore by an id that was never handed out. The
  // server can't trace this reading to any form, nor does it accept one whose site name was
  // altered, as the last line shows.
  const another = { ...last, receiptId: last.receiptId.replace(/^[^_]+/, uuid(999)) };
  await expect(report(another, 101)).rejects.toThrow("conflict");
  await expect(report({ ...last, siteName: "Elsewhere" }, 102)).rejects.toThrow("conflict");
});

test("a server full of changed trips forgets the oldest forms, and takes in what a phone kept all the while", async () => {
  const away = actor("driver", { userId: "driver-2" });
  const server = createMemoryFieldServer(fieldState(), [driver, away]);
  // There is room for 80 forms. The loops below ask for 29 × 5 = 145 new ones, and one more
  // belongs to the driver who is away.
  const intake = memoryIntake(server, { limits: { ...SAMPLE_FIELD_LIMITS, downloads: 80 } });
  /** Gives the driver this trip. The one before is confirmed. */
  function assign(tripId: string, driverId: string) {
    const { state } = server;
    const trips = state.trips.map((trip) =>
      trip.driverId === driverId ? { ...trip, state: "confirmed" as const } : trip,
    );
    server.state = {
      ...state,
      trips: [...trips, { ...assignedTrip({ id: tripId }), driverId }],
      assignments: [...state.assignments, { tripId, version: 1 }],
    };
  }
  /** The office takes the trip back, and gives it to the same driver again. */
  function assignAnew(tripId: string) {
    const assignments = server.state.assignments.map((assignment) =>
      assignment.tripId === tripId ? { tripId, version: assignment.version + 1 } : assignment,
    );
    server.state = { ...server.state, assignments };
  }
  const report = (author: ActorFacts, answered: FieldDownload, n: number) =>
    intake.intake(COMPANY, author.userId, sealed(expenseClaim(answered, n)), "post");

  assign("trip-far", away.userId);
  const [kept] = await intake.download(COMPANY, away.userId);
  const forms: FieldDownload[] = [];
  for (let n = 2; n <= 30; n += 1) {
    assign(`trip-${n}`, driver.userId);
    for (let times = 0; times < 5; times += 1) {
      // Raises the version before each reading. Without that the reading would be a repetition,
      // and nothing would be stored.
      assignAnew(`trip-${n}`);
      forms.push(...(await intake.download(COMPANY, driver.userId)));
    }
  }
  expect(server.state.downloads).toHaveLength(80);
  // The oldest form is forgotten, which is a conflict and not `forbidden`. The newest can still be
  // answered.
  await expect(report(driver, forms[0]!, 97)).rejects.toThrow("conflict");
  expect(await report(driver, forms.at(-1)!, 98)).toMatchObject({ receipt: { review: "needs_review" } });
  // A phone always reads its trips before it sends anything.
  assignAnew("trip-far");
  await intake.download(COMPANY, away.userId);
  // The form kept on the phone has outlived the 145 others and also the reading just made. It is
  // for an earlier version than the trip now has, so the report is taken in but no longer matched
  // to the trip.
  expect(await report(away, kept!, 99)).toMatchObject({ receipt: { review: "assignment_changed" } });
});

/*
 * Hands a driver's trips out as downloads, takes sealed reports on them in, and shows those to the
 * office, with everything lasting kept in the state of `server`. Downloads, fates, intakes and the
 * inbox run in transactions that find out who is calling, work on the state as it is then, and
 * check the caller again before they answer. A posted report goes through `checkHostedPhotos`,
 * `locate` and `takeIn` in that order, and one whose request id is known gets its stored receipt
 * back. Approvals use `requireProof`, which relies on the viewings that opened photos leave in
 * `proofReads`.
 */
import { parsedJson } from "../basics/json";
import { deepFreeze, isRecord } from "../basics/records";
import { isTextUpTo } from "../basics/texts";
import { canonicalCopy } from "../money-book/canonical-json";
import type { ActorFacts } from "../money-book/model/snapshots";
import { reportDelivery } from "../trips/rules";
import type { Trip } from "../trips/trip";
import { createSeeingTo, seenToTimes, tripSince, type TripSince } from "./changed-reports";
import { json, sendMode, type Digest, type SendMode } from "./checks";
import { LONGEST_WIRE, parseArrivedClaim, parseWire, type FieldClaim, type FieldWire } from "./claim";
import { createDeliveryApproval } from "./delivery-approval";
import { scheduleOf } from "./dispatch/work-dates";
import { downloadFromTrip, parseDownload, type FieldDownload } from "./download";
import { AlreadyReported, CompanyFull, ensure, FieldError } from "./field-error";
import { createHostedProofReads, verifiedEvidence } from "./hosted/hosted-proof-reads";
import { SAMPLE_FIELD_LIMITS, type FieldLimits } from "./limits";
import { callerOf } from "./member-caller";
import { createProofReads, type ProofLink, type ProofReads } from "./proof-reads";
import { parseReceipt, type FieldReceipt, type IntakeReply } from "./receipt";
import type { DeliveryReview, ReviewResult } from "./review-messages";
import type {
  EvidenceCheck,
  FieldServer,
  FieldServerTransaction,
  ReadProof,
  StorageEvidence,
  VerifyEvidence,
} from "./server-ports";
import { assignmentVersion, schedulesOf, withTrip, type FieldClaimRow, type FieldState } from "./state";
import {
  downloadsToKeep,
  handedOut,
  isRepetition,
  lastOfTrip,
  repeatedWherePossible,
  withAnswered,
} from "./stored-downloads";

/** A stored report as the office reads it. */
export interface FieldInboxRow extends FieldClaimRow {
  download: FieldDownload;
  /**
   * The day in the schedules now. It may differ from the one in `download`, which is what the
   * driver was shown.
   */
  currentWorkDate: string | null;
  /** Only when the report answers an assignment that its trip no longer has. */
  tripSince?: TripSince;
  /** Only when the office has noted that nothing is left to do for a report that can't be approved. */
  seenToAt?: string;
}

/** Why a driver no longer has a trip that was on their phone. Null when it was not taken from them. */
export interface TripFate {
  readonly tripId: string;
  readonly since: TripSince | null;
}

/** The server's side of a driver's day: trips go out, reports come in, the office approves them. */
export interface FieldIntake {
  openProof(companyId: string, token: string, sourceId: string, photoId: string): Promise<ProofLink>;
  /**
   * Also ends links that are still open: their `loaded` is refused afterwards.
   */
  clearProofReads(): void;
  /**
   * Trips without news come back under new receipt ids, and nothing is saved for them.
   */
  download(companyId: string, token: string): Promise<readonly FieldDownload[]>;
  /** Tells a driver why these trips are gone from their list. */
  fates(companyId: string, token: string, tripIds: readonly string[]): Promise<readonly TripFate[]>;
  /**
   * With `post` a new report is saved. With `result` it is only looked up, and an unknown one
   * gives `not_found`. Either way a known report gives the receipt of its first arrival.
   */
  intake(companyId: string, token: string, body: unknown, mode: SendMode): Promise<IntakeReply>;
  inbox(companyId: string, token: string): Promise<readonly FieldInboxRow[]>;
  review(token: string, review: DeliveryReview, mode: SendMode): Promise<ReviewResult>;
  /** Notes that nothing is left to do for a report that can't be approved. */
  seeTo(companyId: string, token: string, sourceId: string): Promise<void>;
}

/**
 * With `hosted`, photos are in hosted storage. Without it they are files, which `verify` checks and `readProof`
 * opens.
 */
export function createFieldIntake(
  server: FieldServer,
  digest: Digest,
  verify: VerifyEvidence,
  newId: () => string,
  readProof: ReadProof,
  hosted?: StorageEvidence,
  limits: FieldLimits = SAMPLE_FIELD_LIMITS,
): FieldIntake {
  // The two kinds differ in what they offer. `check` and `record` are called only where they
  // exist, and without `record` the photos go to `verify`.
  const proofReads: ProofReads = hosted
    ? createHostedProofReads(server, hosted)
    : createProofReads(server, readProof);

  // Turns an unknown body into a claim of this caller. The download id is read from the raw text
  // first, because `parseWire` needs the download to read the rest. `first` is the stored report
  // with the same request id, if there is one.
  async function locate(transaction: FieldServerTransaction, companyId: string, body: unknown) {
    const caller = await callerOf(transaction, companyId, false);
    ensure(isRecord(body));
    const { bytes } = body;
    // The length is tested before the text is parsed, so that an overlong one costs no parsing.
    ensure(isTextUpTo(bytes, LONGEST_WIRE));
    const content: unknown = JSON.parse(bytes);
    ensure(isRecord(content) && Object.hasOwn(content, "downloadId"));
    const { userId } = caller.actor;
    // Finds repeated readings too, which are not stored themselves, as long as the form that they
    // repeat still is.
    const stored = handedOut(transaction.state.downloads, String(content["downloadId"]));
    // The server has forgotten this download. Phones take "forbidden" for a refusal of their sign-in, and would
    // be locked by each try.
    ensure(stored, "conflict");
    ensure(stored.userId === userId, "forbidden");
    const download = parseDownload(stored, caller.actor);
    const { wire, claim } = await parseWire(body, download, digest);
    const first = transaction.state.claims.find((row) => row.claim.requestId === claim.requestId);
    return { caller, download, wire, claim, first };
  }

  /** Hosted photos are tested before the report is taken in, and outside every transaction. */
  async function checkHostedPhotos(companyId: string, token: string, body: unknown) {
    if (!proofReads.check || saysNoPhotos(body)) return undefined;
    // Finds out whether the photos have to be tested at all. A repetition, a conflict or a full
    // company ends here, before the storage is asked.
    const found = await server.transaction(companyId, token, async (transaction) => {
      const { caller, download, wire, claim, first } = await locate(transaction, companyId, body);
      if (first || claim.evidence.length === 0) return null;
      // `takeIn` makes these two tests again, because other reports may arrive while the photos
      // are being tested.
      requireNewReport(transaction.state, claim, wire, download);
      requireRoom(transaction.state, limits);
      await caller.recheck();
      return { actor: caller.actor, claim, wire };
    });
    return found ? proofReads.check(found.actor, found.claim, found.wire) : undefined;
  }

  async function takeIn(
    transaction: FieldServerTransaction,
    { caller, download, wire, claim }: Awaited<ReturnType<typeof locate>>,
    check: EvidenceCheck | undefined,
  ): Promise<FieldReceipt> {
    const { state } = transaction;
    const { actor } = caller;
    requireNewReport(state, claim, wire, download);
    // Neither call's result is looked at, so a photo is refused by throwing. This has to happen
    // before the trip is changed below, as `reported` marks the photos as verified.
    if (proofReads.record) await proofReads.record(transaction, actor, claim, wire, check);
    else await verify(actor, claim.sourceId, claim.evidence);
    await caller.recheck();

    const trip = currentTrip(state, actor, claim, download);
    // A delivery moves its trip on only while it answers the current assignment. A late one is
    // still taken in, with the trips left as they are. Expenses never change a trip.
    const trips =
      trip && claim.kind === "delivery" ? withTrip(state, reported(trip, actor, claim)) : state.trips;
    // One reading of the clock serves the test of the claim, the receipt and the audit entry, so
    // the three agree.
    const receivedAt = transaction.now();
    requireEnterable(claim, download, receivedAt);
    // `parseReceipt` also reads the stored receipt when the report is sent again, so what is saved
    // here has already passed it once.
    const receipt = parseReceipt(
      {
        protocol: 1,
        companyId: claim.companyId,
        userId: actor.userId,
        requestId: claim.requestId,
        sourceId: claim.sourceId,
        kind: claim.kind,
        sha256: wire.sha256,
        receivedAt,
        review: trip ? "needs_review" : "assignment_changed",
        reviewVersion: 1,
      },
      claim,
      wire,
      actor,
    );
    requireRoom(state, limits);
    await caller.recheck();
    // Trip, download, claim and audit entry go into one save, so none of them can be there without
    // the others. `withAnswered` sees to it that the answered reading is stored, even if it was a
    // repetition: the inbox looks it up by its id.
    await transaction.save({
      ...state,
      revision: state.revision + 1,
      trips,
      downloads: withAnswered(state.downloads, download),
      claims: [...state.claims, { wire, claim, receipt, authorId: actor.userId }],
      audit: [
        ...state.audit,
        { actorId: actor.userId, kind: "field-intake", sourceId: claim.sourceId, at: receivedAt },
      ],
    });
    // Whoever lost their right during the save gets no receipt, and the refusal undoes the save
    // with the transaction.
    await caller.recheck();
    return receipt;
  }

  // The photos are tested in the name of the author who sent them, and the viewing in the name of
  // the reviewer. Both have to pass.
  async function requireProof(transaction: FieldServerTransaction, reviewer: ActorFacts, row: FieldClaimRow) {
    const { claim, wire, authorId } = row;
    const author = { companyId: claim.companyId, userId: authorId };
    const context = { rows: transaction.evidence, wireSha256: wire.sha256 };
    await (hosted ? verifiedEvidence : verify)(author, claim.sourceId, claim.evidence, context);
    await proofReads.requireViewed(reviewer, row, transaction.evidence, transaction.now());
  }

  return {
    openProof: proofReads.open,
    clearProofReads: proofReads.clear,

    download: (companyId, token) =>
      server.transaction(companyId, token, async (transaction) => {
        const { state } = transaction;
        const { actor, recheck } = await callerOf(transaction, companyId, false);
        const trips = state.trips.filter(
          (trip) => trip.state === "assigned" && trip.driverId === actor.userId,
        );
        // Too many trips give no answer at all. A shortened list would look as if the others had
        // been taken away.
        ensure(trips.length <= limits.downloadsPerDriver, "unavailable");
        const schedules = schedulesOf(state);
        // Every trip is first made into a new form with its own id. Those that say the same as a
        // stored form are then turned into repetitions of it.
        const asNew = trips.map((trip) => {
          const version = assignmentVersion(state, trip.id);
          ensure(version, "unavailable");
          const { workDate } = scheduleOf(schedules, trip.id);
          return downloadFromTrip(trip, actor, newId(), transaction.now(), version, workDate);
        });
        const downloads = repeatedWherePossible(state.downloads, asNew);
        const added = downloads.filter((download) => !isRepetition(download));
        await recheck();
        // A reading without news must not save, or each look at the list would raise the revision
        // and use up room for forms.
        if (added.length === 0) return downloads;
        // The driver gets `downloads`, while `kept` is what the server goes on storing. Older
        // forms may drop out of it to keep within the limit.
        const kept = downloadsToKeep(state, added, limits.downloads);
        await transaction.save({ ...state, revision: state.revision + 1, downloads: kept });
        await recheck();
        return downloads;
      }),

    fates: (companyId, token, tripIds) =>
      server.transaction(companyId, token, async (transaction) => {
        const { state } = transaction;
        const { actor, recheck } = await callerOf(transaction, companyId, false);
        ensure(Array.isArray(tripIds) && tripIds.length <= limits.downloadsPerDriver);
        const fates = tripIds.map((tripId: string): TripFate => {
          // The last form of this trip that this very driver was handed. Without one the answer is
          // null, whatever became of the trip.
          const handed = lastOfTrip(state.downloads, { tripId, userId: actor.userId });
          const trip = state.trips.find(({ id }) => id === tripId);
          // A server that was restored from a backup may have lost the trip.
          if (!trip) return { tripId, since: "unassigned" };
          if (!handed) return { tripId, since: null };
          // A driver who was handed version 1 and still has the trip at version 3 is told
          // `assigned-anew`, since it was taken back in between.
          const isSameAssignment = assignmentVersion(state, tripId) === handed.assignmentVersion;
          return { tripId, since: tripSince(trip, actor.userId, isSameAssignment) ?? null };
        });
        await recheck();
        return fates;
      }),

    async intake(companyId, token, body, mode) {
      sendMode(mode);
      // Photos are tested only for a report that may be saved. A question for the result leaves
      // them alone.
      const check = mode === "post" ? await checkHostedPhotos(companyId, token, body) : undefined;
      return server.transaction<IntakeReply>(companyId, token, async (transaction) => {
        // Reads the body anew, as caller and state may have changed since the photos were tested.
        const located = await locate(transaction, companyId, body);
        const { caller, wire, claim, first } = located;
        // A phone that missed the reply can send again: the same author, text and hash get the
        // first receipt, and any difference is a conflict. This comes before the test for room, so
        // a full company still confirms what it holds.
        if (first) {
          ensure(
            first.authorId === caller.actor.userId &&
              first.wire.bytes === wire.bytes &&
              first.wire.sha256 === wire.sha256,
            "conflict",
          );
          await caller.recheck();
          return { status: "received", receipt: parseReceipt(first.receipt, claim, wire, caller.actor) };
        }
        if (mode === "result") {
          await caller.recheck();
          return { status: "not_found" };
        }
        return { status: "received", receipt: await takeIn(transaction, located, check) };
      });
    },

    review: createDeliveryApproval(server, requireProof),
    seeTo: createSeeingTo(server),

    inbox: (companyId, token) =>
      server.transaction(companyId, token, async (transaction) => {
        const { state } = transaction;
        const { actor, recheck } = await callerOf(transaction, companyId, "field");
        // Intake stops at exactly this number, so a full company still gets its inbox and only one
        // beyond the limit does not.
        ensure(state.claims.length <= limits.claims, "unavailable");
        const schedules = schedulesOf(state);
        // These maps keep the work linear. Searching the lists for each report would multiply
        // their lengths by the number of reports.
        const downloadsById = new Map(state.downloads.map((download) => [download.receiptId, download]));
        const tripsById = new Map(state.trips.map((trip) => [trip.id, trip]));
        const versionsById = new Map(state.assignments.map(({ tripId, version }) => [tripId, version]));
        const seenTo = seenToTimes(state);
        // Without the second factor, expenses are left out and the deliveries are still shown.
        const rows = state.claims
          .filter((row) => actor.aal === "aal2" || row.claim.kind === "delivery")
          .map((row): FieldInboxRow => {
            // One report without its download makes the whole inbox unavailable, which is why
            // answered downloads must stay in the state.
            const download = downloadsById.get(row.claim.downloadId);
            ensure(download, "unavailable");
            const { tripId } = download;
            const { workDate: currentWorkDate } = scheduleOf(schedules, tripId);
            const isSameAssignment = versionsById.get(tripId) === download.assignmentVersion;
            const since = tripSince(tripsById.get(tripId), row.authorId, isSameAssignment);
            const seenToAt = seenTo.get(row.claim.sourceId);
            // Spreading `undefined` adds nothing, so the two optional fields are absent when they
            // don't apply.
            return {
              ...row,
              download,
              currentWorkDate,
              ...(since && { tripSince: since }),
              ...(seenToAt && { seenToAt }),
            };
          });
        await recheck();
        return deepFreeze(canonicalCopy(rows));
      }),
  };
}

/** Whether a report has no photos. False if it can't be read: `locate` then refuses it. */
function saysNoPhotos(body: unknown): boolean {
  const claim = isRecord(body) ? parsedJson(String(body["bytes"])) : undefined;
  return isRecord(claim) && Array.isArray(claim["evidence"]) && claim["evidence"].length === 0;
}

/** One report per source id, and one delivery report per trip and assignment, from whichever driver. */
function requireNewReport(
  state: FieldState,
  claim: FieldClaim,
  wire: FieldWire,
  download: FieldDownload,
): void {
  // Every operation reads all of the company's reports: one that is blown up with blanks would slow down
  // everybody, for good.
  ensure(wire.bytes.length <= 2 * json(claim).length);
  // The source id stands for the report itself. Sent under a new request id, a known report is a
  // conflict and not a repetition.
  ensure(!state.claims.some((row) => row.claim.sourceId === claim.sourceId), "conflict");
  if (claim.kind !== "delivery") return;
  // One assignment can have several downloads, through repeated readings or a changed work day.
  // Comparing download ids would let a second delivery through: if version 1 of a trip was read
  // twice and the first reading is answered, the second one counts as reported too.
  const sameAssignment = new Set(
    state.downloads
      .filter(
        (other) => other.tripId === download.tripId && other.assignmentVersion === download.assignmentVersion,
      )
      .map((other) => other.receiptId),
  );
  const isReported = state.claims.some(
    (row) => row.claim.kind === "delivery" && sameAssignment.has(row.claim.downloadId),
  );
  if (isReported) throw new AlreadyReported();
}

function requireRoom({ claims }: FieldState, limits: FieldLimits): void {
  // With a limit of 2 and two reports stored, 2 >= 2 refuses the third.
  if (claims.length >= limits.claims) throw new CompanyFull();
}

/** Phones refuse to save what the money book would never take. Reports from before they did so are refused here. */
function requireEnterable(claim: FieldClaim, download: FieldDownload, receivedAt: string): void {
  // `locate` has read the claim already. This pass judges it by the server's time of receipt, and
  // whatever it throws leaves as the one refusal `invalid`.
  try {
    parseArrivedClaim(claim, download, Date.parse(receivedAt));
  } catch {
    throw new FieldError("invalid");
  }
}

/** The trip, while the report still answers its current assignment. */
function currentTrip(
  state: FieldState,
  actor: ActorFacts,
  claim: FieldClaim,
  download: FieldDownload,
): Trip | undefined {
  const trip = state.trips.find(({ id }) => id === download.tripId);
  // A report on version 1 of a trip that is at version 2 by now gives undefined, and so does one
  // from a driver who has lost the trip. A delivery also needs the trip to be still assigned,
  // while an expense may follow after it was reported, confirmed or failed.
  const isCurrent =
    trip &&
    assignmentVersion(state, trip.id) === download.assignmentVersion &&
    trip.driverId === actor.userId &&
    trip.state !== "draft" &&
    trip.state !== "cancelled" &&
    (claim.kind !== "delivery" || trip.state === "assigned");
  return isCurrent ? trip : undefined;
}

function reported(trip: Trip, actor: ActorFacts, claim: FieldClaim & { kind: "delivery" }): Trip {
  const { companyId, sourceId, payload, evidence } = claim;
  // `trip.version` counts changes of the trip itself and is not the assignment version. `verified`
  // is true without a test here, which rests on `takeIn` having had the photos checked before.
  return reportDelivery(trip, actor, trip.version, {
    id: sourceId,
    ...payload,
    photos: evidence.map(({ id }) => ({
      id,
      companyId,
      tripId: trip.id,
      reportId: sourceId,
      verified: true,
    })),
  });
}

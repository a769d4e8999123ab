/*
 * Tests the trip workflow together with its journal, against a pretend server that stores an
 * outcome for every write it applies. A write goes into the journal as pending, is then sent, and
 * is marked confirmed once its outcome is proven; only then can `next` make room for another.
 * Reopening the app is played by a new workflow over the same journal, which has to be restored
 * before use. The last test puts random failures into this cycle and checks that no write is
 * repeated or forgotten.
 */
import { expect, test, vi } from "vitest";
import { around } from "../../test-support/around";
import { createMemoryStorage } from "../../test-support/phone/storage";
import { forSeeds } from "../../test-support/random";
import {
  assignment,
  cancellation,
  COMPANY,
  creation,
  id,
  TRIP,
} from "../../test-support/records/trip-requests";
import { createMemoryJournal } from "../../test-support/sign-in/save-journal";
import { TeamError } from "../app-api/team-error";
import { createLabDatabase } from "../storage/create-lab-database";
import { UncertainTripWrite } from "./client";
import { parseTripJournal, sqlTripJournal, tripScopeKey, type TripJournal } from "./journal";
import { tripReceiptCommand, type TripReceipt, type TripRequest, type TripSaveResult } from "./wire";
import { createTripWorkflow, type TripPort, type TripWorkflow } from "./workflow";

const USER = id(800);
/**
 * The user id is given in upper case here. `own` is the same scope as the journal must store it,
 * in lower case.
 */
const scope = { audience: "api.pantrova.test", userId: USER.toUpperCase(), companyId: COMPANY };
const own = { ...scope, userId: USER };

const BLOCKED = "Unable to confirm local state. Keep this installation and reopen to inspect.";
const UNCERTAIN = "Save result is uncertain. Check the saved result before another action.";
const NOT_FOUND =
  "No matching result confirmed. Keep this request; do not repeat the save. Assisted checking may be needed.";

/**
 * Runs the full request check to get the id in its parsed form, the same form under which `apply`
 * files a receipt.
 */
const requestIdOf = (request: unknown) => tripReceiptCommand(COMPANY, request).receipt.request;

/** Stores the outcome of each write. */
function server() {
  const receipts = new Map<string, TripReceipt>();
  // Applies a write without looking at any earlier state of the trip: the outcome is simply the
  // expected one, with `TRIP` standing in for the id of a new trip. Calling it directly plays a
  // write that reached the server although the phone never heard of it.
  const apply = (request: TripRequest): TripSaveResult => {
    const { receipt, expected } = tripReceiptCommand(COMPANY, request);
    const { company: companyId, request: requestId, operation, expected_body: input } = receipt;
    const result = { ...expected, tripId: expected.tripId ?? TRIP };
    receipts.set(requestId, { userId: USER, companyId, requestId, operation, input, result });
    return result;
  };
  // Spies, so that a test can replace a single answer with `mockImplementationOnce` and count the
  // calls.
  const port = {
    authorize: vi.fn<TripPort["authorize"]>(async () => {}),
    save: vi.fn<TripPort["save"]>(async (request) => apply(request)),
    receipt: vi.fn<TripPort["receipt"]>(async (request) => {
      return receipts.get(requestIdOf(request)) ?? null;
    }),
  };
  return { receipts, apply, port };
}

/** A phone whose database outlives its workflows. */
async function phone() {
  const { db } = await createLabDatabase(createMemoryStorage()).database();
  const journal = sqlTripJournal(async () => db, scope);
  const { port, ...rest } = server();
  // Plays the app being opened again: the new workflow knows nothing but what the journal holds.
  const start = async () => {
    const workflow = createTripWorkflow(scope, journal, port);
    await workflow.restore();
    return workflow;
  };
  // Reads the raw row past the journal's own checks. One scope has one row, so the first is the
  // only one.
  const stored = () => db.queryFirst("SELECT * FROM trip_journals");
  return { ...rest, port, db, journal, start, stored };
}

const shown = ({ getSnapshot }: TripWorkflow) => {
  const { kind, message } = getSnapshot();
  return [kind, message];
};

test("a write is kept before it is sent, confirmed, and makes room for the next", async () => {
  const { port, journal, start, stored } = await phone();
  const workflow = createTripWorkflow(scope, journal, port);
  expect(shown(workflow)).toEqual(["locked", "Open trips to check access."]);
  await workflow.restore();
  expect(shown(workflow)).toEqual(["ready", "Trips ready."]);
  // Does nothing, since no write is confirmed. The blank reason after it fails while the request
  // is prepared, so no row may appear.
  await workflow.next();
  await workflow.save(cancellation({ reason: " " }));
  expect(shown(workflow)).toEqual([
    "ready",
    "Check the required fields, quantities and reason. Your entries are kept.",
  ]);
  expect(await stored()).toBeNull();

  const sent = JSON.stringify(creation());
  // The revision stands both in its own column and inside the payload, and the two must agree.
  const row = (revision: number, entry: object | null) => ({
    scope_key: `api.pantrova.test/${USER}/${COMPANY}`,
    revision,
    payload: JSON.stringify({ protocol: 1, revision, scope: own, entry }),
  });
  // By the time the request is sent, the pending entry must already be in the database; otherwise
  // closing the app now would lose track of the write. Should this expectation fail, the workflow
  // would take the error for a failed save, and the check for `confirmed` below would show it.
  port.save.mockImplementationOnce(async () => {
    expect(await stored()).toEqual(row(1, { body: sent, phase: "pending" }));
    return { tripId: TRIP, version: 1, state: "draft" };
  });
  await workflow.save(creation());
  expect(shown(workflow)).toEqual(["confirmed", "Trip save confirmed."]);
  const saved = { tripId: TRIP, version: 1, state: "draft" };
  expect(await stored()).toEqual(row(2, { body: sent, phase: "confirmed", result: saved }));
  expect(shown(await start())).toEqual(["confirmed", "Previous save confirmed."]);

  // Clearing writes an empty entry as revision 3 and keeps the row, so revisions go on rising: 1
  // pending, 2 confirmed, 3 cleared.
  await workflow.next();
  expect(shown(workflow)).toEqual(["ready", "Ready for the next trip action."]);
  expect(await stored()).toEqual(row(3, null));
});

// All three answers leave the outcome unproven, even the plain refusal. The third is a well-formed
// reply, but the assignment expected version 2 and not 9.
test.each([
  ["a refusal", new TeamError("conflict")],
  ["an unknown outcome", new UncertainTripWrite(id(1), COMPANY)],
  ["another outcome", { tripId: TRIP, version: 9, state: "assigned" }],
])("after %s the write stays pending until its stored outcome is found", async (_, answer) => {
  const { apply, port, start } = await phone();
  const workflow = await start();
  port.save.mockImplementationOnce(async () => {
    if (answer instanceof Error) throw answer;
    return answer;
  });
  await workflow.save(assignment());
  expect(shown(workflow)).toEqual(["pending", UNCERTAIN]);

  const later = await start();
  expect(shown(later)).toEqual(["pending", "A trip save needs checking. The original request is retained."]);
  // While a write is pending, neither a new save nor `next` has any effect. Reconciling then finds
  // no receipt, since the server hasn't applied the write yet.
  await later.save(creation());
  await later.next();
  await later.reconcile();
  expect(shown(later)).toEqual(["pending", NOT_FOUND]);

  apply(assignment());
  const [receipt] = [await port.receipt(assignment())];
  // This receipt matches the request in everything but its user, so `tripReceipt` accepts it and
  // the workflow's own comparison with the scope must refuse it.
  port.receipt.mockResolvedValueOnce({ ...(receipt as TripReceipt), userId: id(801) });
  await later.reconcile();
  expect(shown(later)).toEqual(["pending", NOT_FOUND]);
  await later.reconcile();
  expect(shown(later)).toEqual(["confirmed", "Saved result confirmed without repeating the save."]);
  // Counts over both workflows: the creation was held back, and reconciling never sends the write
  // again.
  expect(port.save).toHaveBeenCalledTimes(1);
});

test("of two workflows over one journal, the loser is blocked, or leaves its write pending", async () => {
  const { port, journal, start } = await phone();
  // Both read the journal at revision 0. The first save moves it to 2, so the second can't store
  // its pending entry and must not send anything.
  const [first, second] = [await start(), await start()];
  await first.save(assignment());
  await second.save(creation());
  expect(shown(second)).toEqual(["blocked", BLOCKED]);
  expect(port.save).toHaveBeenCalledTimes(1);

  await first.next();
  // Another writer raises the revision while the request is under way. The reply is the expected
  // one, but the confirmation can't be stored over the newer revision, so the write has to stay
  // pending.
  port.save.mockImplementationOnce(async () => {
    const current = (await journal.read())!;
    await journal.compareAndSet(current.revision, { ...current, revision: current.revision + 1 });
    return { tripId: TRIP, version: 3, state: "cancelled" };
  });
  await first.save(cancellation());
  expect(shown(first)).toEqual(["pending", UNCERTAIN]);
});

const body = JSON.stringify(assignment());
const result = { tripId: TRIP, version: 2, state: "assigned" };
/**
 * A valid journal at revision 4. Each row below spoils it in one respect.
 */
const kept = { protocol: 1, revision: 4, scope: own, entry: { body, phase: "confirmed", result } };

// The text that is too long is padded with spaces, which JSON allows, so only the limit of 24,000
// characters can refuse it.
test.each([
  ["of another user", { ...kept, scope: { ...own, userId: id(1) } }],
  ["of another protocol", { ...kept, protocol: 2 }],
  ["of another revision than its row", { ...kept, revision: 5 }],
  ["with an unknown member", { ...kept, note: "" }],
  ["without an entry", { protocol: 1, revision: 4, scope: own }],
  ["in an unknown phase", { ...kept, entry: { body, phase: "draft" } }],
  ["pending, with a result", { ...kept, entry: { body, phase: "pending", result } }],
  ["with another outcome", { ...kept, entry: { ...kept.entry, result: { ...result, version: 3 } } }],
  ["with a text too long", { ...kept, entry: { body: body.padEnd(24_001), phase: "pending" } }],
  ["with a request that is none", { ...kept, entry: { body: "{}", phase: "pending" } }],
])("a journal %s blocks the workflow", async (_, journal) => {
  const { db, start } = await phone();
  // Writes straight into the table, past the journal's checks, and always as revision 4.
  const store = (payload: object) =>
    db.execute("INSERT OR REPLACE INTO trip_journals VALUES (?, 4, ?)", [
      `api.pantrova.test/${USER}/${COMPANY}`,
      JSON.stringify(payload),
    ]);
  // Shows first that the unspoiled journal is accepted, so that the block below can only come from
  // the change.
  await store(kept);
  expect(shown(await start())).toEqual(["confirmed", "Previous save confirmed."]);
  await store(journal);
  expect(shown(await start())).toEqual(["blocked", BLOCKED]);
});

test("a journal takes its next revision alone, and belongs to a well-formed scope", async () => {
  const { journal } = await phone();
  const next = (revision: number) => ({ ...parseTripJournal(null, scope), revision });
  // The new revision must be exactly one above the expected one, and both must be whole and not
  // negative. The last pair is one apart but not whole.
  for (const [expected, revision] of [
    [-1, 0],
    [0, 2],
    [0.5, 1.5],
  ] as const)
    await expect(journal.compareAndSet(expected, next(revision))).rejects.toThrow("Invalid revision");
  // Without a row the journal counts as revision 0, so expecting 1 fails. Of the two attempts from
  // 0 that follow, only the first can win.
  await expect(journal.compareAndSet(1, next(2))).resolves.toBe(false);
  await expect(journal.compareAndSet(0, next(1))).resolves.toBe(true);
  await expect(journal.compareAndSet(0, next(1))).resolves.toBe(false);
  expect(tripScopeKey(scope)).toBe(`api.pantrova.test/${USER}/${COMPANY}`);
  const unnamed = { ...scope, audience: "Api" };
  // The scope is checked when the journal is created, before the database is opened; otherwise
  // "Not opened" would surface instead.
  expect(() => sqlTripJournal(async () => Promise.reject(new Error("Not opened")), unnamed)).toThrow(
    "Invalid audience",
  );
});

test("however the line and the phone fail, no write is sent twice and none that was made is lost", async () => {
  await forSeeds(500, async (random) => {
    const { receipts, apply, port } = server();
    const fail = () => {
      if (random.chance(0.2)) throw new Error("No signal, or the app was closed");
    };
    const journal = createMemoryJournal<TripJournal>();
    const sent: string[] = [];
    // Only storing can fail here. Reads pass straight through to the journal, which outlives every
    // workflow of the run.
    const mortal = {
      read: () => journal.read(),
      compareAndSet: around(fail, (revision: number, next: TripJournal) =>
        journal.compareAndSet(revision, next),
      ),
    };
    const lossy = {
      authorize: async () => fail(),
      save(request: TripRequest) {
        // Noted before anything can fail, so an attempt counts even when the server never receives
        // it.
        sent.push(request.command.requestId);
        return around(fail, async () => apply(request))();
      },
      receipt: around(fail, port.receipt),
    };

    const settled = new Set<string>();
    let workflow = createTripWorkflow(scope, mortal, lossy);
    for (let step = 1; step <= 30; step += 1) {
      const { kind, entry } = workflow.getSnapshot();
      // Now and then the app is closed and opened again. The new workflow starts out locked and
      // gets restored in a later step.
      if (random.chance(0.1)) workflow = createTripWorkflow(scope, mortal, lossy);
      else if (kind === "ready") await workflow.save(assignment({ requestId: id(step) }));
      else if (kind === "pending") await workflow.reconcile();
      else if (kind !== "confirmed") await workflow.restore();
      else {
        const requestId = requestIdOf(JSON.parse(entry!.body));
        expect(entry!.result).toEqual(receipts.get(requestId)!.result);
        settled.add(requestId);
        await workflow.next();
      }
    }
    // A run may end with a write still pending, perhaps one that never reached the server. It
    // isn't lost as long as the journal holds it, so it counts as settled.
    const { entry } = parseTripJournal(await journal.read(), scope);
    if (entry) settled.add(requestIdOf(JSON.parse(entry.body)));
    // Whatever was sent must have been confirmed or still be in the journal, and no request may
    // have been sent twice.
    expect(sent.filter((requestId) => !settled.has(requestId))).toEqual([]);
    expect(new Set(sent).size).toBe(sent.length);
  });
});

/*
 * Runs the save workflow against a fake server and a journal in memory, and checks both what the
 * user is shown and what stays in the journal. The central rule is that a request is written as
 * pending before it is sent, and that an uncertain one is settled by looking up its receipt, never
 * by sending it again. Starting a second workflow on the same journal plays the part of an app
 * restart.
 */
import { expect, test, vi } from "vitest";
import { deferred } from "../../test-support/deferred";
import { createMemoryJournal } from "../../test-support/sign-in/save-journal";
import { AccessError } from "../app-api/access-error";
import { TeamError } from "../app-api/team-error";
import { UncertainCatalogueWrite } from "./catalogue-client";
import { catalogueScopeKey, parseCatalogueJournal, type CatalogueJournal } from "./catalogue-journal";
import type { CatalogueSaveRequest } from "./catalogue-records";
import { createCatalogueWorkflow, type CatalogueSavePort } from "./catalogue-workflow";

const USER = "10000000-0000-4000-8000-00000000000a";
const COMPANY = "20000000-0000-4000-8000-00000000000b";
const RECORD = "30000000-0000-4000-8000-000000000001";
/**
 * The user id is in capitals here on purpose; the journal must hold it in small letters.
 */
const scope = { audience: "api.pantrova.test", userId: USER.toUpperCase(), companyId: COMPANY };
const request: CatalogueSaveRequest = {
  requestId: "40000000-0000-4000-8000-000000000001",
  recordId: null,
  expectedVersion: 0,
  definition: { kind: "customer", label: " North Builder ", status: "active" },
};
/**
 * The label keeps its outer spaces in this text, because the journal stores the request as typed
 * and not in its normal form.
 */
const body = JSON.stringify(request);
const result = { recordId: RECORD, version: 1 };

const BLOCKED = "Unable to confirm local state. Reopen to inspect it; do not repeat the save.";
const UNCERTAIN = "Save result is uncertain. Check the saved result before another save.";
const KEPT = "Previous save needs checking. Your original entries are kept.";

/** A server that stores results, and a phone whose journal outlives its workflow. */
function phone() {
  const results = new Map<string, object>();
  const port = {
    authorize: vi.fn<CatalogueSavePort["authorize"]>(async () => {}),
    save: vi.fn<CatalogueSavePort["save"]>(async (input) => {
      // Stored under the request id in the form a receipt has, so a later look-up finds the save
      // even when its answer never arrived.
      results.set(input.requestId, { userId: USER, companyId: COMPANY, input, result });
      return result;
    }),
    receipt: vi.fn<CatalogueSavePort["receipt"]>(async ({ requestId }) => results.get(requestId) ?? null),
  };
  const journal = createMemoryJournal<CatalogueJournal>();
  // Each call makes a fresh workflow over the same journal and port, so only what was written down
  // carries over.
  const start = () => createCatalogueWorkflow(scope, journal, port);
  // Reads the raw text without the journal's own parser, so a test sees exactly what was written.
  const entry = () => (journal.text === null ? null : (JSON.parse(journal.text) as CatalogueJournal).entry);
  return { port, journal, start, entry };
}

async function restored(workflow: ReturnType<ReturnType<typeof phone>["start"]>) {
  await workflow.restore();
  return workflow;
}
/**
 * The snapshot function is taken off the workflow and called alone, so it must work without
 * `this`.
 */
const shown = ({ getSnapshot }: ReturnType<ReturnType<typeof phone>["start"]>) => {
  const { kind, message } = getSnapshot();
  return [kind, message];
};

test("a save is kept before it leaves, sent as the kept text, and makes room for the next", async () => {
  const { port, journal, start, entry } = phone();
  const workflow = start();
  expect(workflow.getSnapshot()).toEqual({
    kind: "locked",
    message: "Open catalogue to continue.",
    busy: false,
    entry: null,
  });
  // Before a restore the workflow is locked and a save does nothing.
  await workflow.save(request);
  expect(port.save).not.toHaveBeenCalled();

  await workflow.restore();
  expect(shown(workflow)).toEqual(["ready", "Catalogue ready."]);
  // The checks run at the moment of sending, which proves the order: the entry is already pending
  // in the journal. Should one fail, its error would count as a lost answer and the confirmation
  // expected below would not come.
  port.save.mockImplementationOnce(async (sent) => {
    expect(entry()).toEqual({ body, phase: "pending" });
    expect(sent).toEqual(request);
    return result;
  });
  await workflow.save(request);
  expect(shown(workflow)).toEqual(["confirmed", "Save confirmed."]);
  expect(workflow.getSnapshot()).toMatchObject({ busy: false, entry: { body, phase: "confirmed", result } });
  // A confirmed entry still fills the journal, so a second request is ignored until a new form is
  // asked for.
  await workflow.save({ ...request, requestId: RECORD });
  expect(port.save).toHaveBeenCalledTimes(1);

  await workflow.newForm();
  expect(shown(workflow)).toEqual(["ready", "New entry ready."]);
  // Three writes led here: pending made revision 1, confirmed 2, and clearing the entry 3.
  expect(JSON.parse(journal.text!)).toEqual({
    revision: 3,
    scope: { ...scope, userId: USER },
    entry: null,
  });
});

// The phase left behind tells whether the save may have been applied. A refusal proves it was not,
// so the entry goes back to a draft that can be edited. An unavailable server, a lost signal or an
// ill-fitting reply proves nothing, so the entry stays pending.
test.each([
  [
    new TeamError("conflict"),
    "ready",
    "Record changed. Check the latest record before editing again.",
    "draft",
  ],
  [new TeamError("invalid_request"), "ready", "Check the required fields. Your entries are kept.", "draft"],
  [
    new TeamError("forbidden"),
    "locked",
    "Access needs checking. Your entries remain saved privately.",
    "draft",
  ],
  [
    new AccessError("unavailable"),
    "locked",
    "Access needs checking. Your entries remain saved privately.",
    "draft",
  ],
  [new TeamError("unavailable"), "pending", UNCERTAIN, "pending"],
  [new UncertainCatalogueWrite(RECORD, COMPANY), "pending", UNCERTAIN, "pending"],
  [new Error("No signal"), "pending", UNCERTAIN, "pending"],
  [
    { ...result, version: 2 },
    "pending",
    "Save response could not be confirmed. Check the saved result.",
    "pending",
  ],
] as const)("a save answered with %o is %s", async (answer, kind, message, phase) => {
  const { port, start, entry } = phone();
  const workflow = await restored(start());
  port.save.mockImplementationOnce(async () => {
    if (answer instanceof Error) throw answer;
    // The answer that is no error is returned as a reply. It names version 2 where a new record
    // must be version 1, so it cannot confirm the save.
    return answer;
  });
  await workflow.save(request);
  expect(shown(workflow)).toEqual([kind, message]);
  expect(entry()).toEqual({ body, phase });
});

test("a save whose answer was lost is settled after a restart, without being sent again", async () => {
  const { port, start, entry } = phone();
  // Takes the default behaviour before it is overridden, so the server can apply the save and then
  // lose the answer.
  const apply = port.save.getMockImplementation()!;
  port.save.mockImplementationOnce(async (input) => {
    await apply(input);
    throw new UncertainCatalogueWrite(input.requestId, COMPANY);
  });
  await (await restored(start())).save(request);

  const workflow = await restored(start());
  expect(shown(workflow)).toEqual(["pending", KEPT]);
  // Neither another save nor a new form may push out a pending entry, or the only trace of the
  // uncertain request would be lost.
  await workflow.save({ ...request, requestId: RECORD });
  await workflow.newForm();
  expect(entry()).toEqual({ body, phase: "pending" });

  await workflow.reconcile();
  expect(shown(workflow)).toEqual(["confirmed", "Saved result confirmed without repeating the save."]);
  expect(port.save).toHaveBeenCalledTimes(1);
  // Once confirmed, the result is in the journal, and a further restart shows it without a
  // look-up.
  expect(shown(await restored(start()))).toEqual(["confirmed", "Catalogue ready."]);
});

test("a draft is kept without asking anybody, and outlasts a save that could not begin", async () => {
  const { port, start, entry } = phone();
  const workflow = start();
  // Nothing is kept before the restore, nor afterwards when the draft fails its checks: a new
  // record must expect version 0, not 1.
  await workflow.keepDraft(request);
  expect(entry()).toBeNull();
  await workflow.restore();
  await workflow.keepDraft({ ...request, expectedVersion: 1 });
  expect(entry()).toBeNull();

  // From here access is refused. Keeping a draft still works, which shows that it does not ask,
  // while the save is blocked before it is sent.
  port.authorize.mockRejectedValue(new AccessError("unavailable"));
  await workflow.keepDraft(request);
  expect(shown(workflow)).toEqual(["ready", "Catalogue ready."]);
  await workflow.save(request);
  expect(shown(workflow)).toEqual(["blocked", BLOCKED]);
  // Access must work again before the next restore, which asks for it too.
  port.authorize.mockResolvedValue();
  expect((await restored(start())).getSnapshot()).toMatchObject({
    kind: "ready",
    entry: { body, phase: "draft" },
  });
  expect(port.save).not.toHaveBeenCalled();
});

const NONE_YET = "No matching saved result yet. Do not repeat the save; ask for assisted checking.";
const stored = { userId: USER, companyId: COMPANY, input: request, result };

// A missing receipt, one of another user and one for another request look alike to the user. None
// of them proves that the save failed, so the request stays pending even where the workflow locks.
test.each([
  [null, "pending", NONE_YET],
  [{ ...stored, userId: COMPANY }, "pending", NONE_YET],
  [{ ...stored, input: { ...request, requestId: RECORD } }, "pending", NONE_YET],
  [new TeamError("unavailable"), "pending", "Unable to check the result. Original request retained."],
  [new TeamError("forbidden"), "locked", "Access needs checking. Original request remains saved privately."],
  [
    new AccessError("signed_out"),
    "locked",
    "Access needs checking. Original request remains saved privately.",
  ],
])("a look-up answered with %j leaves the request pending", async (answer, kind, message) => {
  const { port, start, entry } = phone();
  // Loses the answer of the first save, which gives the look-up a pending request to work on.
  port.save.mockRejectedValueOnce(new Error("No signal"));
  const workflow = await restored(start());
  await workflow.save(request);
  port.receipt.mockImplementationOnce(async () => {
    if (answer instanceof Error) throw answer;
    return answer;
  });
  await workflow.reconcile();
  expect(shown(workflow)).toEqual([kind, message]);
  expect(entry()).toEqual({ body, phase: "pending" });
});

test("a request that fails its checks is neither kept nor sent", async () => {
  const { port, journal, start } = phone();
  const workflow = await restored(start());
  const padded = { ...request, definition: { ...request.definition, label: "" } };
  // Fills the label until the whole JSON text is 4097 long. The padding is spaces, which trimming
  // removes, so the label itself is valid and only the length of the text is at fault.
  padded.definition.label = "x".padEnd(4097 - JSON.stringify(padded).length);
  for (const invalid of [padded, { ...request, expectedVersion: 1 }, undefined as never]) {
    await workflow.save(invalid);
    expect(shown(workflow)).toEqual(["ready", "Check the required fields and units. Your entries are kept."]);
  }
  // The single authorize call came from the restore; the three refused saves neither asked for
  // access nor wrote anything.
  expect([port.authorize.mock.calls.length, journal.text]).toEqual([1, null]);
  // One character less gives 4096, the longest text that is taken.
  padded.definition.label = padded.definition.label.slice(0, -1);
  await workflow.save(padded);
  expect(workflow.getSnapshot().kind).toBe("confirmed");
});

// Locking does not recall a request that is already on its way; it stops the workflow from acting
// on the answer.
test("a lock during a save ends it at once: nothing more is written or shown", async () => {
  const { port, start, entry } = phone();
  const workflow = await restored(start());
  const answer = deferred<unknown>();
  port.save.mockReturnValueOnce(answer.promise);
  const saving = workflow.save(request);
  // Waits until the request has really left, since a lock before that would prevent the sending.
  await expect.poll(() => port.save).toHaveBeenCalled();

  const kinds: unknown[] = [];
  workflow.subscribe(() => kinds.push([workflow.getSnapshot().kind, workflow.getSnapshot().busy]));
  workflow.lock();
  await workflow.restore(); // The save is still running, so this does nothing.
  // A conflict would normally turn the entry back into a draft. After the lock it is ignored, so
  // the entry stays pending.
  answer.reject(new TeamError("conflict"));
  await saving;
  // The lock shows at once while the save is still busy, and a second notice follows when the save
  // has ended.
  expect(kinds).toEqual([
    ["locked", true],
    ["locked", false],
  ]);
  expect(shown(workflow)).toEqual(["locked", "Open catalogue to check access again."]);
  expect(entry()).toEqual({ body, phase: "pending" });
});

test("a lock before the request is sent keeps it on the phone", async () => {
  const { port, start } = phone();
  const workflow = await restored(start());
  const access = deferred();
  // The restore has used one access check already. These answers go to the two that the save
  // makes: the first passes, and the second hangs until the lock has been set.
  port.authorize.mockResolvedValueOnce().mockReturnValueOnce(access.promise);
  const saving = workflow.save(request);
  await expect.poll(() => port.authorize).toHaveBeenCalledTimes(3);
  workflow.lock();
  access.resolve();
  await saving;
  expect(port.save).not.toHaveBeenCalled();
});

test("whoever loses the race for the journal is blocked until the next restore", async () => {
  const { port, start } = phone();
  // Both workflows have read the same empty journal, so the second still relies on that state
  // after the first has written.
  const [first, second] = [await restored(start()), await restored(start())];
  await first.save(request);
  // The journal has moved on, so this request can't be kept and is therefore not sent either.
  await second.save({ ...request, requestId: RECORD });
  expect(shown(second)).toEqual(["blocked", BLOCKED]);
  expect(port.save).toHaveBeenCalledTimes(1);
  // Restoring reads the journal afresh, and the loser now shows the entry that the first one
  // confirmed.
  expect(shown(await restored(second))).toEqual(["confirmed", "Catalogue ready."]);

  // A new form needs access as well; when the check fails, the workflow blocks instead of clearing
  // the entry.
  port.authorize.mockRejectedValueOnce(new AccessError("unavailable"));
  await second.newForm();
  expect(shown(second)).toEqual(["blocked", BLOCKED]);
});

/**
 * A sound journal from which the cases below each depart in one respect. The overlong text is
 * padded with spaces, which JSON allows, so only its length is wrong.
 */
const own = { revision: 1, scope, entry: { body, phase: "confirmed", result } };
const other = (changes: object) => ({ ...own, scope: { ...scope, ...changes } });
test.each([
  ["of another company", other({ companyId: USER })],
  ["of another user", other({ userId: COMPANY })],
  ["of another server", other({ audience: "api.other.test" })],
  ["that was never written", { ...own, revision: 0 }],
  ["without an entry", { revision: 1, scope }],
  ["in an unknown phase", { ...own, entry: { body, phase: "sent" } }],
  ["with a text too long", { ...own, entry: { body: body.padEnd(4097), phase: "pending" } }],
  ["with a request that is none", { ...own, entry: { body: "{}", phase: "pending" } }],
  ["with the result of another save", { ...own, entry: { ...own.entry, result: { ...result, version: 2 } } }],
])("a journal %s blocks the workflow", async (_, journal) => {
  expect(() => parseCatalogueJournal(journal, scope)).toThrow();
  const { journal: store, start } = phone();
  // Written straight into the store, past the workflow, as a damaged or foreign row would be found
  // on restore.
  store.text = JSON.stringify(journal);
  expect(shown(await restored(start()))).toEqual(["blocked", BLOCKED]);
});

test("a journal belongs to a well-formed scope", () => {
  const { port, journal } = phone();
  // The key joins audience, user and company with slashes, with the ids in small letters, so the
  // same scope typed in capitals gives the same key.
  expect(catalogueScopeKey({ ...scope, companyId: COMPANY.toUpperCase() })).toBe(
    `api.pantrova.test/${USER}/${COMPANY}`,
  );
  // An empty audience, one with a capital and one of 81 characters are refused when the workflow
  // is created, before the journal or the server is used.
  for (const audience of ["", "Api", "a".repeat(81)])
    expect(() => createCatalogueWorkflow({ ...scope, audience }, journal, port)).toThrow("invalid_request");
});

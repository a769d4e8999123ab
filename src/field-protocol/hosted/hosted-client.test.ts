import type { HttpBindings } from "@hono/node-server";
import { Hono } from "hono";
import { expect, test, vi } from "vitest";
import { listen } from "../../../backend/loopback";
import {
  createMemoryQueue,
  deliveryClaim,
  digest,
  driverLease as localLease,
  expenseClaim,
  grant as localGrant,
  reviewOf,
  sealed,
  uuid,
} from "../../../test-support/records/field";
import { at, driver as localDriver, office } from "../../../test-support/records/money";
import {
  hostedIds,
  ORIGIN,
  photoFile,
  PUBLISHABLE_KEY,
  startHostedField,
} from "../../../test-support/server/hosted-field";
import type { Fetcher } from "../../app-api/http-request";
import { FinancialError } from "../../money-book/financial-error";
import type { CompanySessionLease } from "../../session/company-session";
import { json } from "../checks";
import type { FieldClaim } from "../claim";
import { parseDownload } from "../download";
import { CompanyFull, FieldError } from "../field-error";
import { SAMPLE_FIELD_LIMITS } from "../limits";
import { createFieldQueue } from "../queue";
import {
  createFieldSynchronizer,
  RefusedEvidence,
  UnreadableEvidence,
  type FieldTransport,
} from "../synchronizer";
import { createHostedFieldClient } from "./hosted-client";

const driver = hostedIds(localDriver);
const driverLease = hostedIds(localLease);
const grant = hostedIds(localGrant);
const { companyId } = driver;
const now = () => Date.parse(at(60));

const currentLease: CompanySessionLease = { ...driverLease, role: "driver", aal: "aal1", active: true };
let lease: CompanySessionLease | null = currentLease;

/** A busy machine answers within it, and one test waits for its end. */
const TIMEOUT_MS = 3000;

function clientOver(fetcher: Fetcher, waits: number[] = []) {
  return createHostedFieldClient({
    origin: ORIGIN,
    publishableKey: PUBLISHABLE_KEY,
    fetcher,
    lease: () => lease,
    timeoutMs: TIMEOUT_MS,
    sleep: async (ms) => void waits.push(ms),
  });
}

test("a driver's day passes over a bad line, and each report arrives once", async () => {
  const { fetcher, failNext, server, photos, close } = await startHostedField();
  const { intake, evidence } = clientOver(fetcher);
  failNext("lost-reply", "/download");
  failNext("redirect", "/download");
  const download = parseDownload((await intake.download(companyId, driver.userId))[0], driver);

  const { photo, bytes } = photoFile(1);
  const rows = createMemoryQueue();
  const queue = createFieldQueue(rows, digest, async () => {}, now);
  await queue.capture(grant, download, deliveryClaim(download, 1, { evidence: [photo] }), () => grant);
  const transport: FieldTransport = {
    async send(wire, token, mode) {
      if (mode === "post") {
        const { sourceId } = JSON.parse(wire.bytes) as FieldClaim;
        await evidence.upload(driverLease, driver.userId, sourceId, photo, bytes);
      }
      return intake.intake(companyId, token, wire, mode);
    },
  };
  const sync = () => createFieldSynchronizer(grant, rows, transport, digest, () => driverLease, now).sync();

  failNext("lost-reply", photo.id);
  await expect(sync()).rejects.toThrow("unavailable");
  expect([photos.size, server.state.claims.length]).toEqual([1, 0]);
  failNext("endless-body", "/intake");
  await expect(sync()).rejects.toThrow("unavailable");
  expect(rows.records[0]).toMatchObject({ transfer: "uncertain", attempts: 2 });
  await sync();
  expect(rows.records[0]).toMatchObject({ transfer: "uploaded", attempts: 2 });
  expect(server.state.claims).toMatchObject([{ wire: rows.records[0]!.wire }]);

  const reviewer = hostedIds(office).userId;
  expect(await intake.inbox(companyId, reviewer)).toMatchObject([{ claim: { sourceId: "report-1" } }]);
  failNext("lost-reply", "/proof");
  const proof = await intake.openProof(companyId, reviewer, "report-1", photo.id);
  expect(await (await fetcher(proof.uri, {})).text()).toBe(new TextDecoder().decode(bytes));
  await proof.loaded();
  const review = reviewOf({ companyId, viewedPhotoIds: [photo.id] });
  failNext("lost-reply", "/delivery-review");
  await expect(intake.review(reviewer, review, "post")).rejects.toThrow("unavailable");
  expect(await intake.review(reviewer, review, "result")).toMatchObject({ status: "reviewed" });
  await sync();
  expect(rows.records[0]).toMatchObject({ receipt: { review: "approved" } });
  await close();
});

test("a report for which a company has no room is told apart by those who know, and its company by the log", async () => {
  const warnings = vi.spyOn(console, "warn").mockImplementation(() => {});
  const { fetcher, close } = await startHostedField({ ...SAMPLE_FIELD_LIMITS, claims: 0 });
  const statuses: number[] = [];
  const { intake } = clientOver(async (...request) => {
    const reply = await fetcher(...request);
    statuses.push(reply.status);
    return reply;
  });
  const download = parseDownload((await intake.download(companyId, driver.userId))[0], driver);
  const wire = sealed(expenseClaim(download, 1));
  await expect(intake.intake(companyId, driver.userId, wire, "post")).rejects.toThrow(CompanyFull);
  // Phones that don't know this refusal keep the report after any status from 500 up, but not after a lower one.
  expect(statuses).toEqual([200, 503]);
  expect(warnings.mock.calls).toEqual([["company full", companyId, "intake"]]);
  warnings.mockRestore();
  await close();
});

test("answers are compressed for phones that can read them so", async () => {
  const { fetcher, close } = await startHostedField();
  const address = `${ORIGIN}/functions/v1/field/v1/companies/${companyId}/field/download`;
  const asked = { method: "POST", body: json({ protocol: 1, companyId }) };
  for (const [accepted, encoding] of [
    ["zstd, br, gzip", "gzip"],
    ["gzip;q=0", null],
    ["identity", null],
  ] as const) {
    const headers = { authorization: `Bearer ${driver.userId}`, "accept-encoding": accepted };
    const reply = await fetcher(address, { ...asked, headers });
    // A cache on the way must not hand one phone's answer to another.
    expect([reply.headers.get("content-encoding"), reply.headers.get("vary")]).toEqual([
      encoding,
      "Accept-Encoding",
    ]);
    expect(await reply.json()).toMatchObject([{ tripId: "trip-1" }]);
  }
  await close();
});

test("a photo has the time of its bytes, after a try in vain twice as long, and no question waits so", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "Date"] });
  try {
    let isFast = false;
    const { evidence, reportError } = clientOver(async () =>
      isFast ? Response.json({}) : new Promise<Response>(() => {}),
    );
    // The time allowed for so many bytes has a fraction of a millisecond, which timers leave out.
    const bytes = new Uint8Array(5_000_001);
    const photo = { ...photoFile(1).photo, bytes: bytes.length };
    const ended: string[] = [];
    const note = (what: string) => () => void ended.push(what);
    const upload = () =>
      evidence.upload(currentLease, driver.userId, "report-1", photo, bytes).catch(note("photo"));
    void upload();
    void reportError({ appVersion: "1", screen: "", message: "", stack: "" }).catch(note("question"));
    // The question has three times its usual time, because it waits behind the photo's bytes.
    await vi.advanceTimersByTimeAsync(3 * TIMEOUT_MS - 1);
    expect(ended).toEqual([]);
    await vi.advanceTimersByTimeAsync(60_000 + 2_000_000 - 3 * TIMEOUT_MS);
    expect(ended).toEqual(["question"]);
    await vi.advanceTimersByTimeAsync(1);
    expect(ended).toEqual(["question", "photo"]);
    void upload();
    await vi.advanceTimersByTimeAsync(60_000 + 4_000_000 - 1);
    expect(ended).toHaveLength(2);
    await vi.advanceTimersByTimeAsync(1);
    expect(ended).toHaveLength(3);
    // From the depot's fast line the driver goes on to a slow one.
    isFast = true;
    await upload();
    isFast = false;
    void upload();
    await vi.advanceTimersByTimeAsync(60_000 + 1_000_000 - 1);
    expect(ended).toHaveLength(3);
    await vi.advanceTimersByTimeAsync(1);
    expect(ended).toHaveLength(4);
  } finally {
    vi.useRealTimers();
  }
});

test.each<[string, boolean, boolean, asked: string[]]>([
  ["sent for the first time", false, false, ["photo"]],
  ["sent before, and not arrived", true, false, ["question", "photo"]],
  ["sent before, and there", true, true, ["question"]],
])("a photo that may have arrived is looked for: %s", async (_case, mayHaveArrived, isThere, asked) => {
  const sent: string[] = [];
  const { evidence } = clientOver(async (address, { body }) => {
    const isQuestion = address === `${ORIGIN}/storage/v1/object/sign/field-evidence`;
    sent.push(isQuestion ? "question" : "photo");
    if (!isQuestion) return Response.json({});
    const { paths } = JSON.parse(body as string) as { paths: string[] };
    return Response.json(paths.map((path) => ({ path, signedURL: isThere ? "/object/sign/…" : null })));
  });
  const { photo, bytes } = photoFile(1);
  await evidence.upload(currentLease, driver.userId, "report-1", photo, bytes, mayHaveArrived);
  expect(sent).toEqual(asked);
});

/** A client whose every request gets this answer, and what it asked. */
function answered(status: number, reply: unknown = {}) {
  const asked: [operation: string | undefined, body: unknown][] = [];
  const waits: number[] = [];
  const client = clientOver(async (address, { body }) => {
    asked.push([address.split(`/companies/${companyId}/field/`)[1], body]);
    return Response.json(reply, { status });
  }, waits);
  return { ...client, asked, waits };
}
type Client = ReturnType<typeof answered>;
type Row = [operation: string, ask: (client: Client) => Promise<unknown>, posted: unknown, attempts: 1 | 3];

const token = driver.userId;
const user = [driver.userId, "owner", token] as const;
const sourceId = "report-1";
const photoId = uuid(1);
const company = { companyId, protocol: 1 };
const photo = { ...company, sourceId, photoId };
const request = { zeta: 1, companyId } as never;
const bytes = `{"companyId": "${companyId}"}`;
const report = { appVersion: "1", screen: "/", message: "Error", stack: "" };

const FIELD: Row[] = [
  ["download", ({ intake }) => intake.download(companyId, token), company, 3],
  ["inbox?also=seenToAt", ({ intake }) => intake.inbox(companyId, token), company, 3],
  ["report-seen-to", ({ intake }) => intake.seeTo(companyId, token, sourceId), { ...company, sourceId }, 3],
  ["intake", ({ intake }) => intake.intake(companyId, token, request, "post"), request, 1],
  ["result", ({ intake }) => intake.intake(companyId, token, request, "result"), request, 3],
  ["delivery-review", ({ intake }) => intake.review(token, request, "post"), request, 1],
  ["delivery-result", ({ intake }) => intake.review(token, bytes, "result"), bytes, 3],
  ["proof", ({ intake }) => intake.openProof(companyId, token, sourceId, photoId), photo, 3],
  ["dispatch-directory?also=former", ({ dispatch }) => dispatch.directory(), company, 3],
  [
    "dispatch-preview?also=alike,alikeTruck,openMoney",
    ({ dispatch }) => dispatch.preview(request),
    request,
    3,
  ],
  ["dispatch-validate", ({ dispatch }) => dispatch.validate(request), request, 3],
  ["dispatch-send", ({ dispatch }) => dispatch.send(request, "post"), request, 1],
  ["dispatch-result", ({ dispatch }) => dispatch.send(request, "result"), request, 3],
  ["error-report", ({ reportError }) => reportError(report), { ...company, ...report }, 3],
];
const MONEY: Row[] = [
  ["proof", ({ financial }) => financial.openProof(companyId, token, sourceId, photoId), photo, 3],
  [
    "financial-prepare",
    ({ financial }) => financial.prepare("a", false),
    { ...company, sourceId: "a", admit: false },
    1,
  ],
  [
    "financial-prepare",
    ({ financial }) => financial.prepare("a"),
    { ...company, sourceId: "a", admit: true },
    1,
  ],
  ["financial-send", ({ financial }) => financial.send(bytes, "", token, "post"), bytes, 1],
  ["financial-result", ({ financial }) => financial.send(bytes, "", token, "result"), bytes, 3],
  ["financial-outcomes?also=uncounted,seenTo", ({ financial }) => financial.outcomes(), company, 3],
  ["financial-decisions?also=reference_used", ({ financial }) => financial.decisions(), company, 3],
  ["cost-read", ({ readers }) => readers.cost.read(request, ...user), request, 3],
  ["money-read", ({ readers }) => readers.money.read(request, ...user), request, 3],
  ["context-read?also=uncounted", ({ readers }) => readers.context.read(request, ...user), request, 3],
  ["history-read", ({ readers }) => readers.financial.read(request, ...user), request, 3],
  ["financial-directory", ({ readers }) => readers.directory(), company, 3],
  ["money?also=unrecorded,chargedNothing", ({ readers }) => readers.companyMoney(), company, 3],
  ["billing-send", ({ billing }) => billing.send(bytes, "", token, "post"), bytes, 1],
  ["billing-result", ({ billing }) => billing.send(bytes, "", token, "result"), bytes, 3],
  [
    "billing-context?also=hasHistory",
    ({ billingReads }) => billingReads.context("a" as never),
    { ...company, intent: "a" },
    3,
  ],
  ["billing-preview", ({ billingReads }) => billingReads.preview(request), request, 3],
  ["billing-directory", ({ billingReads }) => billingReads.directory(), company, 3],
];

test.each([
  ...FIELD.map((row) => [...row, new FieldError("unavailable")] as const),
  ...MONEY.map((row) => [...row, new FinancialError("unavailable")] as const),
])(
  "%s has its own request, and is repeated only when it may be",
  async (operation, ask, posted, attempts, failure) => {
    const client = answered(503);
    await expect(ask(client)).rejects.toStrictEqual(failure);
    const body = typeof posted === "string" ? posted : json(posted);
    expect(client.asked).toEqual(Array.from({ length: attempts }, () => [operation, body]));
    expect(client.waits).toEqual([250, 750].slice(0, attempts - 1));
  },
);

test.each([
  [400, "", "invalid", "invalid_request"],
  [401, "", "signed_out", "signed_out"],
  [403, '{"error":"mfa_required"}', "mfa_required", "mfa_required"],
  [403, '["mfa_required"]', "forbidden", "forbidden"],
  [403, "", "forbidden", "forbidden"],
  [404, "", "unavailable", "unavailable"],
  [409, "", "conflict", "conflict"],
  [413, "", "invalid", "invalid_request"],
  [429, "", "unavailable", "unavailable"],
  [200, "<html>", "unavailable", "unavailable"],
] as const)("over HTTP, status %i with %j means %s", async (status, body, reason, moneyReason) => {
  const service = new Hono<{ Bindings: HttpBindings }>();
  const headers: unknown[] = [];
  service.post("*", (context) => {
    const { apikey, authorization, "x-region": region, "content-type": type } = context.req.header();
    headers.push([apikey, authorization, region, type]);
    return context.body(body, status);
  });
  const { fetcher, close } = await listen(service);
  const { dispatch, readers } = clientOver(fetcher);
  await expect(dispatch.directory()).rejects.toStrictEqual(new FieldError(reason));
  await expect(readers.directory()).rejects.toStrictEqual(new FinancialError(moneyReason));
  const sent = [PUBLISHABLE_KEY, `Bearer ${driverLease.token}`, "ap-southeast-1", "application/json"];
  expect(headers).toEqual(Array.from({ length: reason === "unavailable" ? 6 : 2 }, () => sent));
  await close();
});

const signed = `${ORIGIN}/storage/v1/object/sign/field-evidence/${companyId}/${uuid(9)}/${sourceId}/${photoId}`;

test.each([
  [`${signed}?token=a.b-c_d`, true],
  [signed, false],
  [`${signed}?token=`, false],
  [`${signed}?token=a&download=1`, false],
  [`${signed}?token=a?token=b`, false],
  [`${signed}?token=a#top`, false],
  [`${signed.replace(ORIGIN, "https://evil.test")}?token=a`, false],
  [`${signed.replace("https://", "https://user@")}?token=a`, false],
  [`${signed.replace(photoId, uuid(2))}?token=a`, false],
  [`${signed.replace(sourceId, "report-2")}?token=a`, false],
  [`${signed.replace(companyId, uuid(2))}?token=a`, false],
  [`${signed.replace(uuid(9), "..")}?token=a`, false],
  [`${signed}/more?token=a`, false],
  [undefined, false],
])("a proof is opened at its own signed address alone: %s", async (uri, isOpened) => {
  const opened = answered(200, { uri }).intake.openProof(companyId, token, sourceId, photoId);
  if (isOpened) expect((await opened).uri).toBe(uri);
  else await expect(opened).rejects.toStrictEqual(new FieldError("unavailable"));
});

test("a reply of another shape is no answer, and is not asked for again", async () => {
  const replies: [Row[1], unknown, unknown][] = [
    [({ intake }) => intake.download(companyId, token), Array(50).fill(0), Array(51).fill(0)],
    [({ intake }) => intake.inbox(companyId, token), [], {}],
    [({ dispatch }) => dispatch.validate(request), { status: "valid" }, { status: "valid", at: 1 }],
    [
      ({ intake }) => intake.openProof(companyId, token, sourceId, photoId),
      { uri: `${signed}?token=a` },
      { uri: `${signed}?token=a`, at: 1 },
    ],
  ];
  for (const [ask, good, bad] of replies) {
    await ask(answered(200, good));
    const client = answered(200, bad);
    await expect(ask(client)).rejects.toThrow("unavailable");
    expect(client.asked).toHaveLength(1);
  }
});

test("what cannot be asked is not sent", async () => {
  const fetcher = vi.fn<Fetcher>();
  const { intake, financial, dispatch, billing } = clientOver(fetcher);
  await expect(intake.inbox(companyId, "a b")).rejects.toStrictEqual(new FieldError("signed_out"));
  await expect(intake.inbox("../north", token)).rejects.toStrictEqual(new FieldError("invalid"));
  await expect(intake.review(token, "{}", "post")).rejects.toStrictEqual(new FieldError("invalid"));
  await expect(financial.send("<html>", "", token, "post")).rejects.toStrictEqual(
    new FinancialError("invalid_request"),
  );
  await expect(billing.send(bytes, "", token, "preview" as never)).rejects.toStrictEqual(
    new FieldError("invalid"),
  );
  lease = null;
  await expect(dispatch.directory()).rejects.toStrictEqual(new FieldError("forbidden"));
  lease = currentLease;
  expect(fetcher).not.toHaveBeenCalled();
});

const file = photoFile(1);

test.each([
  [200, {}, "stored"],
  [409, {}, "stored"],
  [400, { statusCode: "409" }, "stored"],
  [400, { statusCode: 409 }, "stored"],
  [400, { error: "Duplicate" }, "stored"],
  [400, { message: "The resource Already Exists" }, "stored"],
  [400, { error: "InvalidRequest" }, "unavailable"],
  [400, { statusCode: "413" }, "refused"],
  [402, {}, "refused"],
  [401, {}, "signed_out"],
  [403, { statusCode: "409" }, "unavailable"],
  [500, {}, "unavailable"],
])("an upload answered %i with %j is %s", async (status, reply, outcome) => {
  const { evidence, asked } = answered(status, reply);
  const upload = evidence.upload(currentLease, driver.userId, sourceId, file.photo, file.bytes);
  if (outcome === "stored") await upload;
  else if (outcome === "refused") await expect(upload).rejects.toStrictEqual(new RefusedEvidence());
  else await expect(upload).rejects.toStrictEqual(new FieldError(outcome as never));
  expect(asked).toHaveLength(1);
});

test("a photo that is not the recorded one stays on the phone", async () => {
  const { evidence, asked } = answered(200);
  const upload = (changes: object, content = file.bytes) =>
    evidence.upload(currentLease, driver.userId, sourceId, { ...file.photo, ...changes }, content);
  await expect(upload({ id: "photo-1" })).rejects.toThrow("invalid");
  await expect(upload({ bytes: 1 })).rejects.toThrow(UnreadableEvidence);
  await expect(upload({ bytes: 0 }, new Uint8Array())).rejects.toThrow(UnreadableEvidence);
  expect(asked).toEqual([]);
});

test.each([
  [`${ORIGIN}/api`, PUBLISHABLE_KEY],
  [`${ORIGIN}:8443`, PUBLISHABLE_KEY],
  ["https://api.pantrova.test", PUBLISHABLE_KEY],
  [ORIGIN, "sb_secret_abc"],
])("%s with the key %s is no field server", (origin, publishableKey) => {
  const options = { origin, publishableKey, fetcher: vi.fn<Fetcher>(), lease: () => null };
  expect(() => createHostedFieldClient(options)).toThrow("invalid");
});

import type { HttpBindings } from "@hono/node-server";
import { Hono } from "hono";
import { createFaults } from "../backend/faults";
import { listen } from "../backend/loopback";
import { tokenOf } from "../backend/requests";
import session from "../backend/session.json";
import type { UnknownRecord } from "../src/basics/records";
import { ensure, FieldError, type FieldErrorReason } from "../src/field-protocol/field-error";
import type { FieldIntake } from "../src/field-protocol/intake";
import type { StorageEvidence } from "../src/field-protocol/server-ports";
import type { ExpenseAttachment } from "../src/money-book/costs/photos";
import { createMemoryFieldServer, fieldState, memoryIntake, sha256, uuid } from "./field";
import { COMPANY, driver, office } from "./money";

export const ORIGIN = session.apiOrigin;
export const PUBLISHABLE_KEY = session.publishableKey;

const company = uuid(100);

/** The value with UUIDs for its company and its driver: hosted storage has paths for no others. */
export const hostedIds = <Value>(value: Value): Value =>
  JSON.parse(
    JSON.stringify(value)
      .replaceAll(`"${COMPANY}"`, `"${company}"`)
      .replaceAll(`"${driver.userId}"`, `"${uuid(101)}"`),
  ) as Value;

/** A photo's record, and the file that it is of. */
export function photoFile(n: number) {
  const text = `The ${n}. photo`;
  const photo: ExpenseAttachment = {
    id: uuid(n),
    sha256: sha256(text),
    bytes: text.length,
    mime: "image/png",
  };
  return { photo, bytes: new TextEncoder().encode(text) };
}

type Operation = (
  intake: FieldIntake,
  companyId: string,
  token: string,
  body: UnknownRecord,
) => Promise<unknown>;

const OPERATIONS: Record<string, Operation> = {
  download: (intake, companyId, token) => intake.download(companyId, token),
  intake: (intake, companyId, token, body) => intake.intake(companyId, token, body, "post"),
  result: (intake, companyId, token, body) => intake.intake(companyId, token, body, "result"),
  inbox: (intake, companyId, token) => intake.inbox(companyId, token),
  "delivery-review": (intake, _, token, body) => intake.review(token, body as never, "post"),
  "delivery-result": (intake, _, token, body) => intake.review(token, body as never, "result"),
  async proof(intake, companyId, token, body) {
    const { uri } = await intake.openProof(
      companyId,
      token,
      String(body["sourceId"]),
      String(body["photoId"]),
    );
    return { uri };
  },
};
const STATUSES: Partial<Record<FieldErrorReason, number>> = { invalid: 400, forbidden: 403, conflict: 409 };

/** One company's field server and its photos, behind HTTP, with one trip assigned. */
export async function startHostedField() {
  const faults = createFaults();
  const photos = new Map<string, { text: string; mime: string | undefined }>();
  const hosted: StorageEvidence = {
    sessionId: "sign-in-1",
    async check(path, photo) {
      const stored = photos.get(path);
      ensure(stored, "unavailable");
      ensure(sha256(stored.text) === photo.sha256 && stored.mime === photo.mime);
    },
    sign: async (path) => `${ORIGIN}/storage/v1/object/sign/field-evidence/${path}?token=signed`,
  };
  const server = createMemoryFieldServer(hostedIds(fieldState()), [hostedIds(driver), hostedIds(office)]);
  server.evidence = { verified: [], deliveries: [], proofReads: [] };
  const intake = memoryIntake(server, { hosted });

  const service = new Hono<{ Bindings: HttpBindings }>();
  service.use(faults.middleware);
  service.post("/functions/v1/field/v1/companies/:company/field/:operation", async (context) => {
    const { company: companyId, operation } = context.req.param();
    const reply = await OPERATIONS[operation]!(intake, companyId, tokenOf(context), await context.req.json());
    return context.json(reply as object);
  });
  const photoPath = "/field-evidence/:path{.+}";
  service.post(`/storage/v1/object${photoPath}`, async (context) => {
    const path = context.req.param("path");
    if (photos.has(path)) return context.json({ statusCode: "409", error: "Duplicate" }, 400);
    photos.set(path, { text: await context.req.text(), mime: context.req.header("content-type") });
    return context.json({ Key: path });
  });
  service.get(`/storage/v1/object/sign${photoPath}`, (context) =>
    context.text(photos.get(context.req.param("path"))!.text),
  );
  service.onError((failure, context) => {
    if (!(failure instanceof FieldError)) throw failure;
    return context.json({ error: failure.reason }, (STATUSES[failure.reason] ?? 503) as never);
  });

  return { ...(await listen(service)), server, photos, failNext: faults.failNext };
}

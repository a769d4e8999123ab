import type { HttpBindings } from "@hono/node-server";
import { Hono } from "hono";
import { createFaults } from "../backend/faults";
import { listen } from "../backend/loopback";
import session from "../backend/session.json";
import { ensure } from "../src/field-protocol/field-error";
import type { StorageEvidence } from "../src/field-protocol/server-ports";
import { createFieldFront } from "../src/field-server/hosted/field-front";
import type { HostedRequestServices } from "../src/field-server/hosted/hosted-field-server";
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
  const front = createFieldFront({
    request: async (token, companyId) =>
      ({ session: { token, companyId }, intake }) as unknown as HostedRequestServices,
    onboard: async () => ({ fieldRows: "added" }),
  });
  service.mount("/functions/v1", front.fetch);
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

  return { ...(await listen(service)), server, photos, failNext: faults.failNext };
}

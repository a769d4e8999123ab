/*
 * Runs a field server for tests, with photo storage at the same address. Calls under /functions/v1
 * pass through the front to one intake over state in memory, while uploads under /storage/v1 land
 * in a map. The evidence given to the intake reads that same map.
 */
import type { HttpBindings } from "@hono/node-server";
import { Hono } from "hono";
import { createFaults } from "../../backend/faults";
import { listen } from "../../backend/loopback";
import session from "../../backend/session.json";
import type { FieldLimits } from "../../src/field-protocol/limits";
import { createFieldFront } from "../../src/field-server/hosted/field-front";
import type { HostedRequestServices } from "../../src/field-server/hosted/hosted-field-server";
import type { ExpenseAttachment } from "../../src/money-book/costs/photos";
import { createMemoryFieldServer, fieldState, memoryIntake, sha256, uuid } from "../records/field";
import { COMPANY, driver, office } from "../records/money";
import { createMemoryPhotos } from "./memory-photos";

export const ORIGIN = session.apiOrigin;
export const PUBLISHABLE_KEY = session.publishableKey;

/**
 * Takes the place of COMPANY. hostedIds matches the quotes too, so an ID is swapped only where it
 * is a whole JSON string.
 */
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
  // The text is plain ASCII, so its length is also its size in bytes: "The 7. photo" has 12 of
  // both.
  const photo: ExpenseAttachment = {
    id: uuid(n),
    sha256: sha256(text),
    bytes: text.length,
    mime: "image/png",
  };
  return { photo, bytes: new TextEncoder().encode(text) };
}

/** One company's field server and its photos, behind HTTP, with one trip assigned. */
export async function startHostedField(limits?: FieldLimits) {
  const faults = createFaults();
  const { photos, storage, evidence } = createMemoryPhotos();
  const server = createMemoryFieldServer(hostedIds(fieldState()), [hostedIds(driver), hostedIds(office)]);
  server.evidence = { verified: [], deliveries: [], proofReads: [] };
  const intake = memoryIntake(server, { hosted: evidence("sign-in-1"), ...(limits && { limits }) });

  const service = new Hono<{ Bindings: HttpBindings }>();
  // Added before the routes, since Hono runs handlers in that order: requests to the front and to
  // the storage both pass it first.
  service.use(faults.middleware);
  const front = createFieldFront({
    // Takes any token and company. Only the session and the intake are there; the cast hides that
    // other services are absent.
    request: async (token, companyId) =>
      ({ session: { token, companyId }, intake }) as unknown as HostedRequestServices,
    onboard: async () => ({ fieldRows: "added" }),
  });
  service.mount("/functions/v1", front.fetch);
  service.route("/storage/v1", storage);

  return { ...(await listen(service)), server, photos, failNext: faults.failNext };
}

import { Hono } from "hono";
import { compress } from "hono/compress";
import { isRecord } from "../../basics/records";
import type { Digest } from "../../field-protocol/checks";
import {
  AlreadyReported,
  CompanyFull,
  ensure,
  FieldError,
  entryOf,
  sentenceOf,
  type FieldErrorReason,
} from "../../field-protocol/field-error";
import { withoutKnown } from "../../field-protocol/hosted/known-rows";
import { CostError } from "../../money-book/cost-error";
import { FinancialError, type FinancialReason } from "../../money-book/financial-error";
import { TripError } from "../../trips/checks";
import { faultFacts, placeOf } from "../fault-facts";
import { FIELD_OPERATIONS, type Posted } from "./field-operations";
import type { HostedFieldServer } from "./hosted-field-server";
import { readCapped } from "./read-capped";
import { digestOf } from "./storage-evidence";

/** A report is at most 64,000 characters long, and within a request each of them can take up to four bytes. */
const MOST_BYTES = 256 * 1024;

const STATUSES = {
  invalid: 400,
  invalid_request: 400,
  unsupported: 400,
  signed_out: 401,
  forbidden: 403,
  mfa_required: 403,
  conflict: 409,
  unavailable: 503,
} as const satisfies Record<FieldErrorReason | FinancialReason, number>;

/**
 * The field server behind HTTP, for any host that answers standard requests. Phones repeat a request that was
 * answered with a status from 500 up, and hold back their other reports until it succeeds: so a bad request never
 * gets such a status.
 */
export function createFieldFront({ request, onboard }: Pick<HostedFieldServer, "request" | "onboard">): Hono {
  const front = new Hono();
  // After some months the office reads megabytes at each opening, mostly over a mobile line.
  front.use(compress());
  const company = "/field/v1/companies/:company";

  front.post(`${company}/field/:operation`, async (context) => {
    const { company: companyId, operation } = context.req.param();
    // Checked first: the log names the operation of later failures, and must hold no text of strangers.
    ensure(Object.hasOwn(FIELD_OPERATIONS, operation));
    // The body is read only once the sender is known to be a member.
    const services = await request(tokenOf(context.req.header("authorization")), companyId);
    const bytes = await received(context.req.raw);
    if (!bytes) return context.json({ error: "invalid" }, 413);
    const also = context.req.query("also")?.split(",") ?? [];
    const posted = postedIn(bytes);
    const reply = await FIELD_OPERATIONS[operation]!(services, { ...posted, also });
    return context.json((await withoutKnown(operation, reply, posted.content["known"], digest)) as object);
  });

  front.post(`${company}/onboard`, async (context) =>
    context.json(await onboard(tokenOf(context.req.header("authorization")), context.req.param("company"))),
  );

  // Never 404: while a new version of this server starts, the host answers 404, and phones then try again.
  front.notFound((context) => context.json({ error: "invalid" }, 400));
  front.onError((failure, context) => {
    const reason = reasonOf(failure);
    const operation = context.req.param("operation") ?? "onboard";
    if (failure instanceof CompanyFull) {
      // Only whoever runs the server can help, and has to know whom.
      console.warn("company full", context.req.param("company"), operation);
      return context.json({ error: failure.reason, companyFull: true }, STATUSES.unavailable);
    }
    // These two refusals can keep somebody, or a whole company, from their work until the people who run this
    // server enter them, or mend a setting. All others are the caller's own affair, and aren't logged.
    if (reason === "unavailable" || reason === "forbidden")
      console.warn(`field request ${reason}`, operation, placeOf(failure));
    if (failure instanceof AlreadyReported) {
      return context.json({ error: failure.reason, alreadyReported: true }, STATUSES.conflict);
    }
    const sentence = sentenceOf(failure);
    const entry = entryOf(failure);
    if (reason) {
      const refusal = { error: reason, ...(sentence && { sentence }), ...(entry && { entry }) };
      return context.json(refusal, STATUSES[reason]);
    }
    console.error("field request failed", operation, faultFacts(failure));
    return context.json({ error: "unavailable" }, 500);
  });
  return front;
}

const digest: Digest = (text) => digestOf(new TextEncoder().encode(text));

function tokenOf(authorization: string | undefined): string {
  return /^Bearer (.+)$/.exec(authorization ?? "")?.[1] ?? "";
}

/** What was posted; null when it is too long. */
async function received(request: Request): Promise<Uint8Array | null> {
  try {
    const bytes = await readCapped(request, MOST_BYTES);
    // The rest is read and thrown away: while a phone is still sending, an answer would only break its connection.
    if (!bytes) await request.body?.pipeTo(new WritableStream());
    return bytes;
  } catch {
    // The line broke, and nobody is there to be answered.
    throw new FieldError("unavailable");
  }
}

function postedIn(bytes: Uint8Array): Omit<Posted, "also"> {
  try {
    const text = new TextDecoder("utf-8", { fatal: true }).decode(bytes);
    const content: unknown = JSON.parse(text);
    if (isRecord(content)) return { text, content };
  } catch {
    // Text that isn't JSON is refused below.
  }
  throw new FieldError("invalid");
}

/** What the caller is told; undefined for a fault of the server's own. */
function reasonOf(failure: Error): keyof typeof STATUSES | undefined {
  if (failure instanceof FieldError || failure instanceof FinancialError) return failure.reason;
  if (failure instanceof TripError) {
    return failure.message === "Trip version conflict" ? "conflict" : "invalid";
  }
  // Stored records that can't be read were refused as "unavailable" before this: what fails here was posted.
  if (failure instanceof CostError || failure instanceof SyntaxError) return "invalid";
  return undefined;
}

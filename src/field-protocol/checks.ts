import { isCanonicalTime } from "../money-book/dates";
import type { ActorFacts } from "../money-book/model/snapshots";
import { hasExactKeys, isRecord } from "../money-book/records";
import { id } from "../trips/checks";
import { ensure } from "./field-error";

/** The one writer of canonical texts, under the name that the field protocol knows it by. */
export { financialJson as json } from "../money-book/canonical-json";

/** SHA-256 of a text's UTF-8 bytes, in lower-case hexadecimal. */
export type Digest = (text: string) => Promise<string>;

/** Who acts on a company's field work: drivers on their own, the office on money, or the office on deliveries. */
export type AccessMode = "driver" | "office" | "field";

/** "post" commits a request once; "result" only asks for the stored outcome of the same request. */
export type SendMode = "post" | "result";

export function exact<Key extends string>(
  value: unknown,
  keys: readonly Key[],
): asserts value is Record<Key, unknown> {
  ensure(hasExactKeys(value, keys));
}

export function iso(value: unknown): asserts value is string {
  ensure(isCanonicalTime(value));
}

export function fingerprint(value: unknown): asserts value is string {
  ensure(typeof value === "string" && /^[0-9a-f]{64}$/.test(value));
}

/** A text that says something; it is kept as it came. */
export function nameText(value: unknown, limit = 160): asserts value is string {
  ensure(typeof value === "string" && value.trim() !== "" && value.length <= limit);
}

export function isWhole(value: unknown, least: number): value is number {
  return Number.isSafeInteger(value) && (value as number) >= least;
}

/** A message of a later protocol is no broken message: it is "unsupported" here. */
export function protocolIn(message: unknown, versions: readonly number[]): void {
  ensure(isRecord(message) && isWhole(message["protocol"], 1));
  ensure(versions.includes(message["protocol"]), "unsupported");
}

export function protocolVersion(message: unknown): void {
  protocolIn(message, [1]);
}

export function sendMode(mode: unknown): asserts mode is SendMode {
  ensure(mode === "post" || mode === "result");
}

export function authorize(
  actor: ActorFacts | null | undefined,
  companyId: string,
  mode: AccessMode = "driver",
): asserts actor is ActorFacts {
  ensure(actor && actor.companyId === companyId && actor.active === true && mayAct(actor, mode), "forbidden");
  id(actor.userId);
  id(actor.companyId);
}

function mayAct({ role, aal }: ActorFacts, mode: AccessMode): boolean {
  if (mode === "driver") return role === "driver" && (aal === "aal1" || aal === "aal2");
  if (role !== "owner" && role !== "office") return false;
  return aal === "aal2" || (mode === "field" && role === "office" && aal === "aal1");
}

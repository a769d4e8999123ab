import { isCanonicalTime } from "../basics/dates";
import { hasExactKeys, isRecord, type NamesIn } from "../basics/records";
import { isWhole } from "../basics/whole-numbers";
import type { ActorFacts } from "../money-book/model/snapshots";
import { id } from "../trips/checks";
import { ensure } from "./field-error";

/** The one writer of canonical texts, under the name that the field protocol knows it by. */
export { financialJson as json } from "../money-book/canonical-json";

/** SHA-256 of a text's UTF-8 bytes, in lower-case hexadecimal. */
export type Digest = (text: string) => Promise<string>;

/**
 * Who may act. false: a driver. true: office staff with their authenticator. "field": office staff without it,
 * too, since they may see to deliveries and planning.
 */
export type AccessMode = boolean | "field";

/** "post" commits a request once; "result" only asks for the stored outcome of the same request. */
export type SendMode = "post" | "result";

/** Requires a record of these members and no others; their names stand in one text, with spaces between. */
export function exact<Keys extends string>(
  value: unknown,
  keys: Keys,
): asserts value is Record<NamesIn<Keys>, unknown> {
  ensure(hasExactKeys(value, keys.split(" ")));
}

export function iso(value: unknown): asserts value is string {
  ensure(isCanonicalTime(value));
}

export function fingerprint(value: unknown): asserts value is string {
  ensure(typeof value === "string" && /^[0-9a-f]{64}$/.test(value));
}

/** Requires a text that isn't blank. Spaces around it are kept. */
export function nameText(value: unknown, limit = 160): asserts value is string {
  ensure(typeof value === "string" && value.trim() !== "" && value.length <= limit);
}

/** Refuses a message of a later protocol as "unsupported", not as a broken one. */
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
  mode: AccessMode = false,
): asserts actor is ActorFacts {
  ensure(actor && actor.companyId === companyId && actor.active === true && mayAct(actor, mode), "forbidden");
  id(actor.userId);
  id(actor.companyId);
}

function mayAct({ role, aal }: ActorFacts, mode: AccessMode): boolean {
  if (mode === false) return role === "driver" && (aal === "aal1" || aal === "aal2");
  if (role !== "owner" && role !== "office") return false;
  return aal === "aal2" || (mode === "field" && role === "office" && aal === "aal1");
}

/*
 * Reads a member's dispatch request from its row and returns it only if the seal, the parse, the
 * company and the canonical text all hold.
 */
import type { JournalConnection } from "../../basics/journal-row";
import { json, type Digest } from "../../field-protocol/checks";
import { parseDispatchRequest, type DispatchRequest } from "../../field-protocol/dispatch/dispatch-messages";
import type { FieldOwner } from "../../field-protocol/download";
import { ensure } from "../../field-protocol/field-error";

/** The member's kept dispatch request. Fails when the row is damaged or belongs to another company. */
export async function readDispatchOriginal(
  connection: Pick<JournalConnection, "queryFirst">,
  { companyId, userId }: FieldOwner,
  digest: Digest,
): Promise<DispatchRequest | null> {
  const row = await connection.queryFirst<{ bytes: string; sha256: string }>(
    "SELECT bytes, sha256 FROM field_dispatch_originals WHERE company_id = ? AND user_id = ?",
    [companyId, userId],
  );
  if (!row) return null;
  // The digest covers the stored text as it is, so this comes before any parsing.
  ensure((await digest(row.bytes)) === row.sha256, "unavailable");
  const request = parseStored(row.bytes);
  // A failed parse gives null, which fails the company comparison. Writing the request out again
  // catches text that parses but isn't canonical, such as one with a trailing space.
  ensure(request?.companyId === companyId && json(request) === row.bytes, "unavailable");
  return request;
}

function parseStored(bytes: string): DispatchRequest | null {
  // Turns a throw into null, so that the caller's check reports it as "unavailable".
  try {
    return parseDispatchRequest(JSON.parse(bytes));
  } catch {
    return null;
  }
}

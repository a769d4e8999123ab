import { exact, json, type Digest } from "../../field-protocol/checks";
import {
  parseDispatchResult,
  type DispatchReceipt,
  type DispatchRequest,
} from "../../field-protocol/dispatch/dispatch-messages";
import { ensure } from "../../field-protocol/field-error";
import { expenseActorFacts } from "../../money-book/admission";
import type { ActorFacts } from "../../money-book/model/snapshots";
import type { FieldSql } from "../ports";
import { intact } from "./stored-rows";

/** What is kept of a committed request: three canonical texts, and the digest that binds them. */
interface ReceiptTexts {
  actor: string;
  bytes: string;
  receipt: string;
}

export async function saveDispatchReceipt(
  tx: FieldSql,
  actor: ActorFacts,
  request: DispatchRequest,
  receipt: DispatchReceipt,
  digest: Digest,
): Promise<void> {
  const texts = { actor: json(expenseActorFacts(actor)), bytes: json(request), receipt: json(receipt) };
  await tx.execute(
    "INSERT INTO field_dispatch_completed(company_id,user_id,request_id,bytes,receipt,actor,sha256) VALUES (?,?,?,?,?,?,?)",
    [
      actor.companyId,
      actor.userId,
      request.requestId,
      texts.bytes,
      texts.receipt,
      texts.actor,
      await sealOf(texts, digest),
    ],
  );
}

/**
 * The receipt of this request, if it was committed. Its sender gets it even after a change of role. "conflict" when
 * somebody else has used the request id, or the sender has used it for another request.
 */
export async function readDispatchReceipt(
  tx: FieldSql,
  actor: ActorFacts,
  request: DispatchRequest,
  digest: Digest,
): Promise<DispatchReceipt | null> {
  const row = await tx.queryFirst<ReceiptTexts & { user_id: string; sha256: string }>(
    "SELECT user_id,bytes,receipt,actor,sha256 FROM field_dispatch_completed WHERE company_id=? AND request_id=?",
    [actor.companyId, request.requestId],
  );
  if (!row) return null;
  ensure((await sealOf(row, digest)) === row.sha256, "unavailable");

  const sender = await intact((): unknown => JSON.parse(row.actor));
  exact(sender, "companyId userId role active aal");
  ensure(
    row.user_id === actor.userId &&
      sender.userId === actor.userId &&
      sender.companyId === actor.companyId &&
      sender.active === true &&
      (sender.aal === "aal2" || (sender.aal === "aal1" && sender.role === "office")) &&
      row.bytes === json(request),
    "conflict",
  );
  return intact(() => {
    const reply = { status: "committed", receipt: JSON.parse(row.receipt) as unknown };
    const result = parseDispatchResult(reply, request, actor.userId);
    ensure(result.status === "committed");
    return result.receipt;
  });
}

/** Refuses the id of a new review or money event when a committed dispatch request has it. */
export async function requireUnusedDispatchId(
  tx: FieldSql,
  companyId: string,
  requestId: unknown,
): Promise<void> {
  ensure(typeof requestId === "string", "unavailable");
  const used = await tx.queryFirst(
    "SELECT 1 FROM field_dispatch_completed WHERE company_id=? AND request_id=?",
    [companyId, requestId],
  );
  ensure(!used, "conflict");
}

function sealOf({ actor, bytes, receipt }: ReceiptTexts, digest: Digest): Promise<string> {
  return digest(json({ actor, bytes, receipt }));
}

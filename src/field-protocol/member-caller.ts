import type { ActorFacts } from "../money-book/model/snapshots";
import { authorize, type AccessMode } from "./checks";
import { ensure } from "./field-error";
import type { FieldServerTransaction } from "./server-ports";

/** The caller as first seen. They must still be the same user in the same role at every later look. */
export interface MemberCaller {
  actor: ActorFacts;
  recheck(): Promise<void>;
}

export async function callerOf(
  transaction: FieldServerTransaction,
  companyId: string,
  mode: AccessMode,
): Promise<MemberCaller> {
  const actor = await transaction.authorize();
  authorize(actor, companyId, mode);
  return {
    actor,
    async recheck() {
      const now = await transaction.authorize();
      authorize(now, companyId, mode);
      ensure(now.userId === actor.userId && now.role === actor.role, "forbidden");
    },
  };
}

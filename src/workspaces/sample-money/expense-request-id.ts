import { crypto } from "../../platform/crypto";

/** A new id for a request that changes the sample company's money. */
export const expenseRequestId = crypto.randomUuid;

import { ensure } from "../../field-protocol/field-error";
import type { FieldTransactionRunner } from "../ports";

/**
 * The most transactions that one user can have open or waiting. To split fuel, a phone asks for the costs of up to
 * 20 trips at once.
 */
const MOST_OF_USER = 25;
/** A company's transactions wait for each other in the database anyway: while one works, the next gets ready. */
const MOST_OF_COMPANY = 2;

/** The transactions in which a user asks about a company. */
export type TransactionOf = (userId: string, companyId: string) => FieldTransactionRunner;

/**
 * Leaves connections to the database for every company: only a few transactions of each run at a time, and the
 * others wait here, in the order asked. A user who asks for too much at once is refused as "unavailable", or their
 * colleagues would wait for all of it.
 */
export function createFairShare(transaction: FieldTransactionRunner): TransactionOf {
  const askedByUser = new Map<string, number>();
  const inLine = createLines(MOST_OF_COMPANY);

  return (userId, companyId) => async (body) => {
    const others = askedByUser.get(userId) ?? 0;
    ensure(others < MOST_OF_USER, "unavailable");
    askedByUser.set(userId, others + 1);
    try {
      return await inLine(companyId, () => transaction(body));
    } finally {
      const left = askedByUser.get(userId)! - 1;
      if (left > 0) askedByUser.set(userId, left);
      else askedByUser.delete(userId);
    }
  };
}

/** Lets in so many pieces of work under each key at a time. The others wait, in the order asked. */
export function createLines(mostAtOnce: number) {
  const lines = new Map<string, { running: number; waiting: (() => void)[] }>();

  return async <Result>(key: string, work: () => Promise<Result>): Promise<Result> => {
    const line = lines.get(key) ?? { running: 0, waiting: [] };
    lines.set(key, line);
    if (line.running < mostAtOnce) line.running += 1;
    else await new Promise<void>((enter) => line.waiting.push(enter));
    try {
      return await work();
    } finally {
      // The next one in line takes the place that is now free, so `running` stays.
      const enterNext = line.waiting.shift();
      if (enterNext) enterNext();
      else line.running -= 1;
      if (line.running === 0) lines.delete(key);
    }
  };
}

import { createEncryptedDatabase, type EncryptedDatabase } from "../../src/storage/encrypted-database";
import { createEvaluation } from "../../src/workspaces/evaluation/evaluation";
import { EVALUATION_DATABASE } from "../../src/workspaces/evaluation/evaluation-database";
import { createClock } from "../clock";
import { withMoments } from "../moments";
import { createMemoryPhone } from "../phone/phone";
import { createMemoryStorage } from "../phone/storage";
import { AFTER_SAMPLES } from "./company-desk";

/**
 * The evaluation as one run of the app has it, on a phone in memory. The moment is called before and after
 * each statement of its database.
 */
export function createEvaluationDesk({
  storage = createMemoryStorage(),
  phone = createMemoryPhone(),
  moment = () => {},
} = {}) {
  const clock = createClock(AFTER_SAMPLES);
  const database = createEncryptedDatabase(EVALUATION_DATABASE, storage);
  const watched: EncryptedDatabase = {
    open: async () => withMoments(await database.open(), moment),
    transaction: (work) => database.transaction((connection) => work(withMoments(connection, moment))),
  };
  /** Opens the evaluation, as each visit of its screen does. */
  const open = () => createEvaluation({ database: watched, newRequestId: phone.crypto.randomUuid, clock });
  return { storage, clock, database, open, runtime: open() };
}

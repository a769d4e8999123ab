import { crypto } from "../../platform/crypto";
import { isSessionPreview } from "../../session/settings";
import { deviceStorage } from "../../storage/device-storage";
import { createEncryptedDatabase } from "../../storage/encrypted-database";
import { createEvaluation, type EvaluationRuntime } from "./evaluation";
import { EVALUATION_DATABASE } from "./evaluation-database";

/** The database on this device. It is opened when it is first used. */
const evaluationDatabase = createEncryptedDatabase(EVALUATION_DATABASE, deviceStorage);

/** Each visit of its screen has a runtime of its own. They share the database. */
export function openEvaluationRuntime(isPreview = isSessionPreview): EvaluationRuntime {
  if (!isPreview) throw new Error("Local evaluation is unavailable in connected builds.");
  return createEvaluation({ database: evaluationDatabase, newRequestId: crypto.randomUuid });
}

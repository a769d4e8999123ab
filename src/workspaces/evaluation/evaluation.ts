/*
 * Puts the evaluation together: a session whose user picks the situation, and the shared local
 * operations running on one made-up company. The session is made first, because the operations
 * take it twice, as the session they follow and as the guard that checks their leases. A switch of
 * situation therefore reaches the screens and the service alike.
 */
import { systemTimers, type TimerPorts } from "../../basics/expiry-timer";
import { requireFinancial } from "../../money-book/financial-error";
import type { EncryptedDatabase } from "../../storage/encrypted-database";
import type { LocalCompanies } from "../local-operations/local-company";
import { createLocalOperations, type LocalOperations } from "../local-operations/local-operations";
import { EVALUATION_TABLES } from "./evaluation-database";
import { createEvaluationSession, type EvaluationSession } from "./evaluation-session";
import {
  evaluationCompany,
  evaluationCustomer,
  evaluationDriver,
  evaluationSources,
  initialEvaluationBook,
} from "./fixtures";

/** The office's work on made-up records, under access that changes as its user says. */
export interface EvaluationRuntime extends LocalOperations {
  readonly session: EvaluationSession;
  /** Ends the session, and with it whatever still works under it. */
  dispose(): void;
}

export interface EvaluationPorts {
  database: EncryptedDatabase;
  /** A new random UUID. */
  newRequestId(): string;
  clock?: TimerPorts;
}

/**
 * The list has one id, and `of` refuses any other as forbidden instead of returning nothing, so
 * callers need no check for a missing company.
 */
const companies: LocalCompanies = {
  ids: [evaluationCompany],
  of(companyId) {
    requireFinancial(companyId === evaluationCompany, "forbidden");
    return {
      driver: evaluationDriver,
      customer: evaluationCustomer,
      sources: evaluationSources,
      initialBook: initialEvaluationBook,
    };
  },
};

export function createEvaluation({
  database,
  newRequestId,
  clock = systemTimers,
}: EvaluationPorts): EvaluationRuntime {
  const session = createEvaluationSession(clock.now);
  // Only the parts named here are passed on.
  const { service, initialize, navigation, action } = createLocalOperations({
    database,
    tables: EVALUATION_TABLES,
    companies,
    session,
    guard: session,
    rules: { requiresAllowedAction: false, offersSplitTrips: true },
    newRequestId,
    clock,
  });
  // `dispose` can be handed over without its session because it does not use `this`. It ends the
  // session only; the database belongs to the caller and stays open.
  return { session, service, initialize, dispose: session.dispose, navigation, action };
}

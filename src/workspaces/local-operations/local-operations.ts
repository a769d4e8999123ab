/*
 * Joins the parts that let the office work on company money without a server. One set of books
 * serves both the readers and the service, so what the service posts is what the readers show
 * next. Each navigation or action controller gets those readers, a journal for its scope, and the
 * service as its sender. Journals and books use the same database.
 */
import { systemTimers, type TimerPorts } from "../../basics/expiry-timer";
import type { LeaseGuard } from "../../field-server/ports";
import type { ActionIntent } from "../../money-book/messages/source-actions";
import type { RetainedScope } from "../../requests/retained-journal";
import type { SessionSource } from "../../requests/session-boundary";
import { createSourceAction, type SourceActionWorkflow } from "../../requests/source-actions/source-action";
import { createSourceNavigation, type SourceNavigation } from "../../requests/source-navigation";
import { sqlOperationJournal } from "../../requests/sql-journals";
import type { EncryptedDatabase } from "../../storage/encrypted-database";
import { createLocalBooks, type BookTables } from "./local-books";
import type { LocalCompanies } from "./local-company";
import { createLocalSourceReaders, type FormRules } from "./local-readers";
import { createLocalService, type LocalOperationService } from "./local-service";

/** The office's work on the money of companies that are on this device alone. */
export interface LocalOperations {
  readonly service: LocalOperationService;
  /** Must end before anything else is called, in every run of the app. */
  initialize(): Promise<void>;
  /** Each call makes a new controller, which its caller disposes. */
  navigation(scope: RetainedScope): SourceNavigation;
  action(scope: RetainedScope, intent: ActionIntent): SourceActionWorkflow;
}

export interface LocalOperationsPorts {
  database: EncryptedDatabase;
  tables: BookTables;
  companies: LocalCompanies;
  session: SessionSource;
  guard: LeaseGuard;
  rules: FormRules;
  /** A new random UUID. */
  newRequestId(): string;
  clock?: TimerPorts;
}

export function createLocalOperations(ports: LocalOperationsPorts) {
  const { database, tables, companies, session, guard, rules, newRequestId, clock = systemTimers } = ports;
  const books = createLocalBooks(database, tables, companies);
  const readers = createLocalSourceReaders({ books, guard, companies }, rules);
  // The service takes its time from the same clock as the controllers, so one replaced clock moves
  // both.
  const service = createLocalService({ books, companies, session, guard, now: clock.now });
  // Made per call because the journal belongs to one scope. Readers, service, session and clock
  // are shared by all controllers.
  const portsOf = (scope: RetainedScope) => ({
    readers,
    journal: sqlOperationJournal(database.open, scope),
    sender: service,
    session,
    clock,
  });
  const operations: LocalOperations = {
    service,
    initialize: books.initialize,
    navigation: (scope) => createSourceNavigation(scope, portsOf(scope)),
    // Only an action is given `newRequestId`; navigation gets no means of making request ids.
    action: (scope, intent) => createSourceAction(scope, intent, { ...portsOf(scope), newRequestId }),
  };
  // The books go out beside the operations, so that other code of the workspace uses these and not
  // a second set.
  return { books, ...operations };
}

import type { AdmissionLink } from "../field-protocol/admission";
import type { Digest } from "../field-protocol/checks";
import type { SetupRecord } from "../field-protocol/dispatch/setup-records";
import type { FieldLimits } from "../field-protocol/limits";
import type {
  EvidenceRows,
  FieldServer,
  ReadProof,
  StorageEvidence,
  VerifyEvidence,
} from "../field-protocol/server-ports";
import type { FieldState } from "../field-protocol/state";
import type { BookState, ChildKind, KeyKind, KeyRef } from "../money-book/book/book-state";
import type { MoneyBook } from "../money-book/book/money-book";
import type { FinancialSummaries } from "../money-book/messages/financial-read";
import type { BookJournalEntry, MoneyEvent } from "../money-book/model/events";
import type { EntityKind, EntityValues } from "../money-book/model/records";
import type { ActorFacts, CompanyRole, DriverFacts } from "../money-book/model/snapshots";
import type { ReadProjection } from "../money-book/projections/financial-read";
import type { RequiredSubjects } from "../money-book/views/follow-up";
import type { SqlRow, SqlValue } from "../platform/ports";
import type { CompanySessionLease } from "../session/company-session";
import type { ProvenStates } from "./store/proven-states";

/** What the store and the services of the field server are made of, and hand each other. */

/** The statements of one transaction, with "?" for each parameter. */
export interface FieldSql {
  /** Both are absent over the phone's SQLite. */
  readonly dialect?: "postgres";
  readonly proven?: ProvenStates;
  queryFirst<Row = SqlRow>(statement: string, parameters?: readonly SqlValue[]): Promise<Row | null>;
  queryAll<Row = SqlRow>(statement: string, parameters?: readonly SqlValue[]): Promise<Row[]>;
  execute(statement: string, parameters?: readonly SqlValue[]): Promise<{ changes: number }>;
}

/** Runs the body in one transaction: committed when it ends, rolled back when it throws. */
export type FieldTransactionRunner = <Result>(body: (tx: FieldSql) => Promise<Result>) => Promise<Result>;

/** The caller's look at its own sign-in, again and again while a transaction runs. It throws to end it. */
export type Recheck = () => void | Promise<void>;

/** What must hold before first rows are made. A hook refuses by throwing. */
export interface FieldStoreHooks {
  /** Before the first field state rows. */
  empty(tx: FieldSql): Promise<void>;
  /** Before a company's first setup records. */
  company(tx: FieldSql, companyId: string): Promise<void>;
  /** Before the first money books. */
  journals(tx: FieldSql): Promise<void>;
}

export interface SetupReply<Result> {
  result: Result;
  /** The whole new list of records, and the next state. Absent when nothing is written. */
  next?: { records: readonly SetupRecord[]; state: FieldState };
}

export interface FieldSetupStorage {
  initialize(companyIds: readonly string[]): Promise<void>;
  transaction<Result>(
    companyId: string,
    body: (
      tx: FieldSql,
      state: FieldState,
      records: readonly SetupRecord[],
    ) => Promise<SetupReply<Result>> | SetupReply<Result>,
    check: Recheck,
  ): Promise<Result>;
}

/** Names the records that a read needs, and answers with those that are loaded already: some name others. */
export interface Reads {
  event(requestId: string): BookJournalEntry | null;
  entity<Kind extends EntityKind>(kind: Kind, id: string): EntityValues[Kind] | null;
  children(kind: ChildKind, parentId: string): readonly string[];
  key(kind: KeyKind, value: string): KeyRef | null;
  /** What the step moves, rather than reads. */
  summary(view: SummaryView, subject: string): void;
}
export type ReadPlan = (reads: Reads) => void;

/** The lists and statements of a company's money. The figures of the first two are no more than their lines. */
export type HistoryView = "expenses" | "collections" | SummaryView;
export type SummaryView = "customer" | "driver" | "reimbursements";

/** In place of a driver, for the expenses or collections of them all. */
export const ALL_DRIVERS = "*";

/** All lines of a subject, in the order of the book, and what they come to. */
export interface SubjectHistory extends ReadProjection {
  /** Another whenever anything of the above is. */
  mark: unknown;
}

/** The figures of the subjects that were asked for. */
export type SummaryLookup = <View extends SummaryView>(
  view: View,
  subject: string,
) => FinancialSummaries[View];

/**
 * The company's book as one transaction sees it, however it is stored. It checks nobody: its callers have
 * admitted their reader.
 */
export interface FieldMoneyPort {
  readonly companyId: string;
  readonly revision: number;
  event(requestId: string): Promise<BookJournalEntry | null>;
  link(by: "source" | "book", id: string): Promise<AdmissionLink | null>;
  /** In the order in which they were admitted. */
  links(): Promise<readonly AdmissionLink[]>;
  /** The book as far as the plan names it. Nothing else of it may be read. */
  state(plan: ReadPlan): Promise<BookState>;
  history(view: HistoryView, subject: string): Promise<SubjectHistory>;
  summaries(subjects: readonly (readonly [view: SummaryView, subject: string])[]): Promise<SummaryLookup>;
  /** All whom the book's money is about. */
  subjects(): Promise<RequiredSubjects>;
  /** The name that the office last had for a driver, if it ever named them in the book. */
  driverLabel(driverId: string): Promise<string | null>;
  /** What no service needs: it takes as long as the book has become. */
  whole(): Promise<MoneyBook>;
}

export interface FieldFinancialSnapshot {
  readonly state: FieldState;
  readonly setup: readonly SetupRecord[];
  readonly money: FieldMoneyPort;
  readonly evidence: EvidenceRows;
}

export interface FinancialReply<Result> {
  result: Result;
  /** One new event of the book. */
  event?: MoneyEvent;
  /** When the event was made of a driver's claim. */
  link?: AdmissionLink;
}

/** Shows the body one company's money, and applies at most one event and one link. */
export interface MoneyTransactions<Snapshot> {
  transaction<Result>(
    companyId: string,
    body: (snapshot: Snapshot) => Promise<FinancialReply<Result>> | FinancialReply<Result>,
    check: Recheck,
  ): Promise<Result>;
}

export interface FieldFinancialStorage extends MoneyTransactions<FieldFinancialSnapshot> {
  initialize(companyIds: readonly string[]): Promise<unknown>;
  /** "conflict" for a request id that an event of the company's book carries. */
  requireUnusedId(tx: FieldSql, companyId: string, requestId: string): Promise<void>;
}

export interface FieldServerStore {
  readonly setup: FieldSetupStorage;
  readonly financial: FieldFinancialStorage;
  initialize(states: readonly FieldState[]): Promise<void>;
  /** False when the company was there already. */
  addCompany(companyId: string): Promise<boolean>;
  server(authorize: AuthorizeMember, now: () => string): FieldServer;
}

/** The member that the token belongs to in that company; "forbidden" when there is none. */
export type AuthorizeMember = (token: string, companyId: string) => ActorFacts | Promise<ActorFacts>;

/** The current lease, again and again: every method refuses with "forbidden" once it isn't the caller's any more. */
export interface LeaseGuard {
  capture(companyId: string, userId: string, role: CompanyRole, token: string): CompanySessionLease;
  /** The same lease, while it still is the very object. */
  check(lease: CompanySessionLease): CompanySessionLease;
}

/** What every field service is made of. Each takes what it needs. */
export interface FieldServiceDeps<Store = FieldFinancialStorage> {
  /** The money storage. Dispatch alone works on the whole store. */
  store: Store;
  server: FieldServer;
  session: {
    /** The same object until the lease changes. */
    getSnapshot(): CompanySessionLease | null;
    subscribe(listener: () => void): () => void;
  };
  guard: LeaseGuard;
  digest: Digest;
  verify: VerifyEvidence;
  readProof: ReadProof;
  /** Only where photos are hosted. */
  hosted?: StorageEvidence;
  /** Absent, the sample limits hold. */
  limits?: FieldLimits;
  authorize: AuthorizeMember;
  /** In milliseconds. */
  now(): number;
  /** An active driver of the company. */
  driver(companyId: string, id: string): DriverFacts | null;
  drivers(companyId: string): readonly DriverFacts[];
}

/** What became of a money request. One that was posted is always committed, or refused. */
export type SendResult<Receipt> = { status: "committed"; receipt: Receipt } | { status: "not_found" };

/** A fault that a preview build can have the next post meet, to practise recovery. */
export type SyntheticFault = "before-post" | "lost-reply" | null;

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

/** Checks the caller's sign-in, again and again while a transaction runs. When it throws, the transaction ends. */
export type Recheck = () => void | Promise<void>;

/** Run before the first rows of a kind are stored. A hook refuses by throwing. */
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

/**
 * Names the records that a read needs. The answers are those that are loaded already, since a record can name
 * others.
 */
export interface Reads {
  event(requestId: string): BookJournalEntry | null;
  entity<Kind extends EntityKind>(kind: Kind, id: string): EntityValues[Kind] | null;
  children(kind: ChildKind, parentId: string): readonly string[];
  key(kind: KeyKind, value: string): KeyRef | null;
  /** Names figures that the step will change. */
  summary(view: SummaryView, subject: string): void;
}
export type ReadPlan = (reads: Reads) => void;

/**
 * The lists and statements of a company's money. The figures of "expenses" and "collections" only count their
 * lines.
 */
export type HistoryView = "expenses" | "collections" | SummaryView;
export type SummaryView = "customer" | "driver" | "reimbursements";

/** Stands in place of a driver's id, to read the expenses or collections of all drivers. */
export const ALL_DRIVERS = "*";

/** All lines of a subject, in the order of the book, and what they come to. */
export interface SubjectHistory extends ReadProjection {
  /** Differs as soon as a line or a figure has changed. */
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
  /** The part of the book that the plan names. Reading anything else of it fails. */
  state(plan: ReadPlan): Promise<BookState>;
  history(view: HistoryView, subject: string): Promise<SubjectHistory>;
  summaries(subjects: readonly (readonly [view: SummaryView, subject: string])[]): Promise<SummaryLookup>;
  /** All whom the book's money is about. */
  subjects(): Promise<RequiredSubjects>;
  /** The name that the office last had for a driver, if it ever named them in the book. */
  driverLabel(driverId: string): Promise<string | null>;
  /** The whole book. No service needs it: reading it takes longer with every event. */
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
  /** Present when the event was made of a driver's claim: it ties the two together. */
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

/** Gives out the current lease. Every method refuses with "forbidden" once the lease isn't the caller's any more. */
export interface LeaseGuard {
  capture(companyId: string, userId: string, role: CompanyRole, token: string): CompanySessionLease;
  /** Returns the lease, if it still is the current one itself and no copy. */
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

/** What became of a money request. Only somebody who asks for a result can hear "not_found". */
export type SendResult<Receipt> = { status: "committed"; receipt: Receipt } | { status: "not_found" };

/** A failure that a preview build can cause in the next post, so that people can practise recovery. */
export type SyntheticFault = "before-post" | "lost-reply" | null;

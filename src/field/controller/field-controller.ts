import type { FieldClaimKind } from "../../field-protocol/claim";
import type { FieldDownload, FieldOwner } from "../../field-protocol/download";
import type { FieldGrant } from "../../field-protocol/queue";
import type { FieldDraft } from "../draft";
import { createAccessSteps } from "./access-steps";
import { createCaptureSteps, type AcquirePhoto, type DraftEntries } from "./capture-steps";
import {
  createControllerCore,
  type FieldControllerPorts,
  type FieldControllerSnapshot,
} from "./controller-core";
import { createReadingSteps } from "./reading-steps";
import { createSendingSteps } from "./sending-steps";

/**
 * The driver's workspace on the phone, with signal or without. An operation answers whether it was
 * done; what went wrong is told by the snapshot's message. Only what says so can also reject.
 */
export interface FieldController {
  getSnapshot(): FieldControllerSnapshot;
  subscribe(listener: () => void): () => void;
  /**
   * Hides everything at once. The report being entered comes back when the same driver's work is opened
   * again; `forgetReport` drops it, but for what its last photo kept.
   */
  lock(forgetReport?: boolean): void;
  /** Shows this, also while the workspace is locked. */
  tell(message: string): void;
  /** Opens what was downloaded, for as long as its download allows. Needs no signal. */
  unlock(owner: FieldOwner): Promise<boolean>;
  /**
   * The same for a user of whom only the phone's lock has told, whose company may not be known yet: then
   * it is the one that was downloaded last. Answers whether any work is open now; that there is none to
   * open is no failure.
   */
  reopen(userId: string, companyId?: string): Promise<boolean>;
  /** Whether the phone holds work of this user that only a download opens again: its time has run out. */
  hasRunOut(userId: string): Promise<boolean>;
  /**
   * How many of the user's reports wait on this phone, also while their work is locked; those of everybody when
   * nobody knows whose they are.
   */
  countUnsent(userId: string | null): Promise<number>;
  /** Brings the trips that are assigned now, and leave to work with them offline. */
  download(): Promise<boolean>;
  /**
   * The same beside all other steps, for a driver at work: what they enter stays, and so does their leave, which
   * then lasts longer. Says nothing of a failure but that the trips are behind.
   */
  read(): Promise<boolean>;
  /** Whether the trips should be read again by themselves, when there is an occasion. */
  isReadingDue(): boolean;
  /** The driver has seen that these are their trips now. */
  see(trips: readonly FieldDownload[]): Promise<boolean>;
  /** Reads the phone's records again. Answers undefined while locked. */
  refresh(): Promise<boolean | undefined>;
  begin(download: FieldDownload, kind: FieldClaimKind, grant: FieldGrant): boolean;
  /** Writes nothing to storage: it is called with every keystroke. */
  edit(draft: FieldDraft, changes: Partial<DraftEntries>): boolean;
  /** The report's photo files stay on the phone. */
  discard(draft: FieldDraft): Promise<boolean>;
  /**
   * Rejects with `FieldError` "forbidden" when the leave to work offline has ended meanwhile, and with
   * "invalid" when the report has all the photos that it may have.
   */
  photo(draft: FieldDraft, acquire: AcquirePhoto): Promise<boolean>;
  /** Goes on without the photo that was not finished. Rejects with "forbidden" as `photo` does. */
  resumePhoto(draft: FieldDraft): Promise<boolean>;
  /** Whether the report could be saved as it is. */
  validate(draft: FieldDraft): Promise<boolean>;
  /** Lapses the leave to work offline when its time has come; to be called every second. */
  expire(): void;
  /** Puts the report into the queue of those to be sent. Rejects with "forbidden" as `photo` does. */
  save(draft: FieldDraft): Promise<boolean>;
  /**
   * Sends saved reports and asks how sent ones stand, and lets nothing else happen meanwhile. Rejects with
   * "forbidden" unless the driver is online.
   */
  sync(): Promise<boolean>;
  /** The same beside all other steps: over a slow line it takes minutes, in which the driver works on. */
  send(): Promise<boolean>;
  /** Whether a saved report is to be sent now. One that was tried in vain waits, each time longer. */
  hasDue(): boolean;
  /** Ends all such waiting: the driver asks for it, or there is a new connection. */
  hurry(): void;
  /**
   * Ends the user's leave to work offline in every company; that of everybody on this phone when nobody knows
   * whose it is. Rejects when the phone could not store that; the workspace then stays locked until the app is
   * started again.
   */
  signout(userId: string | null): Promise<void>;
}

export function createFieldController(
  ports: FieldControllerPorts,
  grantLifetimeMs: number,
  isConnected = false,
): FieldController {
  const core = createControllerCore(ports);
  const { unlock, reopen, hasRunOut, download, refresh, signout } = createAccessSteps(
    core,
    grantLifetimeMs,
    isConnected,
  );
  const { read, askForFates, isReadingDue, see } = createReadingSteps(core, grantLifetimeMs);
  const { sync, send, hasDue, hurry } = createSendingSteps(core);
  const { begin, edit, discard, photo, resumePhoto, validate, save } = createCaptureSteps(core);
  return {
    getSnapshot: core.state.get,
    subscribe: core.state.subscribe,
    lock: core.lock,
    tell: (message) => core.publish({ message }),
    unlock,
    reopen,
    hasRunOut,
    countUnsent: ports.store.countUnsent,
    async download() {
      const isDone = await download();
      if (isDone) void askForFates();
      return isDone;
    },
    read,
    isReadingDue,
    see,
    refresh,
    begin,
    edit,
    discard,
    photo,
    resumePhoto,
    validate,
    expire: core.expire,
    save,
    sync,
    send,
    hasDue,
    hurry,
    signout,
  };
}

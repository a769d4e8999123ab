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
 * The driver's workspace on the phone, with signal or without. Operations answer whether they were done, and
 * the snapshot's message says what went wrong. They reject only where it says so below.
 */
export interface FieldController {
  getSnapshot(): FieldControllerSnapshot;
  subscribe(listener: () => void): () => void;
  /**
   * Hides everything at once. The report in hand comes back when the same driver's work is opened again.
   * `forgetReport` drops it, and then only its last checkpoint comes back.
   */
  lock(forgetReport?: boolean): void;
  /**
   * Shows why the company's server keeps the user out, even while the workspace is locked. Empty once it lets them
   * in.
   */
  tell(keptOut: string): void;
  /** Opens the downloaded trips, until the time offline runs out. Needs no signal. */
  unlock(owner: FieldOwner): Promise<boolean>;
  /**
   * Opens the work of the user who passed the phone's lock. If their company isn't known yet, it is the one
   * that was downloaded last. Answers whether any work is open now. Having none to open is no failure.
   */
  reopen(userId: string, companyId?: string): Promise<boolean>;
  /** Whether the user's time offline has run out, so that only a download opens their work again. */
  hasRunOut(userId: string): Promise<boolean>;
  /**
   * How many reports of the user wait on this phone, even while their work is locked. Null counts those of
   * everybody.
   */
  countUnsent(userId: string | null): Promise<number>;
  /**
   * Gets the trips that are assigned now, and lets the driver work with them offline. A success is only told to a
   * driver who pressed for it (`isAsked`).
   */
  download(isAsked?: boolean): Promise<boolean>;
  /**
   * Gets the trips while the driver works on: their entries stay, and their time offline is prolonged. A
   * failure only shows as `isBehind`.
   */
  read(): Promise<boolean>;
  /** Whether enough time has passed since the last reading to read the trips again. */
  isReadingDue(): boolean;
  /** Notes that the driver has seen these trips. */
  see(trips: readonly FieldDownload[]): Promise<boolean>;
  /** Reads the phone's records again. Answers undefined while locked. */
  refresh(): Promise<boolean | undefined>;
  begin(download: FieldDownload, kind: FieldClaimKind, grant: FieldGrant): boolean;
  /** Writes nothing to storage: it is called with every keystroke. */
  edit(draft: FieldDraft, changes: Partial<DraftEntries>): boolean;
  /** The report's photo files stay on the phone. */
  discard(draft: FieldDraft): Promise<boolean>;
  /**
   * Rejects with `FieldError`: "forbidden" when the time offline has run out, "invalid" when the report can't
   * have more photos.
   */
  photo(draft: FieldDraft, acquire: AcquirePhoto): Promise<boolean>;
  /** Goes on without the unfinished photo. Rejects with "forbidden" as `photo` does. */
  resumePhoto(draft: FieldDraft): Promise<boolean>;
  /** Whether the report could be saved as it is. */
  validate(draft: FieldDraft): Promise<boolean>;
  /** Locks the workspace when the time offline has run out. To be called every second. */
  expire(): void;
  /** Saves the report, to be sent. Rejects with "forbidden" as `photo` does. */
  save(draft: FieldDraft): Promise<boolean>;
  /**
   * Sends the saved reports and asks how the sent ones stand. No other operation runs meanwhile. Rejects with
   * "forbidden" unless the driver is online.
   */
  sync(): Promise<boolean>;
  /**
   * Does the same while the driver works on, because it can take minutes over a slow line. A success is only told
   * to a driver who pressed for it (`isAsked`).
   */
  send(isAsked?: boolean): Promise<boolean>;
  /** Whether a saved report should be sent now. After a failed try, a report waits for a while. */
  hasDue(): boolean;
  /** Ends the waiting after failed tries: the driver pressed "Sync", or the phone has a new connection. */
  hurry(): void;
  /**
   * Ends the user's time offline in every company; null ends that of everybody on this phone. Rejects when the
   * phone could not store that. The workspace then stays locked until the app is started again.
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
    tell: (keptOut) => core.publish({ message: keptOut, keptOut }),
    unlock,
    reopen,
    hasRunOut,
    countUnsent: ports.store.countUnsent,
    async download(isAsked = true) {
      const isDone = await download(isAsked);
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

/**
 * The phone's services as the rest of the program sees them. Each has an implementation for the
 * phone (`name.ts`) and one for the browser (`name.web.ts`); tests use the in-memory phone of
 * `test-support/phone/phone.ts`.
 */

/**
 * When a kept text may be read: always on this device, after its first unlock, or only while it has a screen lock.
 * The key of a database is "irreplaceable": it may always be read, and is kept twice.
 */
export type ItemClass = "default" | "after-unlock" | "screen-lock-only" | "irreplaceable";

/**
 * Small secrets of this device, which no backup takes along. An "irreplaceable" one fails with a
 * `PassingFailure` while the phone can't read it for the moment.
 */
export interface SecureStore {
  get(item: string, itemClass?: ItemClass): Promise<string | null>;
  set(item: string, text: string, itemClass?: ItemClass): Promise<void>;
  delete(item: string, itemClass?: ItemClass): Promise<void>;
}

export type SqlValue = string | number | null | Uint8Array;
export type SqlRow = Record<string, SqlValue>;

/** One connection to an SQLite database. The field server's statements run through the same type. */
export interface SqlConnection {
  /** Runs a batch of statements that take no parameters. */
  exec(batch: string): Promise<void>;
  execute(statement: string, parameters?: readonly SqlValue[]): Promise<{ changes: number }>;
  queryFirst<Row = SqlRow>(statement: string, parameters?: readonly SqlValue[]): Promise<Row | null>;
  queryAll<Row = SqlRow>(statement: string, parameters?: readonly SqlValue[]): Promise<Row[]>;
  /** The name and version of the library that encrypts the pages; empty when they aren't encrypted. */
  cipherVersion(): Promise<string>;
  close(): Promise<void>;
}

/** Encrypted databases in the app's default database directory. */
export interface SqlFiles {
  exists(name: string): Promise<boolean>;
  /** Always a new engine connection, never a shared one. */
  open(name: string): Promise<SqlConnection>;
  remove(name: string): Promise<void>;
  /** Runs the work when no other does so for this name, in this window of the browser or another. */
  exclusively<Result>(name: string, work: () => Promise<Result>): Promise<Result>;
}

/** The app's private files. Addresses begin with "file://"; folders end with "/". */
export interface Files {
  readonly documentsDirectory: string;
  exists(uri: string): Promise<boolean>;
  /** In bytes. */
  size(uri: string): Promise<number>;
  /** Lower-case hexadecimal. */
  md5(uri: string): Promise<string>;
  readBytes(uri: string): Promise<Uint8Array>;
  /** Makes the folder and those above it; one that exists is left as it is. */
  createFolder(uri: string): Promise<void>;
  /** Refuses a file that exists, as `copy` and `move` do: nothing is ever written over. */
  createFile(uri: string, bytes: Uint8Array): Promise<void>;
  copy(from: string, to: string): Promise<void>;
  move(from: string, to: string): Promise<void>;
  delete(uri: string): Promise<void>;
}

export interface PictureLimits {
  bytes: number;
  /** Width times height. */
  pixels: number;
}

export interface PictureOptions {
  /** From 0 to 1, the default: as good as it was taken. */
  quality?: number;
  /** A picture beyond these is handed over smaller, not refused. */
  limits?: PictureLimits;
}

/**
 * Photos from the camera and the library, as files without location and other notes of the camera. While the
 * user takes or chooses one, the app counts as left. The files are deleted after a day: copy one to keep it.
 */
export interface Pictures {
  askForCamera(): Promise<{ granted: boolean; mayAskAgain: boolean }>;
  /** The addresses of the photos. Null when the user cancelled; empty when the file was no picture. */
  takePhoto(options?: PictureOptions): Promise<readonly string[] | null>;
  choosePhoto(options?: PictureOptions): Promise<readonly string[] | null>;
  /** The picture's width and height once it is upright. Fails for a file that is no picture. */
  pixelSize(uri: string): Promise<{ width: number; height: number }>;
  /** A local copy of the sample picture that is packaged with the app. */
  samplePhoto(): Promise<string>;
  /** The address under which a screen can draw a picture, of this device or a server: a browser draws no "file://". */
  drawable(uri: string): Promise<string>;
}

/** How the phone is locked, from weakest to strongest. */
export type LockLevel = "none" | "credential" | "biometric-weak" | "biometric-strong";

export interface DeviceLock {
  enrolledLevel(): Promise<LockLevel>;
  /** Asks for a strong biometric or the device credential; false when the user cancels or fails. */
  prompt(text: { message: string; cancel: string }): Promise<boolean>;
}

export type AppState = "foreground" | "background";

export interface AppEvents {
  state(): AppState;
  /** Changes caused by the app's own device-lock prompt are held back. Returns the unsubscribe operation. */
  onStateChange(listener: (state: AppState) => void): () => void;
  /** The newest listener is asked first; one that answers true has consumed the press. */
  onBack(listener: () => boolean): () => void;
}

/** The device's own connection. It says nothing of the servers behind it. */
export interface Network {
  /** True when the device says for certain that it has none. What it can't tell counts as connected; it never fails. */
  isOffline(): Promise<boolean>;
  /** Tells of each connection that comes or goes, and whether none is left. Returns the unsubscribe operation. */
  onChange(listener: (isOffline: boolean) => void): () => void;
}

export interface DialogButton {
  label: string;
  onPress?(): void;
  /** Marks the button that changes or removes something. */
  destructive?: boolean;
}

export interface Dialogs {
  /** At most two buttons; with none, one that only closes. */
  show(title: string, text: string, buttons?: readonly DialogButton[]): void;
}

/** The Google accounts of the phone. */
export interface GoogleSignIn {
  configure(webClientId: string): void;
  /** Offers to update Google's services on the phone, and fails when they cannot be used. */
  requireServices(): Promise<void>;
  /** The id token of the chosen account; null when none was chosen, or the choice is open already. */
  signIn(): Promise<string | null>;
  signOut(): Promise<void>;
}

export interface Links {
  /** Opens a web, mail or authenticator address outside the app; fails when nothing on the device can. */
  open(address: string): Promise<void>;
  /** Opens the app's own page in the system's settings, where its permissions are. */
  openAppSettings(): Promise<void>;
}

export interface UncaughtErrors {
  /**
   * Replaces the handler of uncaught errors. The new handler is given the old one, to call it after its own
   * work. False when the platform has no such handler.
   */
  wrapHandler(wrap: (previous: UncaughtErrorHandler) => UncaughtErrorHandler): boolean;
}
export type UncaughtErrorHandler = (error: unknown, isFatal?: boolean) => void;

export interface Crypto {
  randomBytes(count: number): Uint8Array;
  /** A random version-4 UUID, in lower case. */
  randomUuid(): string;
  /** Lower-case hexadecimal SHA-256 of a text's UTF-8 bytes, or of bytes. */
  sha256(content: string | Uint8Array): Promise<string>;
}

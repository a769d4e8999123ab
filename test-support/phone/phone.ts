import { createHash } from "node:crypto";
import { createAppState } from "../../src/platform/app-state";
import type {
  AppEvents,
  AppState,
  Crypto,
  DeviceLock,
  DialogButton,
  Dialogs,
  Files,
  ItemClass,
  Links,
  LockLevel,
  Network,
  Pictures,
  SecureStore,
  UncaughtErrorHandler,
  UncaughtErrors,
} from "../../src/platform/ports";
import { createClock, type Clock } from "../clock";

/** Where the camera of this phone leaves its pictures. */
const CAMERA_FOLDER = "file:///camera/";
const SAMPLE_PHOTO = `${CAMERA_FOLDER}sample.jpg`;

/** What a test can have fail: the services that wait for something outside the program. */
interface FailingServices {
  secureStore: SecureStore;
  files: Files;
  pictures: Pictures;
  deviceLock: DeviceLock;
  links: Links;
}
type Operation = {
  [
    Service in keyof FailingServices
  ]: `${Service}.${Exclude<keyof FailingServices[Service], "documentsDirectory"> & string}`;
}[keyof FailingServices];

export interface MemoryPhone extends FailingServices {
  clock: Clock;
  crypto: Crypto;
  appEvents: AppEvents;
  network: Network;
  dialogs: Dialogs;
  uncaughtErrors: UncaughtErrors;

  /** The next call of the operation fails: before it did anything, or after all of it, its answer lost. */
  failNext(operation: Operation, moment?: "before" | "after"): void;
  /** What the user sees and does. */
  moveTo(state: AppState): void;
  /** Takes the phone's connection away, or gives it one; at first it has one. */
  connect(isConnected: boolean): void;
  /** True when somebody in the app consumed the press. */
  pressBack(): boolean;
  /** Without a lock, everything is gone that was kept under one. */
  enrolLock(level: LockLevel): void;
  /** How the user meets the next lock prompts; at first the finger fits. */
  answerPrompt: () => Promise<boolean> | boolean;
  camera: {
    permission: { granted: boolean; mayAskAgain: boolean };
    /** What the camera and the library give: pictures, none, or null when the user cancels. */
    pictures: readonly string[] | null;
    size: { width: number; height: number };
  };
  shownDialogs: { title: string; text: string; buttons: readonly DialogButton[] }[];
  /** Presses a button of the newest dialog, which closes. */
  pressDialogButton(label: string): void;
  openedLinks: string[];
  throwUncaught(error: unknown): void;
  /** What reached the phone's own handler in the end. */
  uncaught: unknown[];
}

/**
 * A phone that lives in memory. Its ids and random bytes are counted, so that a test reads the same
 * on every run; phones that meet in one test need numbers of their own.
 */
export function createMemoryPhone({ number = 1, clock = createClock() } = {}): MemoryPhone {
  const failures = new Map<string, "before" | "after">();
  let lockLevel: LockLevel = "none";
  let appState: AppState = "foreground";
  const stateListeners = new Set<() => void>();
  const backListeners: (() => boolean)[] = [];
  let isOffline = false;
  const networkListeners = new Set<() => void>();
  let handler: UncaughtErrorHandler = (error) => void phone.uncaught.push(error);

  const events = createAppState(
    {
      read: () => appState,
      onChange(listener) {
        stateListeners.add(listener);
        return () => stateListeners.delete(listener);
      },
    },
    clock,
  );

  function failing<Name extends keyof FailingServices>(name: Name, service: FailingServices[Name]) {
    const operations = Object.entries(service).map(([operation, work]) => {
      if (typeof work !== "function") return [operation, work];
      return [
        operation,
        (...parameters: unknown[]) => run(`${name}.${operation}`, () => work(...parameters)),
      ];
    });
    return Object.fromEntries(operations) as FailingServices[Name];
  }
  async function run(operation: string, work: () => Promise<unknown>) {
    const moment = failures.get(operation);
    failures.delete(operation);
    if (moment === "before") throw new Error(`${operation} failed`);
    const result = await work();
    if (moment === "after") throw new Error(`The answer of ${operation} is lost`);
    return result;
  }

  const items = createItems(() => lockLevel !== "none");
  const files = createFiles();
  const phone: MemoryPhone = {
    clock,
    crypto: createCountedCrypto(number),
    secureStore: failing("secureStore", items.store),
    files: failing("files", files),
    pictures: failing("pictures", {
      askForCamera: async () => phone.camera.permission,
      takePhoto: async () => phone.camera.pictures,
      choosePhoto: async () => phone.camera.pictures,
      pixelSize: async () => phone.camera.size,
      samplePhoto: async () => SAMPLE_PHOTO,
      drawable: async (uri) => uri,
    }),
    deviceLock: failing("deviceLock", {
      enrolledLevel: async () => lockLevel,
      prompt: () => events.hold("foreground", async () => lockLevel !== "none" && phone.answerPrompt()),
    }),
    appEvents: {
      state: events.state,
      onStateChange: events.onStateChange,
      onBack(listener) {
        const subscribed = () => listener();
        backListeners.unshift(subscribed);
        return () => void backListeners.splice(backListeners.indexOf(subscribed), 1);
      },
    },
    network: {
      isOffline: async () => isOffline,
      onChange(listener) {
        const subscribed = () => listener(isOffline);
        networkListeners.add(subscribed);
        return () => void networkListeners.delete(subscribed);
      },
    },
    dialogs: {
      show: (title, text, buttons = [{ label: "OK" }]) =>
        void phone.shownDialogs.push({ title, text, buttons }),
    },
    links: failing("links", {
      open: async (address) => void phone.openedLinks.push(address),
      openAppSettings: async () => void phone.openedLinks.push("app settings"),
    }),
    uncaughtErrors: {
      wrapHandler(wrap) {
        handler = wrap(handler);
        return true;
      },
    },

    failNext: (operation, moment = "before") => void failures.set(operation, moment),
    moveTo(state) {
      appState = state;
      for (const listener of Array.from(stateListeners)) listener();
    },
    connect(isConnected) {
      isOffline = !isConnected;
      for (const listener of Array.from(networkListeners)) listener();
    },
    pressBack: () => Array.from(backListeners).some((listener) => listener()),
    enrolLock(level) {
      lockLevel = level;
      if (level === "none") items.forgetLocked();
    },
    answerPrompt: () => true,
    camera: {
      permission: { granted: true, mayAskAgain: true },
      pictures: null,
      size: { width: 1600, height: 1200 },
    },
    shownDialogs: [],
    pressDialogButton(label) {
      const button = phone.shownDialogs.pop()?.buttons.find((other) => other.label === label);
      if (!button) throw new Error(`No dialog offers "${label}"`);
      button.onPress?.();
    },
    openedLinks: [],
    throwUncaught: (error) => handler(error, true),
    uncaught: [],
  };
  return phone;
}

function createItems(hasLock: () => boolean) {
  const items = new Map<string, { text: string; itemClass: ItemClass }>();
  const refused = (itemClass?: ItemClass) => itemClass === "screen-lock-only" && !hasLock();
  const store: SecureStore = {
    get: async (item, itemClass) => (refused(itemClass) ? null : (items.get(item)?.text ?? null)),
    async set(item, text, itemClass = "default") {
      if (refused(itemClass)) throw new Error("This phone has no screen lock to keep the item under.");
      items.set(item, { text, itemClass });
    },
    delete: async (item) => void items.delete(item),
  };
  function forgetLocked() {
    for (const [item, { itemClass }] of items) if (itemClass === "screen-lock-only") items.delete(item);
  }
  return { store, forgetLocked };
}

function createFiles(): Files {
  const documentsDirectory = "file:///documents/";
  const folders = new Set([documentsDirectory, CAMERA_FOLDER]);
  const bytesByUri = new Map([[SAMPLE_PHOTO, Uint8Array.of(0xff, 0xd8, 0xff, 0xe0)]]);

  function read(uri: string) {
    const bytes = bytesByUri.get(uri);
    if (!bytes) throw new Error("There is no such file.");
    return bytes;
  }
  function create(uri: string, bytes: Uint8Array) {
    if (bytesByUri.has(uri)) throw new Error("This file exists already.");
    if (!folders.has(uri.slice(0, uri.lastIndexOf("/") + 1)))
      throw new Error("Create the file's folder first.");
    bytesByUri.set(uri, bytes.slice());
  }

  return {
    documentsDirectory,
    exists: async (uri) => bytesByUri.has(uri),
    size: async (uri) => read(uri).length,
    md5: async (uri) => createHash("md5").update(read(uri)).digest("hex"),
    readBytes: async (uri) => read(uri).slice(),
    async createFolder(uri) {
      const names = uri.replace("file:///", "").split("/").filter(Boolean);
      for (const depth of names.keys()) folders.add(`file:///${names.slice(0, depth + 1).join("/")}/`);
    },
    createFile: async (uri, bytes) => create(uri, bytes),
    copy: async (from, to) => create(to, read(from)),
    async move(from, to) {
      create(to, read(from));
      bytesByUri.delete(from);
    },
    async delete(uri) {
      read(uri);
      bytesByUri.delete(uri);
    },
  };
}

function createCountedCrypto(phoneNumber: number): Crypto {
  let count = 0;
  const hexNumber = (value: number, digits: number) => value.toString(16).padStart(digits, "0");
  return {
    randomBytes(length) {
      count += 1;
      const seed = `${phoneNumber}/${count}`;
      return Uint8Array.from(createHash("shake256", { outputLength: length }).update(seed).digest());
    },
    randomUuid() {
      count += 1;
      return `${hexNumber(phoneNumber, 8)}-0000-4000-8000-${hexNumber(count, 12)}`;
    },
    sha256: async (content) => createHash("sha256").update(content).digest("hex"),
  };
}

import type { KeyStore } from "../test-support/phone/sealed-texts";
import type { DrawnScreen } from "./drawn-screen";
import type { Phone } from "./phone";

/** What a test decides about one run of the app. */
export interface RunOptions {
  phone: Phone;
  /** Android's API level; 36 by default. */
  version?: number;
  /** Without it, the phone's key store always answers. */
  keyStore?: KeyStore;
  /** The session settings of a connected build. */
  session?: object;
  /** Where the company's server answers; without it the phone has no signal. */
  server?: string;
  /** The link that started the app. */
  openedBy?: string;
  /** What Google says of the account that the user chooses there. */
  googleToken?: string;
}

/** What the stand-ins of one run share. */
export interface Surroundings extends RunOptions {
  version: number;
  screen: DrawnScreen;
  /** The buttons of the alert that the phone shows, by their labels. */
  alert: Map<string, () => void>;
  /** What the app has asked the server. */
  asked: Promise<unknown>[];
  appState(): string;
  /** Another program comes to the front, does the work, and goes again. */
  whileAway<Result>(work: () => Result): Promise<Result>;
}

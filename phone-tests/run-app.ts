import { readdirSync, readFileSync } from "node:fs";
import { types } from "node:util";
import { createContext, runInContext, Script } from "node:vm";
import { createDrawnScreen, type DrawnScreen } from "./drawn-screen";
import { createExpo } from "./expo-modules";
import { frameworkModules } from "./framework-modules";
import { afterKill, type Phone } from "./phone";
import type { RunOptions, Surroundings } from "./surroundings";
import { createUser, type User } from "./user";

/** The Android build as JavaScript: `npm test` makes it before these tests. */
const BUILD = "dist/phone/_expo/static/js/android";
const WARNING = 2;

/** The app gets these classes from outside its world, so that it knows the bytes of the stand-ins as its own. */
const BYTES = { ArrayBuffer, DataView, Uint8Array, Uint32Array, Float64Array };
/** What this machine's engine has, and the phone's may not. */
const NOT_ON_PHONES = `
  for (const name of ["toSorted", "toReversed", "toSpliced", "with"]) delete Array.prototype[name];
  for (const name of ["PluralRules", "RelativeTimeFormat", "ListFormat", "Segmenter"]) delete Intl[name];
  Error`;

export interface RunningApp extends User, Pick<DrawnScreen, "views"> {
  /** Warnings, errors, and what nobody caught. */
  complaints: string[];
  /** An event that the phone tells every app. */
  tell(event: string, facts?: object): void;
  /** Ends the app. Its phone can start it again. */
  kill(): Promise<Phone>;
  moveTo(state: "active" | "background"): void;
  loseSignal(): void;
  /** Leaves the app on a phone that saves power, and comes back. */
  sleepAndWake(): void;
}

let script: Script | undefined;

/** Starts the app on a phone whose own part is made of stand-ins, in a world of its own. */
export function runApp(options: RunOptions): RunningApp {
  script ??= new Script(readFileSync(`${BUILD}/${readdirSync(BUILD)[0]}`, "utf8"), { filename: "app.js" });
  const screen = createDrawnScreen();
  // It is started before it is in front.
  let appState = "background";
  const callable = new Map<string, () => Record<string, (...facts: unknown[]) => void>>();
  const complaints: string[] = [];
  const timers = createTimers();

  const tell = (event: string, facts = {}) => callable.get("RCTDeviceEventEmitter")!().emit!(event, facts);
  function moveTo(state: "active" | "background") {
    appState = state;
    tell("appStateDidChange", { app_state: state });
  }
  async function whileAway<Result>(work: () => Result) {
    moveTo("background");
    await new Promise((resolve) => setTimeout(resolve, 10));
    const result = work();
    moveTo("active");
    return result;
  }

  const surroundings: Surroundings = {
    version: 36,
    ...options,
    screen,
    alert: new Map(),
    asked: [],
    appState: () => appState,
    whileAway,
  };
  const framework = frameworkModules(surroundings);
  const { loseSignal, takeConnection, ...expo } = createExpo(surroundings);

  const world = createContext({
    ...BYTES,
    ...timers.functions,
    TextEncoder,
    btoa,
    atob,
    nativePerformanceNow: () => performance.now(),
    nativeLoggingHook(text: string, level: number) {
      if (level >= WARNING) complaints.push(text);
    },
    nativeModuleProxy: new Proxy(framework, { get: (modules, name) => modules[String(name)] ?? null }),
    nativeFabricUIManager: screen.renderer,
    expo,
    HermesInternal: { hasPromise: () => true },
    RN$Bridgeless: true,
    RN$registerCallableModule: (name: string, module: () => never) => void callable.set(name, module),
    RN$handleException: (failure: Error) => complaints.push(failure.stack ?? String(failure)),
    RN$LegacyInterop_UIManager_getConstants: () => ({}),
    RN$LegacyInterop_UIManager_getConstantsForViewManager: () => ({}),
    RN$LegacyInterop_UIManager_getDefaultEventTypes: () => [],
  });
  const AppError = runInContext(
    `globalThis.global = globalThis; ${NOT_ON_PHONES}`,
    world,
  ) as ErrorConstructor;
  // Stand-ins throw errors of the tests' world: the app must take them for errors, too.
  Object.defineProperty(AppError, Symbol.hasInstance, {
    value(this: unknown, thrown: object) {
      const isOwn = Function.prototype[Symbol.hasInstance].call(this, thrown);
      return isOwn || (this === AppError && types.isNativeError(thrown));
    },
  });

  script.runInContext(world);
  callable.get("AppRegistry")!().runApplication!("main", { rootTag: 1, initialProps: {}, fabric: true });
  moveTo("active");

  return {
    ...createUser(surroundings),
    views: screen.views,
    complaints,
    tell,
    moveTo,
    loseSignal,
    sleepAndWake() {
      moveTo("background");
      takeConnection();
      moveTo("active");
    },
    async kill() {
      timers.stop();
      await Promise.all(surroundings.asked);
      return afterKill(options.phone);
    },
  };
}

/** The app's timers. Once it has ended, none starts any more. */
function createTimers() {
  const running = new Set<NodeJS.Timeout>();
  let hasEnded = false;
  function start(work: () => void, delayMs = 0, repeats = false) {
    if (hasEnded) return 0;
    const timer = repeats ? setInterval(work, delayMs) : setTimeout(work, delayMs);
    running.add(timer);
    return timer[Symbol.toPrimitive]();
  }
  return {
    functions: {
      setTimeout: (work: (...facts: unknown[]) => void, delayMs?: number, ...facts: unknown[]) =>
        start(() => work(...facts), delayMs),
      setInterval: (work: () => void, delayMs?: number) => start(work, delayMs, true),
      requestAnimationFrame: (work: (now: number) => void) => start(() => work(performance.now()), 1),
      clearTimeout,
      clearInterval,
      cancelAnimationFrame: clearTimeout,
    },
    stop() {
      hasEnded = true;
      for (const timer of running) clearTimeout(timer);
    },
  };
}

import type { UncaughtErrors } from "../platform/ports";

/** The record that is sent. Nothing in it names a person: long numbers are masked. */
export interface ErrorReport {
  appVersion: string;
  screen: string;
  message: string;
  stack: string;
}

/** Sends a report. The reporter doesn't wait for it, and ignores a failure. */
export type ErrorSink = (report: ErrorReport) => Promise<unknown>;

/** One fault that repeats on every touch must not flood the office: it is told this often in an app run. */
const MOST_REPORTS_OF_ONE_MESSAGE = 3;

export interface ErrorReporterPorts {
  uncaughtErrors: UncaughtErrors;
  versionName: string | undefined;
  versionCode: number | undefined;
}

export function createErrorReporter({ uncaughtErrors, versionName, versionCode }: ErrorReporterPorts) {
  let sink: ErrorSink | undefined;
  let currentScreen = "";
  let installed = false;
  const reportsByMessage = new Map<string, number>();

  function installErrorReporting(): void {
    installed ||= uncaughtErrors.wrapHandler((previous) => (error, isFatal) => {
      reportAppError(error);
      previous(error, isFatal);
    });
  }

  function setErrorScreen(route: string): void {
    currentScreen = route.slice(0, 100);
  }

  /** Returns a function that removes this sink. A sink that was set later stays. */
  function setErrorSink(newSink: ErrorSink): () => void {
    sink = newSink;
    return () => {
      if (sink === newSink) sink = undefined;
    };
  }

  function appVersion(): string {
    return `${versionName ?? "?"} (${versionCode ?? "?"})`.slice(0, 40);
  }

  /** Null when this message was reported often enough. */
  function errorReport(thrown: unknown, screen = currentScreen, version = appVersion()): ErrorReport | null {
    const error = asError(thrown);
    const message = masked(`${error.name}: ${error.message}`).slice(0, 500);
    const reports = reportsByMessage.get(message) ?? 0;
    if (reports >= MOST_REPORTS_OF_ONE_MESSAGE) return null;
    reportsByMessage.set(message, reports + 1);
    return { appVersion: version, screen, message, stack: masked(error.stack ?? "").slice(0, 4000) };
  }

  /** Never fails: it runs while the app is failing already. */
  function reportAppError(thrown: unknown): void {
    if (!sink) return;
    try {
      const report = errorReport(thrown);
      if (report) sink(report).catch(() => {});
    } catch {
      // The error can't be read, or the sink failed at once.
    }
  }

  return { installErrorReporting, setErrorScreen, setErrorSink, appVersion, errorReport, reportAppError };
}

function asError(thrown: unknown): Error {
  if (thrown instanceof Error) return thrown;
  return new Error(typeof thrown === "string" ? thrown : "Non-error thrown");
}

/** Phone numbers, account numbers and amounts in centavos stay on the phone. */
function masked(text: string): string {
  return text.replace(/[0-9]{6,}/g, "#");
}

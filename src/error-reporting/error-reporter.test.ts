/*
 * Tests the reporter through a fake platform whose uncaught-error handler is a plain variable that
 * the reporter can wrap. Errors are either turned into reports directly or thrown through that
 * handler, and the tests look at what reaches the sink and the handler that was there before. Each
 * call of reporter() starts with fresh counts and no sink.
 */
import { expect, test } from "vitest";
import type { UncaughtErrorHandler } from "../platform/ports";
import { createErrorReporter, type ErrorReport } from "./error-reporter";

function reporter(build: { versionName?: string; versionCode?: number } = {}) {
  const previousCalls: unknown[][] = [];
  let handler: UncaughtErrorHandler = (...call) => previousCalls.push(call);
  const made = createErrorReporter({
    versionName: build.versionName,
    versionCode: build.versionCode,
    uncaughtErrors: {
      wrapHandler(wrap) {
        // Replaces the variable, so throwUncaught, which reads it at call time, goes through the
        // wrapper once reporting is installed.
        handler = wrap(handler);
        return true;
      },
    },
  });
  return { ...made, previousCalls, throwUncaught: (error: unknown) => handler(error, true) };
}

test("a report is masked first and cut then, and tells texts and other things thrown apart", () => {
  const { errorReport, setErrorScreen } = reporter();
  // "/trips/" has 7 characters, so the cut at 100 leaves 93 of the x's.
  setErrorScreen(`/trips/${"x".repeat(100)}`);
  // Masking starts at six digits: 0917123 becomes #, 12345 stays, and the 600 nines shrink to one
  // #. Cutting to 500 first would lose the exclamation mark.
  const error = new TypeError(`Call 0917123 or 12345 ${"9".repeat(600)}!`);
  // "at # " takes 5 of the 4000 characters, which leaves 3995 of the y's.
  error.stack = `at 1234567 ${"y".repeat(5000)}`;

  expect(errorReport(error)).toEqual({
    appVersion: "? (?)",
    screen: `/trips/${"x".repeat(93)}`,
    message: "TypeError: Call # or 12345 #!",
    stack: `at # ${"y".repeat(3995)}`,
  });
  expect(errorReport(new Error("z".repeat(600)))?.message).toHaveLength(500);
  expect(errorReport("lost")?.message).toBe("Error: lost");
  expect(errorReport(404)?.message).toBe("Error: Non-error thrown");
});

test("the version says what the build configuration leaves out", () => {
  expect(reporter({ versionName: "1.2.0", versionCode: 34 }).appVersion()).toBe("1.2.0 (34)");
  expect(reporter({ versionName: "1.2.0" }).appVersion()).toBe("1.2.0 (?)");
  expect(reporter({ versionName: "1".repeat(50) }).appVersion()).toHaveLength(40);
});

test("an uncaught error goes to the sink three times at most, and always to the handler that was there", () => {
  const { installErrorReporting, setErrorSink, previousCalls, throwUncaught } = reporter();
  installErrorReporting();
  // A second wrapper would report each error twice and use up the limit of three after two errors.
  installErrorReporting();
  throwUncaught(new Error("Trip 1000000 is lost")); // No sink is set yet, so this report isn't counted.

  const sent: ErrorReport[] = [];
  setErrorSink(async (report) => {
    sent.push(report);
    throw new Error("No signal");
  });
  // The trip numbers have seven digits, so the four messages are the same once masked and share
  // one count. The fourth gets no report.
  for (const trip of [1000001, 1000002, 1000003, 1000004]) throwUncaught(new Error(`Trip ${trip} is lost`));

  expect(sent.map(({ message }) => message)).toEqual(Array(3).fill("Error: Trip # is lost"));
  // One error before the sink was set and four after it: the limit on reports doesn't hold back
  // the earlier handler.
  expect(previousCalls).toHaveLength(5);
  expect(previousCalls[4]).toEqual([new Error("Trip 1000004 is lost"), true]);
});

test("whatever the sink or the error does, reporting stays silent", () => {
  const { reportAppError, setErrorSink } = reporter();
  setErrorSink(() => {
    throw new Error("Broken sink");
  });
  reportAppError(new Error("first"));
  const unreadable = new Error("second");
  // The getter throws while the report is being built, before the sink is called, so this covers
  // the other half of the try block.
  Object.defineProperty(unreadable, "message", {
    get() {
      throw new Error("Unreadable");
    },
  });
  reportAppError(unreadable);
});

test("removing a sink leaves the one that replaced it", () => {
  const { reportAppError, setErrorSink } = reporter();
  const heard: string[] = [];
  const removeFirst = setErrorSink(async () => heard.push("first"));
  const removeSecond = setErrorSink(async () => heard.push("second"));
  // The second sink is in place by now, so this must change nothing, and "one" still reaches the
  // second.
  removeFirst();
  reportAppError("one");
  removeSecond();
  reportAppError("two");
  expect(heard).toEqual(["second"]);
});

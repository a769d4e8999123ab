/*
 * Logs the calls a controller receives while its screen opens, changes record, loses the
 * foreground and closes.
 */
import { act, cleanup, render } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { createMemoryPhone } from "../../test-support/phone/phone";
import { useForegroundController } from "./use-foreground-controller";

afterEach(cleanup);

test("a controller reads when its screen opens, and after an absence waits for the user", () => {
  const { appEvents: app, moveTo } = createMemoryPhone();
  const calls: string[] = [];
  const controller = { resume: () => void calls.push("resume"), suspend: () => void calls.push("suspend") };
  function Record({ id }: { id: string }) {
    const read = () => void calls.push(`read ${id}`);
    useForegroundController(controller, { read, id, onChange: () => void calls.push("close list"), app });
    return null;
  }
  // Returns just the calls caused by this step, by emptying the log first.
  const since = (step: () => void) => {
    calls.length = 0;
    act(step);
    return calls.join(", ");
  };

  const { rerender, unmount } = render(<Record id="a" />);
  expect(calls.join(", ")).toBe("resume, read a");
  expect(since(() => moveTo("background"))).toBe("close list, suspend");
  // Another id runs the effect anew: its cleanup suspends, then the new run finds the app in the
  // background and suspends again. Suspending therefore has to bear repetition.
  expect(since(() => rerender(<Record id="b" />))).toBe("suspend, suspend");
  // Record b is not read on return, although its id arrived in the background; the user has to ask
  // for it.
  expect(since(() => moveTo("foreground"))).toBe("close list, resume");
  expect(since(() => rerender(<Record id="c" />))).toBe("suspend, resume, read c");
  expect(since(unmount)).toBe("suspend");
  // The listener went with the screen, so later app changes reach nobody.
  expect(since(() => moveTo("background"))).toBe("");
});

import { expect, test } from "vitest";
import { deferred } from "../../test-support/deferred";
import { createMemoryPhone } from "../../test-support/phone/phone";
import type { AppState } from "./ports";

/** A phone whose lock prompt is open, and what the app hears meanwhile. */
function promptedPhone() {
  const phone = createMemoryPhone();
  const finger = deferred<boolean>();
  phone.enrolLock("credential");
  phone.answerPrompt = () => finger.promise;
  const heard: AppState[] = [];
  phone.appEvents.onStateChange((state) => heard.push(state));
  const prompt = phone.deviceLock.prompt({ message: "Unlock", cancel: "Cancel" });
  return { phone, finger, heard, prompt };
}

test("leaving for the app's own prompt is no leaving, even when the way back takes a moment", async () => {
  const { phone, finger, heard, prompt } = promptedPhone();
  phone.moveTo("background");
  finger.resolve(true);
  expect(await prompt).toBe(true);
  phone.clock.advance(900);
  expect(phone.appEvents.state()).toBe("foreground");
  phone.moveTo("foreground");
  expect(heard).toEqual([]);

  phone.moveTo("background");
  phone.moveTo("foreground");
  expect(heard).toEqual(["background", "foreground"]);
});

test("who does not come back from the prompt has left", async () => {
  const { phone, finger, heard, prompt } = promptedPhone();
  phone.moveTo("background");
  finger.resolve(false);
  await prompt;
  phone.clock.advance(1000);
  expect([heard, phone.appEvents.state()]).toEqual([["background"], "background"]);
});

test("an absence during which the timers stood still is told on the return", async () => {
  const { phone, finger, heard, prompt } = promptedPhone();
  phone.moveTo("background");
  finger.resolve(false);
  await prompt;
  const { now } = phone.clock;
  phone.clock.now = () => now() + 60_000;
  phone.moveTo("foreground");
  expect(heard).toEqual(["background", "foreground"]);
});

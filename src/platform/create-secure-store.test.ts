import { expect, test } from "vitest";
import { asPackage, createKeptTexts, createSecureStoreModule } from "../../test-support/phone/sealed-texts";
import { PassingFailure } from "../basics/passing-failure";
import { createSecureStore } from "./create-secure-store";
import type { LockLevel } from "./ports";

/** A phone, and its secure store in one run of the app. */
function createPhone(kept = createKeptTexts()) {
  const phone = { kept, lock: "credential" as LockLevel, answers: () => true, isDiskFull: false };
  const texts = asPackage(createSecureStoreModule(kept, phone));
  const lock = { enrolledLevel: async () => phone.lock };
  return { phone, texts, secureStore: createSecureStore(texts, lock, async () => {}) };
}
const places = ({ texts }: ReturnType<typeof createKeptTexts>) => Array.from(texts.keys());

test("what needs a screen lock is gone for good once the lock is", async () => {
  const { phone, secureStore } = createPhone();
  await secureStore.set("token", "secret", "screen-lock-only");
  await secureStore.set("token.present", "1", "screen-lock-only");
  await secureStore.set("scheme", "dark");
  expect(await secureStore.get("token", "screen-lock-only")).toBe("secret");

  phone.lock = "none";
  expect(await secureStore.get("token.present", "screen-lock-only")).toBeNull();
  expect(Array.from(phone.kept.texts.values(), ({ text }) => text)).not.toContain("secret");
  await expect(secureStore.set("token", "secret", "screen-lock-only")).rejects.toThrow("no screen lock");

  phone.lock = "biometric-strong";
  expect(await secureStore.get("token", "screen-lock-only")).toBeNull();
  expect(await secureStore.get("scheme")).toBe("dark");
});

test("a text that only the memory took is not called kept", async () => {
  const { phone, secureStore } = createPhone();
  phone.isDiskFull = true;
  for (const itemClass of ["default", "irreplaceable"] as const)
    await expect(secureStore.set("database.key", "secret", itemClass)).rejects.toThrow("Could not delete");
  expect(places(phone.kept)).toEqual([]);
});

test("a text of an earlier release is read, and gone with the newer one that took its place", async () => {
  const { phone, texts, secureStore } = createPhone();
  await texts.setItemAsync("session", "older");
  expect(await secureStore.get("session")).toBe("older");
  await secureStore.set("session", "newer");
  expect(places(phone.kept)).toEqual(["pantrova.texts-session"]);
  expect(await secureStore.get("session")).toBe("newer");
  await secureStore.delete("session");
  expect(await secureStore.get("session")).toBeNull();
});

test("a text that is written while an older one is still being deleted stays", async () => {
  const { secureStore } = createPhone();
  await secureStore.set("session", "older");
  await Promise.all([secureStore.delete("session"), secureStore.set("session", "newer")]);
  expect(await secureStore.get("session")).toBe("newer");
});

test("what is irreplaceable is neither read nor written while the phone's key store does not answer", async () => {
  const { phone, secureStore } = createPhone();
  await secureStore.set("database.key", "secret", "irreplaceable");
  const kept = new Map(phone.kept.texts);
  phone.answers = () => false;
  await expect(secureStore.get("database.key", "irreplaceable")).rejects.toThrow(PassingFailure);
  expect(phone.kept.texts).toEqual(kept);
  phone.answers = () => true;
  expect(await secureStore.get("database.key", "irreplaceable")).toBe("secret");
});

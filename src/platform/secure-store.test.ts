import { beforeEach, expect, test, vi } from "vitest";
import type { LockLevel } from "./ports";
import { secureStore } from "./secure-store";

const phone = vi.hoisted(() => ({
  items: new Map<string, string>(),
  lock: "credential" as LockLevel,
  isFull: false,
}));
vi.mock("expo-secure-store", () => ({
  getItemAsync: async (item: string) => phone.items.get(item) ?? null,
  setItemAsync: async (item: string, text: string) => void phone.items.set(item, text),
  async deleteItemAsync(item: string) {
    if (phone.items.delete(item) && phone.isFull)
      throw new Error("Could not delete the item from SecureStore");
  },
}));
vi.mock("./device-lock", () => ({ deviceLock: { enrolledLevel: async () => phone.lock } }));

beforeEach(() => {
  phone.items.clear();
  phone.lock = "credential";
});

test("what needs a screen lock is gone for good once the lock is", async () => {
  await secureStore.set("token", "secret", "screen-lock-only");
  await secureStore.set("token.present", "1", "screen-lock-only");
  await secureStore.set("scheme", "dark");
  expect(await secureStore.get("token", "screen-lock-only")).toBe("secret");

  phone.lock = "none";
  expect(await secureStore.get("token.present", "screen-lock-only")).toBeNull();
  expect(Array.from(phone.items.values())).not.toContain("secret");
  await expect(secureStore.set("token", "secret", "screen-lock-only")).rejects.toThrow("no screen lock");

  phone.lock = "biometric-strong";
  expect(await secureStore.get("token", "screen-lock-only")).toBeNull();
  expect(await secureStore.get("scheme")).toBe("dark");
});

test("a text that only the memory took is not called kept", async () => {
  phone.isFull = true;
  await expect(secureStore.set("database.key", "secret")).rejects.toThrow("Could not delete");
  phone.isFull = false;
  await secureStore.set("database.key", "secret");
  expect(Array.from(phone.items)).toEqual([["database.key", "secret"]]);
});

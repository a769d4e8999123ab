import { beforeEach, expect, test, vi } from "vitest";
import type { LockLevel } from "./ports";
import { secureStore } from "./secure-store";

const phone = vi.hoisted(() => ({ items: new Map<string, string>(), lock: "credential" as LockLevel }));
vi.mock("expo-secure-store", () => ({
  getItemAsync: async (item: string) => phone.items.get(item) ?? null,
  setItemAsync: async (item: string, text: string) => void phone.items.set(item, text),
  deleteItemAsync: async (item: string) => void phone.items.delete(item),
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

/*
 * Runs the session vault and the device keep on an in-memory phone, into whose secure store the
 * tests also write directly to plant damaged items. The vault's record can be read again and
 * again, whereas the keep hands its record out once after an unlock. They also treat unreadable
 * content differently: the vault throws, the keep clears the item and answers null.
 */
import { expect, test } from "vitest";
import { createMemoryPhone } from "../../test-support/phone/phone";
import { token, USER } from "../../test-support/sign-in/tokens";
import { createDeviceKeep } from "./device-keep";
import { SessionFailure } from "./session-failure";
import type { KeptSignIn } from "./session-records";
import { sessionFromToken } from "./session-token";
import { createSessionVault } from "./session-vault";

const unknown = new SessionFailure("unknown");
const AUDIENCE = "https://abc123.supabase.co|https://api.pantrova.test";
/**
 * The audience is part of the item's name, with each colon, slash and bar turned into an
 * underscore.
 */
const ITEM = "pantrova.keep.v1.https___abc123.supabase.co_https___api.pantrova.test";
const kept: KeptSignIn = {
  version: 1,
  audience: AUDIENCE,
  userId: USER,
  signedInAt: 1,
  refresh: "refresh-1",
};

test("a vault gives back what it took, and tells nothing of what it cannot read", async () => {
  const { secureStore: store } = createMemoryPhone();
  const vault = createSessionVault(store, "item", AUDIENCE);
  expect(await vault.read()).toBeNull();

  const session = sessionFromToken(token());
  const record = { version: 1, audience: AUDIENCE, session, pending: "verify" } as const;
  // The refresh token goes in but must not come out: the read below equals the record without it.
  await vault.write({ ...record, session: { ...session, refresh: "refresh-1" } });
  expect(await vault.read()).toEqual(record);
  // The record is checked before the store is touched, so the refused write leaves the earlier one
  // readable.
  await expect(vault.write({ ...record, audience: "elsewhere" })).rejects.toEqual(unknown);
  expect(await vault.read()).toEqual(record);

  // An earlier release has signed in at another address.
  const elsewhere = createSessionVault(store, "item", "elsewhere");
  await elsewhere.write({ ...record, audience: "elsewhere" });
  expect(await vault.read()).toBeNull();
  // A record for another audience is still checked against its own audience first, so damage
  // throws here instead of passing for "nobody is signed in".
  await store.set("item", JSON.stringify({ ...record, audience: "elsewhere", pending: "damaged" }));
  await expect(vault.read()).rejects.toEqual(unknown);

  await store.set("item", `{"token":"${session.token}`);
  await expect(vault.read()).rejects.toEqual(unknown);
  await vault.clear();
  expect(await vault.read()).toBeNull();
});

function keepOnPhone() {
  const phone = createMemoryPhone();
  phone.enrolLock("credential");
  const keep = createDeviceKeep({ store: phone.secureStore, lock: phone.deviceLock, audience: AUDIENCE });
  return { phone, keep };
}

test("each unlock of the phone opens the keep once", async () => {
  const { phone, keep } = keepOnPhone();
  await keep.write(kept);
  expect([await keep.available(), await keep.exists(), await keep.read()]).toEqual([true, true, null]);
  expect(await keep.unlock()).toBe(true);
  expect([await keep.read(), await keep.read()]).toEqual([kept, null]);

  // This unlock is left unread, so the null below shows that a refused prompt also takes back what
  // an earlier one opened.
  await keep.unlock();
  phone.answerPrompt = () => false;
  expect([await keep.unlock(), await keep.read(), await keep.exists()]).toEqual([false, null, true]);

  phone.enrolLock("none");
  expect([await keep.available(), await keep.exists()]).toEqual([false, false]);
});

test.each([
  ["no JSON", `{"refresh":`],
  ["another audience", JSON.stringify({ ...kept, audience: "elsewhere" })],
  ["another version", JSON.stringify({ ...kept, version: 2 })],
])("a kept sign-in that does not read is cleared: %s", async (_, text) => {
  const { phone, keep } = keepOnPhone();
  await keep.write(kept);
  await phone.secureStore.set(ITEM, text, "screen-lock-only");
  await keep.unlock();
  expect([await keep.read(), await keep.exists(), await phone.secureStore.get(ITEM)]).toEqual([
    null,
    false,
    null,
  ]);
});

test("a keep takes nothing that it could not give back", async () => {
  const { keep } = keepOnPhone();
  // Seven characters, one short of the eight that `isRefreshToken` asks for.
  await expect(keep.write({ ...kept, refresh: "1234567" })).rejects.toEqual(unknown);
  expect(await keep.exists()).toBe(false);
});

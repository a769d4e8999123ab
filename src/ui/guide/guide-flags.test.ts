/*
 * Checks the guide flags against a phone in memory, from the name of the item to what storage
 * holds in the end. Each test begins with an item that is kept or absent, calls `load`, `set` or
 * `reset`, and compares two views: the flags held in memory, which change at once, and the JSON in
 * storage, which follows later. That is why storage is polled and never compared directly.
 */
import { expect, test } from "vitest";
import { createMemoryPhone } from "../../../test-support/phone/phone";
import { createGuideFlags, guideItem, type GuideFlags } from "./guide-flags";

const ITEM = guideItem("user", "company");
const NONE = { welcome: false, tour: false, checklist: false, office: false };

/**
 * The text is stored as it is, so a test can also keep broken JSON. `keptNow` reads past the flags
 * straight from storage, and gives null when the item is gone.
 */
async function phoneThatKeeps(kept?: string) {
  const phone = createMemoryPhone();
  if (kept !== undefined) await phone.secureStore.set(ITEM, kept);
  const keptNow = async () => JSON.parse((await phone.secureStore.get(ITEM)) ?? "null") as GuideFlags | null;
  return { phone, guide: createGuideFlags(phone.secureStore), keptNow };
}

test("an item is named after its user and company, in letters that secure storage takes", () => {
  // Without the `u` flag `\w` means ASCII letters, digits and underscore, so "é", the space and
  // the slash each become one underscore.
  expect(guideItem("0a-B_7.é", "x y/z")).toBe("pantrova.guide.0a-B_7._.x_y_z");
});

// Only a literal `true` counts as set: the string "true" and the number 1 both load as false.
test.for<[kept: string | undefined, flags: GuideFlags]>([
  [undefined, NONE],
  ['{"welcome":true,"office":true}', { ...NONE, welcome: true, office: true }],
  ['{"welcome":"true","tour":1}', NONE],
  ["not JSON", NONE],
  ["null", NONE],
])("kept as %s, the flags are %j", async ([kept, flags]) => {
  const { guide } = await phoneThatKeeps(kept);
  expect(guide.flagsOf(ITEM)).toBeUndefined();
  await guide.load(ITEM);
  expect(guide.flagsOf(ITEM)).toEqual(flags);
});

test("a change is seen at once, and costs no flag that was kept but not read yet", async () => {
  const { guide, keptNow } = await phoneThatKeeps('{"welcome":true,"tour":true,"checklist":true}');
  guide.set(ITEM, { welcome: false, tour: false });
  // The checklist flag is missing here, not false, because storage has not been read yet. The
  // write reads it and lays these changes over it.
  expect(guide.flagsOf(ITEM)).toEqual({ welcome: false, tour: false });
  guide.set(ITEM, { office: true });
  const flags = { welcome: false, tour: false, checklist: true, office: true };
  await expect.poll(keptNow).toEqual(flags);
  expect(guide.flagsOf(ITEM)).toEqual(flags);
});

test("forgotten flags stay forgotten, whatever was being read", async () => {
  const { guide, keptNow } = await phoneThatKeeps('{"checklist":true}');
  const loading = guide.load(ITEM);
  // The reset comes while the read is under way. Its four false flags are laid over the kept ones,
  // so `checklist` stays false when the read ends.
  guide.reset(ITEM);
  await loading;
  expect(guide.flagsOf(ITEM)).toEqual(NONE);
  await expect.poll(keptNow).toBeNull();
});

test("a phone that keeps nothing shows the tour again, and says nothing", async () => {
  const { guide, phone, keptNow } = await phoneThatKeeps('{"welcome":true}');
  phone.failNext("secureStore.get");
  await guide.load(ITEM);
  expect(guide.flagsOf(ITEM)).toEqual(NONE);

  // The first write is lost, but the second stores all the flags held in memory, `welcome` among
  // them.
  phone.failNext("secureStore.set");
  guide.set(ITEM, { welcome: true });
  guide.set(ITEM, { checklist: true });
  await expect.poll(keptNow).toEqual({ ...NONE, welcome: true, checklist: true });
});

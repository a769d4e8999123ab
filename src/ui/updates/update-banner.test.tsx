/*
 * Renders the banner on real offers made by `createUpdateOffer`, with a mocked check in place of
 * the network. The first test follows one offer through a failed download, a dismissal and a
 * second mount; the other covers notes and preview builds.
 */
import { act, cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { createMemoryPhone } from "../../../test-support/phone/phone";
import { press } from "../../../test-support/screens/hands";
import { UpdateBanner } from "./update-banner";
import { createUpdateOffer } from "./update-offer";

afterEach(cleanup);

const release = { versionCode: 8, versionName: "1.3", url: "https://app.pantrova.example/8.apk", notes: "" };

test("a newer build can be downloaded, or put off until the next app run", async () => {
  const phone = createMemoryPhone();
  const check = vi.fn(async () => release);
  const offer = createUpdateOffer({ isPreview: false, check, open: phone.links.open });
  const { unmount } = render(<UpdateBanner offer={offer} />);
  await screen.findByText("New version available (1.3)");

  // The first press is made to fail. The banner has to stay for the second, so two presses leave
  // one opened link.
  phone.failNext("links.open");
  await press("Download");
  await press("Download");
  expect(phone.openedLinks).toEqual([release.url]);

  await press("Not now");
  expect(screen.queryByRole("button")).toBeNull();
  unmount();
  // The same offer is mounted again: "Not now" is remembered in the offer, not in the component,
  // so nothing shows and the check count stays at 1.
  await act(async () => void render(<UpdateBanner offer={offer} />));
  expect([screen.queryByRole("button"), check.mock.calls.length]).toEqual([null, 1]);
});

test("the release's notes are told with it, and a preview build asks for none", async () => {
  const check = vi.fn(async () => ({ ...release, notes: "Faster photos" }));
  const open = async () => {};
  const preview = createUpdateOffer({ isPreview: true, check, open });
  await act(async () => void render(<UpdateBanner offer={preview} />));
  expect(check).not.toHaveBeenCalled();

  render(<UpdateBanner offer={createUpdateOffer({ isPreview: false, check, open })} />);
  await screen.findByText("New version available (1.3) — Faster photos");
});

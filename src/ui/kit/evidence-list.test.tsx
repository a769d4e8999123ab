/*
 * Tests the way of a photo from its button to being reported as viewed or invalid. The test holds
 * both steps in its hands: the check of the file, which it settles through `settle`, and the
 * loading of the picture, whose `onload` or `onerror` it calls itself. `openClaim` collects the
 * reports in the order in which they come.
 */
import { act, cleanup, render, screen } from "@testing-library/react";
import { useState } from "react";
import { SafeAreaProvider } from "react-native-safe-area-context";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { deferred, type Deferred } from "../../../test-support/deferred";
import { isEnabled, press } from "../../../test-support/screens/hands";
import type { ExpenseAttachment } from "../../money-book/costs/photos";
import { EvidenceList } from "./evidence-list";

/** A page loads its pictures through these; the test says when, and whether. */
class LoadedPicture {
  src = "";
  onload = () => {};
  onerror = () => {};
  /**
   * Each picture the page creates is noted, so `pictures[0]` is the first one of the running test.
   */
  constructor() {
    pictures.push(this);
  }
}
let pictures: LoadedPicture[] = [];
beforeEach(() => {
  pictures = [];
  vi.stubGlobal("Image", LoadedPicture);
});
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

/**
 * The number must be a single digit: the reports name a photo by the last character of its id.
 */
const photo = (number: number, bytes: number): ExpenseAttachment => ({
  id: `00000000-0000-4000-8000-00000000000${number}`,
  sha256: "0".repeat(64),
  bytes,
  mime: "image/jpeg",
});
/**
 * One byte over 1024 tells rounding up from rounding to the nearest: 1025 bytes are shown as 2 KB.
 */
const photos = [photo(1, 1024), photo(2, 1025)];

/** Shows the photos of a claim, and keeps the ids of the viewed ones, as a review's screen does. */
function openClaim() {
  // One entry for each call of `verify`, so opening a photo again adds a check with the next
  // index.
  const checks: Deferred<string>[] = [];
  const reports: string[] = [];
  const verify = () => {
    checks.push(deferred());
    return checks.at(-1)!.promise;
  };
  // Changes only `file:` addresses; an `https:` one passes through as it is.
  const drawable = async (uri: string) => uri.replace("file:", "blob:file:");
  function Claim() {
    const [viewedIds, setViewedIds] = useState<string[]>([]);
    return (
      <EvidenceList
        photos={photos}
        viewedIds={viewedIds}
        verify={verify}
        drawable={drawable}
        viewed={(id) => {
          reports.push(`viewed ${id.at(-1)}`);
          setViewedIds([...viewedIds, id]);
        }}
        invalid={(id) => reports.push(`invalid ${id.at(-1)}`)}
      />
    );
  }
  render(<Claim />, { wrapper: SafeAreaProvider });
  // The asynchronous `act` lets the promises that follow the check, such as that of `drawable`,
  // run before the test goes on.
  const settle = (check: number, outcome: (check: Deferred<string>) => void) =>
    act(async () => outcome(checks[check]!));
  return { reports, settle };
}

test("a photo counts as viewed once it was proven and drawn, and is enlarged up to three times", async () => {
  const { reports, settle } = openClaim();
  screen.getByText("2 supporting photos · Saved with this claim");
  await press("Open supporting photo 2");
  screen.getByText("Checking and opening photo…");
  screen.getByText("JPEG · 2 KB · Private on this phone");
  await settle(0, (check) => check.resolve("file:///expense-evidence/2.jpg"));
  // The file is proven and the picture has its source, but it isn't drawn yet. Until then there is
  // no zoom and no report.
  expect([pictures[0]!.src, isEnabled("Zoom in"), reports]).toEqual([
    "blob:file:///expense-evidence/2.jpg",
    false,
    [],
  ]);

  // Called outside `act`, so the next line waits for the words to appear.
  pictures[0]!.onload();
  await screen.findByText("Photo opened · File integrity checked");
  expect(reports).toEqual(["viewed 2"]);
  expect(isEnabled("Zoom out")).toBe(false);
  // Two steps lead from 1 to 3, where zooming in ends.
  await press("Zoom in");
  await press("Zoom in");
  screen.getByText("Zoom 3× · Drag the photo to see enlarged details.");
  expect([isEnabled("Zoom in"), isEnabled("Zoom out")]).toEqual([false, true]);

  await press("Close photo");
  expect(screen.getAllByRole("button").map((button) => button.textContent)).toEqual([
    "Photo 1",
    "Photo 2 · Viewed",
  ]);
});

test("a photo that fails its check, or can't be drawn, is reported invalid", async () => {
  const { reports, settle } = openClaim();
  await press("Open supporting photo 1");
  await settle(0, (check) => check.reject(new Error("Photo integrity check failed.")));
  expect(screen.getByRole("alert").textContent).toContain("This photo is not marked viewed.");
  await press("Close photo");

  await press("Open supporting photo 1");
  // Index 1, as opening the photo again checked it again. This time the check passes and the
  // drawing fails.
  await settle(1, (check) => check.resolve("https://proofs.pantrova.example/1"));
  expect(pictures[0]!.src).toBe("https://proofs.pantrova.example/1");
  // Still the first picture: the failed check before never got as far as loading one.
  act(() => pictures[0]!.onerror());
  screen.getByRole("alert");
  expect(screen.queryByRole("button", { name: "Zoom in" })).toBeNull();
  expect(reports).toEqual(["invalid 1", "invalid 1"]);
});

test("what comes after the photo was closed is reported to nobody", async () => {
  const { reports, settle } = openClaim();
  // The index of each round is also the index of its check, as each round opens the photo once.
  for (const [check, outcome] of [
    (late: Deferred<string>) => late.resolve("file:///1.jpg"),
    (late: Deferred<string>) => late.reject(new Error("unreadable")),
  ].entries()) {
    await press("Open supporting photo 1");
    await press("Close photo");
    await settle(check, outcome);
  }
  // A late success must not even begin to load a picture, hence the second empty list.
  expect([reports, pictures]).toEqual([[], []]);
});

test("a claim without photos says so", () => {
  const { container } = render(<EvidenceList verify={async () => ""} />);
  expect(container.textContent).toBe("No supporting photos attached to this claim");
});

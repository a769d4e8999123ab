/*
 * Renders the help panel, opens it with its button and checks what stands there then: the mail
 * link, the answers, the version and the tour button. The mail is caught at the shared links
 * object, while the tour's flags are set and read through the guide's own hook, so that test sees
 * what the press really changed.
 */
import { cleanup, render, renderHook, screen, waitFor } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { press } from "../../../test-support/screens/hands";
import { links } from "../../platform/links";
import { useGuide } from "../guide/guide";
import { HelpPanel } from "./help-panel";
import { SUPPORT_EMAIL } from "./support";

// The spy sits on an object that the tests share, so it has to be taken off again.
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

// Undefined and the empty string both give the plain subject. In the third row %26 stands for the
// ampersand, which would otherwise begin another field of the mailto address.
test.for([
  [undefined, "Pantrova%20help"],
  ["", "Pantrova%20help"],
  ["Santos & Anak", "Pantrova%20help%20%E2%80%94%20Santos%20%26%20Anak"],
] as const)("a mail from company %j says whose it is", async ([company, subject]) => {
  // Opening fails here, and Vitest fails a run on an unhandled rejection.
  const open = vi.spyOn(links, "open").mockRejectedValue(new Error("no mail program"));
  render(<HelpPanel company={company} />);
  await press("Help & contact");
  await press(`Email ${SUPPORT_EMAIL}`);
  expect(open).toHaveBeenCalledExactlyOnceWith(`mailto:${SUPPORT_EMAIL}?subject=${subject}`);
});

test("help answers questions, and offers no tour to somebody without a company", async () => {
  render(<HelpPanel />);
  await press("Help & contact");
  screen.getByRole("group", { name: /^I forgot my password\. Contact Pantrova support;/ });
  screen.getByText(/^Pantrova version .+ \(build .+\)$/);
  expect(screen.queryByRole("button", { name: "Show the app tour again" })).toBeNull();
});

test("the tour is shown again to the user of this company", async () => {
  const { result } = renderHook(() => useGuide("user", "company"));
  // The flags are undefined at first, so the test waits for them before it sets its own.
  await waitFor(() => expect(result.current.flags).toBeDefined());
  result.current.set({ welcome: true, tour: true, checklist: true });

  render(<HelpPanel lease={{ userId: "user", companyId: "company" }} />);
  await press("Help & contact");
  await press("Show the app tour again");
  screen.getByText("The tour shows again when you open your home.");
  // The checklist stays done: a replay resets the welcome and the tour alone.
  expect(result.current.flags).toMatchObject({ welcome: false, tour: false, checklist: true });
});

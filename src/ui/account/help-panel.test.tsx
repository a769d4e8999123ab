import { cleanup, render, renderHook, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { links } from "../../platform/links";
import { useGuide } from "../guide/guide";
import { HelpPanel } from "./help-panel";

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));

test.for([
  [undefined, "Pantrova%20help"],
  ["", "Pantrova%20help"],
  ["Santos & Anak", "Pantrova%20help%20%E2%80%94%20Santos%20%26%20Anak"],
] as const)("a mail from company %j says whose it is", async ([company, subject]) => {
  const open = vi.spyOn(links, "open").mockRejectedValue(new Error("no mail program"));
  render(<HelpPanel company={company} supportEmail="help@pantrova.example" />);
  await press("Help & contact");
  await press("Email help@pantrova.example");
  expect(open).toHaveBeenCalledExactlyOnceWith(`mailto:help@pantrova.example?subject=${subject}`);
});

test("help answers questions, and names no mailbox in a build without one", async () => {
  render(<HelpPanel />);
  await press("Help & contact");
  screen.getByRole("group", { name: /^I forgot my password\. Contact Pantrova support;/ });
  screen.getByText(/^Pantrova version .+ \(build .+\)$/);
  expect(screen.queryByRole("button")).toBeNull();
});

test("the tour is shown again to the user of this company", async () => {
  const { result } = renderHook(() => useGuide("user", "company"));
  await waitFor(() => expect(result.current.flags).toBeDefined());
  result.current.set({ welcome: true, tour: true, checklist: true });

  render(<HelpPanel lease={{ userId: "user", companyId: "company" }} />);
  await press("Help & contact");
  await press("Show the app tour again");
  screen.getByText("The tour shows again when you open your home.");
  expect(result.current.flags).toMatchObject({ welcome: false, tour: false, checklist: true });
});

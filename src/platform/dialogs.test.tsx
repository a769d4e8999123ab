import { act, cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test } from "vitest";
import { DialogHost, dialogs } from "./dialogs";

afterEach(cleanup);

test("a dialog asks until it is answered, and Escape never answers what changes something", async () => {
  const user = userEvent.setup();
  const answers: string[] = [];
  const discard = { label: "Discard", destructive: true, onPress: () => answers.push("discarded") };
  // Shown before the host is there: the question must not get lost.
  dialogs.show("Discard this entry?", "What you typed here is not saved.", [
    { label: "Keep editing" },
    discard,
  ]);
  render(<DialogHost />);

  screen.getByRole("alertdialog", { name: "Discard this entry?" });
  screen.getByRole("button", { name: "Keep editing" }).focus();
  await user.keyboard("{Escape}");
  expect([screen.queryByRole("alertdialog"), answers]).toEqual([null, []]);

  act(() => dialogs.show("Discard this entry?", "It is not saved.", [discard]));
  screen.getByRole("button", { name: "Discard" }).focus();
  await user.keyboard("{Escape}");
  await user.click(screen.getByRole("button", { name: "Discard" }));
  expect([screen.queryByRole("alertdialog"), answers]).toEqual([null, ["discarded"]]);
});

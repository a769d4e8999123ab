import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test } from "vitest";
import { deviceLock } from "./device-lock";
import { DialogHost } from "./dialogs";

afterEach(cleanup);

test("where the app is tried out in a browser, a question stands in for the phone's lock", async () => {
  const user = userEvent.setup();
  render(<DialogHost />);
  const answers = {
    Unlock: () => user.click(screen.getByRole("button", { name: "Unlock" })),
    Cancel: () => user.click(screen.getByRole("button", { name: "Cancel" })),
    Escape: () => user.keyboard("{Escape}"),
    // Some browsers close a dialog by themselves on a second Escape.
    close: () => screen.getByRole<HTMLDialogElement>("alertdialog").close(),
  };
  for (const [answer, press] of Object.entries(answers)) {
    const isOpened = deviceLock.prompt({ message: "Unlock Pantrova", cancel: "Cancel" });
    (await screen.findByRole("alertdialog", { name: "Unlock Pantrova" })).focus();
    await press();
    expect([answer, await isOpened]).toEqual([answer, answer === "Unlock"]);
    expect(screen.queryByRole("alertdialog")).toBeNull();
  }
  expect(await deviceLock.enrolledLevel()).toBe("credential");
});

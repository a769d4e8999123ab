/*
 * Reads the guide sheet as a user does, by its heading and the names of its buttons in order. The
 * driver's tour stands for a guide of several pages, and a made-up page for a guide of one.
 */
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { SafeAreaProvider } from "react-native-safe-area-context";
import { afterEach, expect, test, vi } from "vitest";
import { buttons, press } from "../../../test-support/screens/hands";
import { AppTour } from "./app-tour";
import { GuideSheet } from "./guide-sheet";

afterEach(cleanup);

/**
 * Throws unless there is exactly one heading, so it also shows that a single page is drawn.
 */
const title = () => screen.getByRole("heading").textContent;

test("the tour is read page by page, and can be left on each", async () => {
  const onClose = vi.fn();
  render(<AppTour role="driver" onClose={onClose} />, { wrapper: SafeAreaProvider });
  expect([title(), ...buttons()]).toEqual(["Welcome to Pantrova", "Next", "Skip"]);

  await press("Next");
  screen.getByText("2 of 7");
  expect([title(), ...buttons()]).toEqual(["My trips", "Next", "Back", "Skip"]);
  await press("Back");
  expect(title()).toBe("Welcome to Pantrova");
  await press("Skip");
  // Escape reaches the modal's `onRequestClose`, as the phone's back button does.
  await userEvent.keyboard("{Escape}");
  expect(onClose).toHaveBeenCalledTimes(2);

  // `onClose` is a mock that leaves the sheet open on page 1, so six presses lead to page 7.
  for (let page = 1; page < 7; page += 1) await press("Next");
  expect([title(), ...buttons()]).toEqual(["Where to get help", "Start", "Back"]);
  await press("Start");
  expect(onClose).toHaveBeenCalledTimes(3);
});

test("a single page has one button, and each of its rows is read as one", () => {
  const rows = [{ label: "Photos", text: "Two of every delivery" }];
  render(<GuideSheet pages={[{ title: "Reports", rows }]} lastLabel="Got it" onClose={() => {}} />, {
    wrapper: SafeAreaProvider,
  });
  expect(buttons()).toEqual(["Got it"]);
  screen.getByRole("group", { name: "Photos: Two of every delivery" });
});

/*
 * Tests the access preview by pressing its sample buttons and reading the headings and buttons
 * that appear. One group covers the situations without access, the other the choice of a company
 * and role.
 */
import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { heading, press } from "../../../test-support/screens/hands";
import { AccessPreview } from "./access-preview";

// Without this, buttons from an earlier rendering would stay on the page and be found twice by
// name.
afterEach(cleanup);

test.for([
  ["Needs authenticator", "Authenticator needed"],
  ["No invitation yet", "No company access"],
  ["Access removed", "No company access"],
  ["Connection unavailable", "Unable to check access"],
] as const)("%s: %s", async ([situation, title]) => {
  render(<AccessPreview />);
  await press(situation);
  await heading(title);
  // `getByRole` fails on more than one match, so this also proves that no other sample is still
  // pressed.
  expect(screen.getByRole("button", { pressed: true }).textContent).toBe(situation);
  // Checking again can only help where the connection was lost.
  expect(screen.queryByRole("button", { name: "Check again" }) !== null).toBe(
    situation === "Connection unavailable",
  );

  await press("Clear preview");
  await heading("Choose a sample");
  expect(screen.queryByRole("button", { pressed: true })).toBeNull();
});

test("a company is opened in the role the user has there, and never by itself", async () => {
  render(<AccessPreview />);
  await press("Driver sample");
  await screen.findByRole("button", { name: "Open North Hauling · Sample as Driver" });

  // The same company is now offered in another role, and still nothing opens until its button is
  // pressed.
  await press("Owner sample");
  await screen.findByRole("button", { name: "Open North Hauling · Sample as Owner" });
  await press("Open South Materials · Sample as Office");
  await heading("South Materials · Sample");
  screen.getByText("Office access · Preview");
  screen.getByText("Assigned office work, delivery review and reconciliation.");

  await press("Choose another company");
  await heading("Choose your company");
});

/*
 * Walks through the sample company's screen as a user would: an empty name is refused, a real one
 * is saved, and a reset brings back the first name and takes away the setup code.
 */
import { cleanup, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test } from "vitest";
import { press } from "../../../../test-support/screens/hands";
import { renderRoutes } from "../../../../test-support/screens/router";
import { TeamScreen } from "./team-screen";

afterEach(cleanup);

const company = () => screen.getAllByRole("heading")[1]!.textContent;
/**
 * Waits for the code, since issuing one is asynchronous.
 */
const shownCode = async () => (await screen.findByLabelText(/^Setup code/)).textContent;

test("the sample company takes a name, and a reset forgets all that was tried", async () => {
  renderRoutes({ index: TeamScreen });
  const field = () => screen.getByLabelText<HTMLInputElement>("Company display name");
  await userEvent.clear(field());
  await press("Save sample company name");
  screen.getByText("Check the company name. Your entries are kept.");
  expect(company()).toBe("North Hauling · Sample");
  // The spaces around the name are gone once it is saved.
  await userEvent.type(field(), " South Hauling ");
  await press("Save sample company name");
  expect(company()).toBe("South Hauling");

  const issue = () => press("Replace setup for +639170000005");
  await issue();
  const first = await shownCode();
  screen.getByText("Sample setup code for +639170000005");
  await press("Reset team preview");
  expect([company(), field().value]).toEqual(["North Hauling · Sample", "North Hauling · Sample"]);
  expect(screen.queryByLabelText(/^Setup code/)).toBeNull();
  await issue();
  // A fresh sample port gives the same first code again, so the reset really started over.
  expect(await shownCode()).toBe(first);
});

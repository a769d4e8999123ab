/*
 * Plays the sample catalogue from an empty list to a saved customer and its site, with one lost
 * reply and one trip to the background on the way. The phone is kept in memory, so the test itself
 * decides when the app leaves the foreground.
 */
import { act, cleanup, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test } from "vitest";
import { createMemoryPhone } from "../../../../test-support/phone/phone";
import { renderRoutes } from "../../../../test-support/screens/router";
import { createLab } from "../../../../test-support/workspaces/lab-trips";
import { createCatalogueRuntime } from "../../../workspaces/lab/sample-catalogue";
import { CatalogueScreen } from "./catalogue-screen";

afterEach(cleanup);

async function press(name: string) {
  const button = await screen.findByRole<HTMLButtonElement>("button", { name });
  // A click on a disabled button does nothing, so the press waits until the button can take it.
  await waitFor(() => expect(button.disabled).toBe(false));
  // Looked up again, as the wait may have seen the button drawn anew.
  await userEvent.click(screen.getByRole("button", { name }));
}
const name = () => screen.findByLabelText<HTMLInputElement>("Name (required)");

test("an interrupted save is practised: it is found again, and the next form starts anew", async () => {
  const { appEvents, moveTo } = createMemoryPhone();
  const { lab, newId } = createLab();
  const runtime = createCatalogueRuntime(lab, newId);
  renderRoutes({ index: () => <CatalogueScreen runtime={runtime} app={appEvents} /> });
  await screen.findByText("No sample customers yet.");
  await userEvent.type(await name(), "Sample Builders");
  await userEvent.click(screen.getByRole("checkbox", { name: /^Practice interrupted save/ }));
  await press("Save sample customer");
  // The reply was lost but the record was kept: the check finds it at version 1, without a second
  // save.
  await press("Check saved result");
  await screen.findByText("Confirmed sample record · Version 1");
  await screen.findByText("active · Version 1");

  await press("New site");
  await press("Sample Builders");
  await userEvent.type(await name(), "Sample Gate");
  act(() => moveTo("background"));
  expect(screen.queryByLabelText("Name (required)")).toBeNull();
  await press("Open sample catalogue");
  // The form was hidden in the background, yet in practice its unsaved entries survive.
  expect((await name()).value).toBe("Sample Gate");
  // No check is needed this time, as the practice choice of the first form did not carry over.
  await press("Save sample site");
  await press("Edit Sample Gate");
  await screen.findByRole("heading", { name: "Edit site" });
  screen.getByText("Customer (required) · Fixed for this site");
});

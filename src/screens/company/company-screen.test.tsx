/*
 * Checks where company screens lead when they can't show records: to the matching sample where no
 * company is connected, and back to the user's account where one is.
 */
import { act, cleanup, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { router, Stack } from "expo-router";
import { afterEach, expect, test } from "vitest";
import { renderRoutes } from "../../../test-support/screens/router";
import { CompanyCatalogueScreen } from "./catalogue/company-catalogue-screen";
import { CompanyTeamScreen } from "./team/company-team-screen";
import { CompanyTripScreen } from "./trips/company-trip-screen";

afterEach(cleanup);

test.each([
  ["trips", CompanyTripScreen, "Open sample trip dispatch", "trip-dispatch"],
  ["catalogue", CompanyCatalogueScreen, "Open sample catalogue", "catalogue"],
])("where no company is connected, its %s lead to the samples", async (_, Screen, action, route) => {
  // No api is passed, so the screen falls back on the app's own setting. The sample route is a
  // plain text, which appears only if the button really goes there.
  renderRoutes({ _layout: () => <Stack />, company: () => <Screen />, [route]: () => "Samples" }, "/company");
  expect(screen.getByText("Company connection not enabled in this lab")).toBeDefined();
  await userEvent.click(screen.getByRole("button", { name: action }));
  await screen.findByText("Samples");
});

test.each([
  ["records", CompanyCatalogueScreen],
  ["team", CompanyTeamScreen],
])("the company's %s lead back to the account that the user came from", async (_, Screen) => {
  // Passing an api makes the screen count as connected, so it offers the way to the account and
  // not the sample.
  const api = { origin: "", fetcher: fetch, uuid: () => "" };
  renderRoutes({
    _layout: () => <Stack />,
    index: () => "The account at home",
    account: () => "A second account",
    "company-team": () => <Screen api={api} />,
  });
  // Pushed on top of the home route, so there is something to go back to. Afterwards nothing may
  // be left to go back to, and the separate account route must not have opened.
  act(() => router.push("/company-team"));
  await userEvent.click(await screen.findByRole("button", { name: "Back to your account" }));
  expect(router.canGoBack()).toBe(false);
  expect(screen.queryByText("A second account")).toBeNull();
});

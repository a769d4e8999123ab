import { cleanup, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { Stack } from "expo-router";
import { afterEach, expect, test } from "vitest";
import { renderRoutes } from "../../../test-support/screens/router";
import { CompanyCatalogueScreen } from "./catalogue/company-catalogue-screen";
import { CompanyTripScreen } from "./trips/company-trip-screen";

afterEach(cleanup);

test.each([
  ["trips", CompanyTripScreen, "Open sample trip dispatch", "trip-dispatch"],
  ["catalogue", CompanyCatalogueScreen, "Open sample catalogue", "catalogue"],
])("where no company is connected, its %s lead to the samples", async (_, Screen, action, route) => {
  renderRoutes({ _layout: () => <Stack />, company: () => <Screen />, [route]: () => "Samples" }, "/company");
  expect(screen.getByText("Company connection not enabled in this lab")).toBeDefined();
  await userEvent.click(screen.getByRole("button", { name: action }));
  await screen.findByText("Samples");
});

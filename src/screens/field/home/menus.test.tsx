import { cleanup, screen } from "@testing-library/react";
import { Text } from "react-native";
import { afterEach, expect, test } from "vitest";
import { press } from "../../../../test-support/screens/hands";
import { renderRoutes } from "../../../../test-support/screens/router";
import { resetFieldRuntimeOwner } from "../../../workspaces/app-field-runtime";
import { Money } from "./money";
import { More } from "./more";

afterEach(() => {
  cleanup();
  resetFieldRuntimeOwner();
});

const There = () => <Text>there</Text>;
const buttons = () => screen.getAllByRole("button").map((button) => button.getAttribute("aria-label"));

test("the money menu leads to the screens that people practise on", async () => {
  renderRoutes({ money: Money, "refunds-preview": There }, "/money");
  await screen.findByText("Phone-only lab samples");
  await press("Customer refunds (sample owner)");
  screen.getByText("there");
});

test("a connected build has nothing to practise with", async () => {
  const show = (isPreview: boolean) => renderRoutes({ more: () => <More isPreview={isPreview} /> }, "/more");
  show(true);
  expect(buttons()).toContain("Device & storage checks");
  cleanup();
  show(false);
  expect(buttons()).toEqual(["Your account", "Field work & Office intake"]);
});

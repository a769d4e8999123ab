import { cleanup, screen } from "@testing-library/react";
import { Text } from "react-native";
import { afterEach, expect, test } from "vitest";
import { press } from "../../../../test-support/driver-screens";
import { renderRoutes } from "../../../../test-support/router";
import { resetFieldRuntimeOwner } from "../../../field/runtime/app-field-runtime";
import { Money } from "./money";
import { More } from "./more";

afterEach(() => {
  cleanup();
  resetFieldRuntimeOwner();
});

const There = () => <Text>there</Text>;
const buttons = () => screen.getAllByRole("button").map((button) => button.getAttribute("aria-label"));

test("the money menu leads to each screen that is there, and to no other", async () => {
  renderRoutes({ money: Money, "margin-preview": There, "refunds-preview": There }, "/money");
  await screen.findByText("Phone-only lab samples");
  expect(buttons()).toEqual([
    "Sign in to company field work",
    "Explore sample trip margin",
    "Customer refunds (sample owner)",
  ]);
  await press("Customer refunds (sample owner)");
  screen.getByText("there");
});

test("a connected build has nothing to practise with", async () => {
  const others = { account: There, "field-workspace-preview": There, access: There, checks: There };
  const show = (isPreview: boolean) =>
    renderRoutes({ more: () => <More isPreview={isPreview} />, ...others }, "/more");
  show(true);
  expect(buttons()).toHaveLength(4);
  cleanup();
  show(false);
  expect(buttons()).toEqual(["Your account", "Field work & Office intake"]);
});

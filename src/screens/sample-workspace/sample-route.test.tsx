/*
 * Opens an app with a single route at a given path and checks which of three things `SampleRoute`
 * shows: its child with the record's id, the broken-link sentence, or the sentence for connected
 * builds.
 */
import { cleanup, screen } from "@testing-library/react";
import { Stack } from "expo-router";
import { Text } from "react-native";
import { afterEach, expect, test } from "vitest";
import { renderRoutes } from "../../../test-support/screens/router";
import { SampleRoute, type SampleRouteProps } from "./sample-route";

afterEach(cleanup);

function open(path: string, props: Partial<SampleRouteProps> = {}) {
  const Fuel = () => (
    <SampleRoute title="Fuel allocation" unavailable="Not in a connected build." link="cost" {...props}>
      {(sourceId) => <Text>{`workspace of ${sourceId ?? "no record"}`}</Text>}
    </SampleRoute>
  );
  renderRoutes({ _layout: () => <Stack />, fuel: Fuel }, path);
}

const INVALID = "Invalid record link. Return to current cost records.";
// No parameter at all opens the default workspace. One that is present but unusable is an error
// instead: empty, given twice, holding a space, or 101 characters long.
test.for([
  ["/fuel", "workspace of no record"],
  ["/fuel?sourceId=e-1", "workspace of e-1"],
  ["/fuel?sourceId=", INVALID],
  ["/fuel?sourceId=a&sourceId=b", INVALID],
  ["/fuel?sourceId=a%20b", INVALID],
  [`/fuel?sourceId=${"a".repeat(101)}`, INVALID],
] as const)("%s", async ([path, text]) => {
  open(path);
  await screen.findByText(text);
});

test("a connected build has no sample company, and still tells a broken link", async () => {
  open("/fuel?sourceId=e-1", { isPreview: false });
  await screen.findByText("Not in a connected build.");
  // Without this, the first screen's sentence would still be found by the last check.
  cleanup();
  open("/fuel?sourceId=", { isPreview: false, link: "money" });
  await screen.findByText("Invalid record link. Return to current money records.");
  expect(screen.queryByText("Not in a connected build.")).toBeNull();
});
